/** A page to try out faults by hand. */
export function switchesPage(faults: object): string {
  // The faults travel as JSON in a script element of their own, with "<" escaped so that no text
  // in them can close it. The form shows only the first call and the first document rule, and
  // Apply sends a whole new set: further entries, and settings without a field here such as times
  // or withField, are gone afterwards. Seconds become milliseconds on the way, 10 being sent as
  // 10000. Everything below is one template literal, so a backtick or a dollar sign with a brace
  // in the page's script would be taken by this function, not by the browser.
  return `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>Faults to try</title>
<link rel="icon" href="/favicon.svg">
<style>
  body { font: 18px/1.5 system-ui, sans-serif; max-width: 44rem; margin: 2rem auto; padding: 0 1rem; color: #1d2430 }
  fieldset { border: 1px solid #c9d0da; border-radius: 8px; margin: 0 0 1rem; padding: 1rem }
  label { display: block; margin: .6rem 0 }
  input[type="text"], input[type="number"], select { font: inherit; padding: .3rem .5rem }
  button { font: inherit; padding: .7rem 1.4rem; border: 0; border-radius: 8px; background: #1f5fd0; color: #fff }
</style>
<h1>Faults to try</h1>
<form>
  <fieldset>
    <legend>Connection to the cloud</legend>
    <label><input type="radio" name="connection" value="open"> Works</label>
    <label><input type="radio" name="connection" value="closed"> Cannot be reached</label>
    <label><input type="radio" name="connection" value="silent"> Never answers</label>
    <label>Answers come <input type="number" name="lateMs" min="0" step="500"> ms late</label>
  </fieldset>
  <fieldset>
    <legend>One cloud function</legend>
    <label>Name <input type="text" name="call" placeholder="placeOrder"></label>
    <label><input type="radio" name="fault" value="refuse"> is refused:
      <input type="text" name="message" value="The cloud refuses this."></label>
    <label>A delivery platform says so with status <input type="number" name="status" min="400" max="599" placeholder="none"></label>
    <label><input type="radio" name="fault" value="loseAnswer"> is carried out, but its answer gets lost</label>
    <label><input type="radio" name="fault" value="isDoubled"> arrives twice</label>
    <label><input type="radio" name="fault" value="works"> works</label>
    <label>Its answer comes <input type="number" name="callLateSeconds" min="0" step="10"> seconds late</label>
  </fieldset>
  <fieldset>
    <legend>Documents</legend>
    <label>Path <input type="text" name="path" size="40" placeholder="branches/*/settings/config"></label>
    <label>Refused is
      <select name="refuse"><option>everything</option><option>read</option><option>write</option><option>delete</option><option value="">nothing</option></select>
    </label>
    <label>They come <input type="number" name="documentLateMs" min="0" step="500"> ms late</label>
  </fieldset>
  <fieldset>
    <legend>Program around the pages</legend>
    <label>Pages loaded from now on are
      <select name="program">
        <option value="">in a browser</option>
        <option value="android">in the Android app, which prints by itself</option>
        <option value="works">in the desktop program, and a new version comes</option>
        <option value="slow">in the desktop program, and a new version comes slowly</option>
        <option value="stalled">in the desktop program, and the download stalls</option>
        <option value="fails">in the desktop program, and its updates cannot be reached</option>
      </select>
    </label>
  </fieldset>
  <button>Apply</button> <output></output>
</form>
<script type="application/json" id="faults">${JSON.stringify(faults).replaceAll("<", "\\u003c")}</script>
<script>
  const form = document.querySelector("form");
  const { connection = "open", lateMs = 0, calls: [call] = [], documents: [rule] = [], desktopUpdate = "", isAndroidApp } =
    JSON.parse(document.getElementById("faults").textContent);
  const fields = form.elements;
  fields.connection.value = connection;
  fields.lateMs.value = lateMs;
  fields.call.value = call?.name ?? "";
  fields.fault.value = call?.loseAnswer ? "loseAnswer" : call?.isDoubled ? "isDoubled" : call && !call.refuse ? "works" : "refuse";
  fields.status.value = call?.details?.status ?? "";
  fields.callLateSeconds.value = (call?.lateMs ?? 0) / 1000;
  if (call?.refuse) fields.message.value = call.refuse;
  fields.path.value = rule?.path ?? "";
  fields.refuse.value = rule ? (rule.refuse ?? "") : "everything";
  fields.documentLateMs.value = rule?.lateMs ?? 0;
  fields.program.value = isAndroidApp ? "android" : desktopUpdate;
  form.onsubmit = async (event) => {
    event.preventDefault();
    const words = fields.message.value;
    const status = Number(fields.status.value);
    const details = status ? { uberBody: { message: words }, status, requestId: "req_" + Date.now().toString(36) } : undefined;
    const fault = {
      ...(fields.fault.value === "refuse" ? { refuse: words, details } : fields.fault.value === "works" ? {} : { [fields.fault.value]: true }),
      lateMs: 1000 * Number(fields.callLateSeconds.value),
    };
    const faults = {
      connection: fields.connection.value === "open" ? undefined : fields.connection.value,
      lateMs: Number(fields.lateMs.value),
      calls: fields.call.value ? [{ name: fields.call.value, ...fault }] : [],
      documents: fields.path.value ? [{ path: fields.path.value, refuse: fields.refuse.value || undefined, lateMs: Number(fields.documentLateMs.value) }] : [],
      ...(fields.program.value === "android" ? { isAndroidApp: true } : { desktopUpdate: fields.program.value || undefined }),
    };
    await fetch("/switches", { method: "POST", body: JSON.stringify(faults) });
    document.querySelector("output").textContent = "In force since " + new Date().toLocaleTimeString();
  };
</script>
</html>`;
}
