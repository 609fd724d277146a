import "./regions.css";

/** The places of the screen. Each part draws into its own. */
export interface Regions {
  /** Alone the screen has a band above its menu, for what the shell would have around it. */
  header?: HTMLElement;
  menu: HTMLElement;
  bar: HTMLElement;
  cart: HTMLElement;
}

export function buildRegions(root: HTMLElement): Regions {
  const isAlone = parent === window;
  root.classList.toggle("alone", isAlone);
  const place = (tag: string, id: string, className: string) => {
    const element = document.createElement(tag);
    Object.assign(element, { id, className });
    return root.appendChild(element);
  };
  return {
    ...(isAlone && { header: place("header", "header", "order-header") }),
    menu: place("main", "menuContainer", "order-menu"),
    bar: place("nav", "m2BottomBar", "order-bar"),
    cart: place("aside", "cartSidebar", "order-cart"),
  };
}
