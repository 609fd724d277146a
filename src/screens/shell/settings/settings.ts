/*
 * Runs the settings as one layer that is put into the document by `open()` and taken out by
 * `close()`; whether it is connected is what tells open from closed. A tap on a tile goes through
 * its PIN and its action and may end in a page, kept in `shown`, and `draw()` renders that page or
 * the tiles. Ways out that a page may refuse go through `leave()`, which asks it first. The board
 * below is covered while the layer hides it and uncovered once, on closing or for a page that
 * stands beside it.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { pause } from "../../../base/pause";
import { messageOf } from "../../../base/text";
import { coverBoard } from "../../../services/counter/orders";
import { psRequirePin } from "../../../services/permissions/shell-gate";
import { autoSetupGdiPrinterOnStartup } from "../../../services/printing/first-printer";
import { button } from "../../../ui/controls/button";
import { scrollButton } from "../../../ui/controls/scroll-button";
import { ignoreSecondTap } from "../../../ui/overlays/second-tap";
import { showToast } from "../../../ui/overlays/toast";
import { loadSettingsFromCloud } from "../boot/settings";
import { keepFocusFromBoard } from "../overlays/board-focus";
import { psRefreshSystemHealthSection } from "./health/page";
import type { Settings, SettingsPage } from "./page";
import { tileNewsChanged } from "./tile-news";
import { TILES, type Tile } from "./tiles";
import "./settings.css";

interface OpenSettings {
  /** With a tile's key its page is all that they show, and nothing leads out of it. */
  open(only?: string): void;
}

/**
 * Settings lie over the whole shell. At home they show all tiles; a tile does its one thing, or shows one page. Nothing
 * here waits for the cloud, and nothing that arrives late opens, closes or moves what somebody looks at.
 */
