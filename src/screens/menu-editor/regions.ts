/*
 * Builds the four containers of the menu editor under one root and hands them back, so that each
 * part can draw into its own.
 */
import "./regions.css";

/** The places of the screen. Each part draws into its own. */
export interface Regions {
  header: HTMLElement;
  menu: HTMLElement;
  footer: HTMLElement;
  cart: HTMLElement;
}

export function buildRegions(root: HTMLElement): Regions {
  const place = (tag: string, id: string, className: string) => {
    const element = document.createElement(tag);
    Object.assign(element, { id, className });
    return root.appendChild(element);
  };
  // The order here is the order in the document, since each call appends to the root.
  return {
    header: place("header", "header", "editor-header"),
    menu: place("main", "menuContainer", "editor-menu"),
    footer: place("nav", "footerHeader", "editor-footer"),
    cart: place("aside", "cartBox", "editor-cart"),
  };
}
