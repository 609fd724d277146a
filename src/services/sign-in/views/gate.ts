import { nothing, render, type TemplateResult } from "lit-html";
import "./views.css";

/** A full-window step on the way into a screen: signing in, choosing a restaurant, setting the device up. */
export interface GateView {
  content: () => TemplateResult;
  /** Runs once it is drawn; what it answers runs when the view goes. */
  opened?: (host: HTMLElement) => () => void;
}

export interface Gate {
  /** Takes the place of the screen. One that shows already stays as it is, with what was typed into it. */
  show(name: string, open: (redraw: () => void) => GateView): void;
  /** Gives the window back to the screen, but for a strip at its lower edge if there is one. */
  open(strip?: TemplateResult): void;
}

export function createGate(screen: HTMLElement): Gate {
  const host = document.createElement("div");
  // also on a page that runs from right to left
  host.dir = "ltr";
  screen.after(host);
  let shown: { name: string; view: GateView; close: () => void } | undefined;

  const leave = () => {
    shown?.close();
    shown = undefined;
    render(nothing, host);
    host.className = "";
  };
  return {
    show(name, open) {
      if (shown?.name === name) return;
      leave();
      screen.style.display = "none";
      const view = open(() => {
        if (shown?.view === view) render(view.content(), host);
      });
      shown = { name, view, close: () => {} };
      render(view.content(), host);
      shown.close = view.opened?.(host) ?? shown.close;
    },
    open(strip) {
      leave();
      screen.style.display = "";
      screen.classList.toggle("gate-over-strip", strip !== undefined);
      if (!strip) return;
      render(strip, host);
      host.className = "gate-strip";
    },
  };
}
