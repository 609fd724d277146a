/*
 * Shows the settings of a device at a table and carries out what is chosen there: another screen,
 * another view, a reload, the customer list or the logout. Permissions are asked before the modal
 * opens and decide which controls are drawn. The list and the text field write to one draft of the
 * view id, which takes effect when apply has passed its checks and reloaded the page. Every
 * outcome for the view is told through one hint, and say() redraws with it.
 */
import { html, nothing } from "lit-html";
import { withLimit } from "../../../base/wait";
import { getStoredDeviceId } from "../../../services/devices/binding";
import { getRestaurantContext } from "../../../services/identity/context";
import { chooseView } from "../../../services/menu/place";
import { readViews, type View } from "../../../services/menu/views";
import { promptPinForPermission } from "../../../services/permissions/prompts";
import { can } from "../../../services/permissions/roles";
import { SHELL_MODE } from "../../../services/platform/device-mode";
import { mayLoadPage, reloadPage } from "../../../services/platform/served";
import { becomeScreen } from "../../../services/sign-in/become-screen";
import { button } from "../../../ui/controls/button";
import { pickCards } from "../../../ui/controls/choices";
import { selectField, textField } from "../../../ui/controls/field";
import { openModal } from "../../../ui/overlays/modal";
import { logOut } from "../start/log-out";
import { cart, getState } from "../state";
import "./settings.css";

/** What a device at a table can be set to, by those who may. */
export async function openTableSettings(): Promise<void> {
  // Asked side by side, the three answers hold the modal back for about 300 ms at most, not three
  // times that. The names on the left follow the order of the keys.
  const [mayChangeView, maySeeCustomers, mayLogOut] = await Promise.all(
    (["changeView", "customerList", "logout"] as const).map(isShown),
  );
  // This stays the view at work when the modal was opened; viewId below is the draft that the
  // controls change.
  const { viewId: current } = getState();
  const { branch } = getRestaurantContext();
  let views: View[] = [];
  let viewId = current;
  let hint = "";
  const say = (text: string) => {
    hint = text;
    modal.redraw();
  };

  // A failed read ends in the hint and not in an error, and the views found earlier stay in the
  // list.
  const load = async () => {
    say("Loading views…");
    try {
      const found = await readViews();
      // An empty answer still gives the list one entry, "main".
      views = found.length > 0 ? found : [{ id: "main", name: "main" }];
      hint = `Views: ${views.length} • Current: ${current}`;
    } catch (error) {
      console.warn("[VIEW] Views not read:", error);
      hint = `Views unavailable • Current: ${current}`;
    }
    modal.redraw();
  };
  const refresh = async () => {
    await load();
    // The colon tells success from failure: "Views: 3 • Current: table" is replaced, while "Views
    // unavailable • Current: table" stays to be read.
    if (hint.startsWith("Views:")) say("Views refreshed.");
  };
  // The checks come first and storing comes last, so a refused PIN, a bad id or a filled cart
  // leaves the stored view untouched. The draft is kept too, and can be corrected and applied
  // again.
  const apply = async () => {
    const note = { reason: "Change View", action: "changeView" };
    if (!(await promptPinForPermission("changeView", note))) return say("The view stays as it was.");
    const wanted = viewId.trim();
    if (wanted === "") return say("Enter a viewId.");
    // it names a document, and must not lead to another place
    if (wanted.includes("/")) return say("No view has such an id.");
    // Reloading is refused while the cart has lines, and the person has to deal with the order
    // first.
    if (cart.lines.length > 0) return say("Send or clear the order first.");
    if (!(await mayLoadPage())) return;
    // Without a stored choice a reload would bring no new view, so it ends here with the hint.
    if (!chooseView(wanted)) return say("This device's storage is full, so nothing was saved.");
    say(`Saved: ${wanted}`);
    location.reload();
  };
  // Both controls call this, so a typed id shows up in the list and a picked one in the text
  // field.
  const setView = (id: string) => {
    viewId = id;
    modal.redraw();
  };

  const modal = openModal({
    title: "Settings",
    size: "medium",
    onDismiss: () => modal.close(),
    content: () => html`<div id="tablePsSettingsOverlay" class="table-settings">
      <dl>
        <dt>Branch</dt><dd id="tablePsSettingsBranch">${branch || "—"}</dd>
        <dt>Device</dt><dd id="tablePsSettingsDevice">${getStoredDeviceId() || "—"}</dd>
      </dl>
      <div id="tablePsSettingsModeList">${pickCards(MODES, (mode) => void becomeScreen({ mode, ...SCREENS[mode] }))}</div>
      ${
        mayChangeView
          ? html`<div id="tablePsSettingsViewRow" class="view-row">
              ${selectField({
                name: "tablePsSettingsViewSelect",
                label: "View",
                value: viewId,
                onInput: setView,
                options: withView(withView(views, current), viewId).map(({ id, name }) => ({
                  value: id,
                  label: name,
                })),
              })}
              ${textField({
                name: "tablePsSettingsViewInput",
                label: "View id",
                value: viewId,
                onInput: setView,
                placeholder: "Or type viewId (e.g. table)",
              })}
              ${button({ label: "Apply", look: "main", onTap: () => void apply() })}
              ${button({ label: "Refresh", sign: "refresh", onTap: () => void refresh() })}
              <p id="tablePsSettingsViewHint" role="status">${hint}</p>
            </div>`
          : nothing
      }
      <footer>
        ${button({ label: "Reload", onTap: () => void reloadPage() })}
        ${maySeeCustomers ? button({ label: "Customer List", onTap: () => void openCustomers() }) : nothing}
        ${mayLogOut ? button({ label: "Logout", onTap: () => logOut() }) : nothing}
      </footer>
    </div>`,
  });
  // The modal stands already and shows "Loading views…" meanwhile. Who may not change the view has
  // no row for it, so nothing is read.
  if (mayChangeView) await load();
}

