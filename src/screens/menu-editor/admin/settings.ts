/*
 * Two sections for the settings: one with buttons that add or clone a view, one with a button that
 * lays out the whole view. The first closes the open modals before its work starts. The second
 * stays open, and `arrangeView` reports to it through `tell`, which keeps the latest status and
 * redraws.
 */
import { html } from "lit-html";
import { button } from "../../../ui/controls/button";
import { dismissModals } from "../../../ui/overlays/modal";
import type { OpenSection } from "../settings/section";
import { arrangeView, type Status } from "./arrange";
import { isBusy, runOnce } from "./busy";
import { addNewView, cloneCurrentView } from "./views";

/** What is needed too seldom for the header. */

export const viewsSection: OpenSection = () => ({
  head: () => html`${button({ id: "addViewBtnSettings", label: "Add View", onTap: () => begin(addNewView) })}
    ${button({ id: "cloneViewBtnSettings", label: "Clone View", onTap: () => begin(cloneCurrentView) })}`,
});

/** The new view is to be seen then. */
function begin(work: () => Promise<void>): void {
  dismissModals();
  void work();
}

export const layoutSection: OpenSection = ({ redraw }) => {
  const id = "autoLayoutWholeViewBtn";
  let status: Status = { text: "" };
  const tell = (next: Status) => {
    status = next;
    redraw();
  };
  const arrange = async () => {
    // Started here and awaited only after the redraw, so that the button can show as busy
    // meanwhile; the second redraw shows it free again. `runOnce` and `isBusy` have to be given
    // the same id for that.
    const work = runOnce(id, () => arrangeView(tell));
    redraw();
    await work;
    redraw();
  };
  return {
    content: () => html`<div class="setting-body">
      <p>Admin PIN required.</p>
      <div class="layout-tools">
        ${button({ id, label: "Auto Layout Whole View", busy: isBusy(id), onTap: () => void arrange() })}
        <p id="autoLayoutWholeViewStatus" class="setting-status setting-${status.isError ? "failed" : "info"}" role="status">${status.text}</p>
      </div>
    </div>`,
  };
};