export function createSettings(logOut: () => Promise<void>): OpenSettings {
  // Made once and used for every opening, so classes and variables left over from the last time
  // have to be reset in `close()` or `open()`.
  const layer = document.createElement("div");
  Object.assign(layer, { id: "settingsOverlay", className: "settings", tabIndex: -1 });
  layer.setAttribute("role", "dialog");
  layer.ariaModal = "true";
  layer.setAttribute("aria-labelledby", "psSettingsTitle");

  /** While the board rests below. */
  let reveal: (() => void) | undefined;
  // Keeps a second tap or key from asking the page again while its first answer is awaited.
  let isLeaving = false;
  let focusedBefore: Element | null = null;
  let shown: { tile: Tile; page: SettingsPage } | undefined;
  /** Whose PIN or action is under way: one tile at a time. */
  let busy: Tile | undefined;
  /** Another app shows this page alone: every way out leads back to it. */
  let only: Tile | undefined;

  const draw = () => {
    // Drawing happens often, covering only once: `??=` keeps the function that undoes the first
    // cover.
    if (!shown?.page.isBesideBoard) reveal ??= coverBoard();
    else uncover();
    render(settingsView(), layer);
    // Measured after rendering, as the new content decides the height. The group with the scroll
    // buttons is hidden when everything fits.
    const { scrollHeight, clientHeight } = layer.querySelector(".settings-body")!;
    layer.querySelector<HTMLElement>(".settings-scroll")!.hidden = scrollHeight <= clientHeight;
  };
  const uncover = () => {
    // Forgotten before it is called, so the cover is lifted once however often this runs.
    const cover = reveal;
    reveal = undefined;
    cover?.();
  };
  const leavePage = () => {
    const left = shown;
    // Cleared before `end()`, so a redraw that the ending sets off no longer draws the page that
    // is being left.
    shown = undefined;
    layer.classList.remove(WITHOUT_PREVIEW);
    left?.page.end?.();
  };
  const goHome = () => {
    leavePage();
    draw();
    layer.focus();
  };
  const close = () => {
    if (!layer.isConnected) return;
    // A page shown alone is not closed: the layer stays, and only the class that hides the preview
    // goes.
    if (only) {
      layer.classList.remove(WITHOUT_PREVIEW);
      return;
    }
    leavePage();
    layer.remove();
    removeEventListener("keydown", closeByKey);
    stopNews();
    // The board is released before the focus goes back, as the element that had it may be on the
    // board.
    freeBoard();
    if (focusedBefore instanceof HTMLElement) focusedBefore.focus();
    ignoreSecondTap();
    uncover();
  };
  /** For the ways out that lead nowhere else. */
  const leave = async (way: () => void) => {
    if (isLeaving) return;
    isLeaving = true;
    // Only an explicit `false` holds somebody back. No page, or a page without `mayLeave`, gives
    // `undefined` and lets them go. A page shown alone is not asked, as it stays anyway.
    const mayLeave = only !== undefined || (await shown?.page.mayLeave?.()) !== false;
    isLeaving = false;
    if (mayLeave) way();
  };
  const showPreview = (isWanted: boolean) => {
    layer.classList.toggle(WITHOUT_PREVIEW, !isWanted);
    draw();
  };
  const closeByKey = ({ key }: KeyboardEvent) => {
    if (key !== "Escape") return;
    // the receipt beside the printers goes first
    const hasPreview = shown?.tile.key === "printer" && !layer.classList.contains(WITHOUT_PREVIEW);
    // The first Escape hides the receipt, the next one leaves Settings.
    if (hasPreview && !only) showPreview(false);
    else void leave(close);
  };
  // Both do nothing until `open()` puts the real ones in their place.
  let freeBoard = () => {};
  let stopNews = () => {};

  // Pages and late answers may call `redraw` at any time. On a closed layer it must do nothing, as
  // `draw()` would cover the board again.
  const settings: Settings = { redraw: () => layer.isConnected && draw(), close, logOut };

  async function tap(tile: Tile): Promise<void> {
    if (busy) return;
    busy = tile;
    try {
      if (tile.pin && !(await psRequirePin(tile.pin.key, tile.pin))) return;
      // An action that gives `false` leads on to the tile's page, as does a tile without an
      // action. Any other result, `undefined` too, means that the tile is done.
      const isDone = tile.action !== undefined && (await tile.action(settings)) !== false;
      // somebody may have left Settings meanwhile
      if (isDone || !tile.page || !layer.isConnected) return;
      shown = { tile, page: tile.page(settings) };
      draw();
      layer.querySelector(".settings-body")!.scrollTop = 0;
      ignoreSecondTap();
    } catch (error) {
      console.error("[SETTINGS]", error);
      showToast(`${tile.title} did not work: ${messageOf(error)}`, "error", { ttlMs: 6_500 });
    } finally {
      // Runs on each way out, a refused PIN and an error included; otherwise no tile could be
      // tapped any more.
      busy = undefined;
    }
  }

  function settingsView(): TemplateResult {
    const { tile, page } = shown ?? {};
    return html`<header class="settings-head">
        <div>
          ${only ? nothing : button({ id: "settingsCloseBtn", label: "Close", sign: "cross", onTap: () => void leave(close) })}
          ${tile && !only ? button({ id: "psSettingsBackHomeBtn", label: "← Back", title: "Back to Settings", look: "soft", onTap: () => void leave(goHome) }) : nothing}
        </div>
        <div>
          <h1 id="psSettingsTitle">${tile ? html`<span aria-hidden="true">${tile.icon}</span>${tile.title}` : "Settings"}</h1>
          ${tile ? nothing : html`<p>Tap any tile to open it. You'll see only that one setting.</p>`}
        </div>
        <div class="settings-scroll">
          ${tile?.key === "printer" && !only && layer.classList.contains(WITHOUT_PREVIEW) ? button({ label: "Receipt Preview", look: "soft", onTap: () => showPreview(true) }) : nothing}
          ${scrollButton("up", () => scroll(-1))} ${scrollButton("down", () => scroll(1))}
        </div>
      </header>
      <main class="settings-body" data-ps-cat-mode=${tile?.key ?? nothing}>
        ${page ? page.content() : html`<div id="psSettingsHome" class="settings-tiles">${repeat(TILES, ({ key }) => key, tileView)}</div>`}
      </main>`;
  }

  function tileView(tile: Tile): TemplateResult {
    const { key, icon, title, hint } = tile;
    // Asked at each drawing, so a redraw is all that a change of the news needs.
    const news = tile.news?.() ?? {};
    return html`<button
      type="button"
      class="settings-tile"
      data-ps-tile=${key}
      @click=${() => void tap(tile)}
    >
      <i aria-hidden="true">${icon}</i><b>${title}</b><span>${news.hint ?? hint}</span>
      ${news.mark ? html`<mark>${news.mark}</mark>` : nothing}
    </button>`;
  }

  function scroll(direction: number): void {
    const body = layer.querySelector(".settings-body")!;
    body.scrollBy({ top: direction * 280, behavior: "smooth" });
  }

  return {
    open(key) {
      if (layer.isConnected) return;
      focusedBefore = document.activeElement;
      // Without a key, or with one that no tile has, this is `undefined` and the tiles are shown.
      only = TILES.find((tile) => tile.key === key);
      if (only?.page) shown = { tile: only, page: only.page(settings) };
      layer.classList.toggle(WITHOUT_PREVIEW, only !== undefined);
      document.body.append(layer);
      // Only after the layer is in the document, since a detached one has no heights to measure.
      draw();
      freeBoard = keepFocusFromBoard(layer);
      layer.focus();
      ignoreSecondTap();
      addEventListener("keydown", closeByKey);
      // Listening begins with each opening and ends in `close()`, which would otherwise leave one
      // more listener behind each time.
      stopNews = tileNewsChanged.listen(settings.redraw);
      // the tiles come first
      void pause().then(() => {
        // Not awaited: the page stands already, and `redraw` ignores the answer if Settings have
        // been closed by then.
        void loadSettingsFromCloud().then(settings.redraw);
        // its own page has asked for more
        if (!shown) void psRefreshSystemHealthSection("verdict");
        // another app's computer has printers of its own, and this counter would take one of them for its first
        if (!only) void autoSetupGdiPrinterOnStartup();
      });
    },
  };
}

/**
 * This class on the layer is the only record that the preview is hidden; the Escape key and the
 * button that brings it back both read it.
 */
const WITHOUT_PREVIEW = "settings-without-preview";