/** Without an answer it is shown: what it does asks for a PIN all the same. */
function isShown(key: Parameters<typeof can>[0]): Promise<boolean> {
  // The catch takes a late answer and a failed one alike; a "no" that comes in time still hides
  // the control.
  return withLimit(can(key), 300).catch(() => true);
}

/** A view that the list lacks can be at work all the same. */
function withView(views: readonly View[], id: string): readonly View[] {
  // Called twice by the list: with the views [main], "table" at work and "bar" typed, it offers
  // main, table and bar. An emptied field adds nothing.
  return id === "" || views.some((view) => view.id === id) ? views : [...views, { id, name: id }];
}

/**
 * Each value here has to be a key of SCREENS too, as the tapped one is looked up there for its
 * page and device type.
 */
const MODES = [
  { value: "m2", label: "M2", hint: "Open", current: "Current" },
  { value: SHELL_MODE, label: "Corvanta Desktop", hint: "Open" },
  { value: "new_panel", label: "New Panel", hint: "Open" },
] as const;

const SCREENS = {
  m2: { page: "m2.html", deviceType: "m2" },
  [SHELL_MODE]: { page: "zuriz-ivere.html?shell=v2", deviceType: "register" },
  new_panel: { page: "new-panel.html", deviceType: "new_panel" },
} as const;

async function openCustomers(): Promise<void> {
  const note = { reason: "View Customers", action: "customers" };
  // The button may have been shown without an answer about the permission, so the PIN prompt
  // decides here.
  if (!(await promptPinForPermission("customerList", note))) return;
  // without an opener from its start it would not know for which branch this window works
  const opened = open("security.html?customers=1", "_blank");
  // Cut after opening, so that the new window keeps no way back to this one. A blocked window
  // gives null and is passed over.
  if (opened) opened.opener = null;
}
