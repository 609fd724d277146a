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
  /** Gives the window back to the screen; `above` may stay over it. */
  open(above: unknown): void;
}

export function createGate(screen: HTMLElement): Gate {
  const host = document.createElement("div");
  screen.after(host);
  let shown = "";
  let close = () => {};

  const leave = () => {
    close();
    close = () => {};
    render(nothing, host);
  };
  return {
    show(name, open) {
      if (shown === name) return;
      leave();
      shown = name;
      screen.hidden = true;
      const view = open(() => {
        if (shown === name) render(view.content(), host);
      });
      render(view.content(), host);
      close = view.opened?.(host) ?? close;
    },
    open(above) {
      leave();
      shown = "";
      screen.hidden = false;
      render(above, host);
    },
  };
}
