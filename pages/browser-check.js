// Runs before the rest of every page. Has to run in browsers that understand none of the system's own code.
(() => {
  const own = (type, name) => Boolean(type) && name in type;
  const needed = [
    own(window, "structuredClone"),
    own(Object, "hasOwn"),
    own(window.Promise, "any"),
    own(window.AbortSignal, "timeout"),
    own(Array.prototype, "at"),
    own(Array.prototype, "findLast"),
    own(Array.prototype, "toSorted"),
  ];
  if (needed.indexOf(false) < 0) return loadAnewWithoutProgram();
  window.stop();
  document.documentElement.innerHTML =
    '<body style="font: 20px/1.5 sans-serif; max-width: 32em; margin: 15vh auto; padding: 0 1em">' +
    "<h1>This browser is too old</h1>" +
    "<p>Corvanta could not take orders with it. Update the browser, then open this page again. It needs Chrome or Edge 110, " +
    "Firefox 126, Safari 16.4, or a newer one.</p></body>";

  // where one of its own files got lost on the way, the page would stay white until somebody loads it anew
  function loadAnewWithoutProgram() {
    const load = ({ ok }) => (ok ? location.reload() : wait());
    const ask = () => fetch(location.href, { method: "HEAD", cache: "no-store" }).then(load).catch(wait);
    const wait = () => setTimeout(ask, 3000);
    // other scripts come from outside, and never do without the Internet
    const hear = ({ target }) => target.type === "module" && wait();
    addEventListener("error", hear, true);
  }
})();
