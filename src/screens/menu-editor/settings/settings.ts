/*
 * Opens the settings as a full-size modal and keeps it in step with what the device knows of the
 * branch. One call of showSettings holds the state of one opening: the latest settings, two
 * timers, the list of views and the opened sections. Only the set of unfolded sections outlives
 * it. News from all of these leads to redraw, and closing stops the subscription and timers before
 * it ends the sections.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { SECOND } from "../../../base/time";
import { type BranchSettings, showBranchSettings } from "../../../services/cloud/branch-settings";
import { getRestaurantContext } from "../../../services/identity/context";
import { readViews, type View } from "../../../services/menu/views";
import { notice } from "../../../ui/content/card";
import { type Modal, openModal } from "../../../ui/overlays/modal";
import { sign } from "../../../ui/signs";
import type { SectionView, Settings } from "./section";
import { SECTIONS, type Section } from "./sections";
import "./settings.css";

/** What is unfolded stays so until the page is loaded anew. */
const unfolded = new Set<Section>();

/**
 * Everything that the branch has set, on one page. It shows what the device knows and follows every change; what is typed
 * goes when somebody leaves.
 */
export function showSettings(): void {
  const { branch } = getRestaurantContext();
  let stored: BranchSettings | undefined;
  /** What was changed here and is not in the cloud yet, for longer than a write takes. */
  let isWaiting = false;
  let isLate = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const views = new Map<Section, SectionView>();
  let modal: Modal | undefined;
  let isAsked = false;
  // Gathers requests, so three within one frame give one drawing. The modal may still be missing
  // here, because the subscription below starts before it is opened.
  const redraw = () => {
    if (isAsked) return;
    isAsked = true;
    requestAnimationFrame(() => {
      isAsked = false;
      modal?.redraw();
    });
  };

  const stop = showBranchSettings(branch, (settings, waits) => {
    stored = settings;
    // Further news while still waiting does not restart the three seconds, so steady changes
    // cannot put off the notice. The first call without waiting clears the timer, and a later wait
    // counts from the beginning.
    if (waits) timer ??= setTimeout(() => tellWaiting(true), 3 * SECOND);
    else {
      clearTimeout(timer);
      timer = undefined;
      isWaiting = false;
    }
    redraw();
  });
  const tellWaiting = (waits: boolean) => {
    isWaiting = waits;
    redraw();
  };
  // Need not be cancelled when the settings arrive, since the notice also asks that nothing is
  // stored.
  const late = setTimeout(() => {
    isLate = true;
    redraw();
  }, 8 * SECOND);

  let listed: readonly View[] | undefined;
  let isListed = false;
  // The list is read when a section first asks for it. The flag is set before the answer comes, so
  // drawings in between do not start a second read.
  const listViews = () => {
    if (isListed) return listed;
    isListed = true;
    readViews(branch).then(
      (found) => {
        listed = found;
        redraw();
      },
      (error) => {
        // Lets the next caller try again. No redraw follows here: it could ask for the list at
        // once and repeat a failing read over and over.
        isListed = false;
        console.warn("[SETTINGS] The views are those of the header:", error);
      },
    );
    return listed;
  };

  const settings: Settings = { branch, stored: () => stored, views: listViews, redraw };
  // Keeps a view once it is opened, also while its section is folded again, so its state is still
  // there on unfolding and close can end it.
  const viewOf = (section: Section) => {
    const view = views.get(section) ?? section.open(settings);
    views.set(section, view);
    return view;
  };
  const fold = (section: Section) => {
    // delete tells whether the section was in the set, so one line both folds and unfolds.
    if (!unfolded.delete(section)) unfolded.add(section);
    redraw();
  };
  const close = () => {
    stop();
    clearTimeout(timer);
    clearTimeout(late);
    for (const view of views.values()) view.end?.();
    modal?.close();
  };

  const sectionView = (section: Section): TemplateResult => {
    const { id, title, note, isWide, folds } = section;
    const isOpen = !folds || unfolded.has(section);
    // what a folded section needs is read when it is unfolded
    const view = isOpen ? viewOf(section) : undefined;
    const label = html`<h2>${title}</h2>${note ? html`<p>${note}</p>` : nothing}`;
    const head = folds
      ? html`<button type="button" class="setting-fold" aria-expanded=${isOpen ? "true" : "false"} @click=${() => fold(section)}>
            ${label}<span>${isOpen ? "Hide" : "Show"}${sign("down")}</span>
          </button>`
      : html`<header>${label}${view?.head?.() ?? nothing}</header>`;
    return html`<section id=${id ?? nothing} class="setting ${isWide ? "is-wide" : ""} ${folds && isOpen ? "is-open" : ""}">
      ${head}${isOpen ? (view?.content?.() ?? nothing) : nothing}
    </section>`;
  };

  modal = openModal({
    title: "Settings",
    name: "settings",
    size: "full",
    closeLabel: "Close",
    onDismiss: close,
    content: () => html`${isWaiting ? notice("warn", WAITING) : nothing}
      ${!stored && isLate ? notice("warn", UNREAD) : nothing}
      <div class="editor-settings">
        ${SECTIONS.filter(({ isShown }) => isShown?.(branch) !== false).map(sectionView)}
      </div>`,
  });
}

const WAITING =
  "The cloud does not answer. What was changed here is kept on this device and holds everywhere once the connection is back.";
const UNREAD =
  "The cloud does not answer, so the branch's settings are not here yet. They come by themselves; nothing can be changed before.";
