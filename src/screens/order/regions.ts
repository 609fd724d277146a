import "./regions.css";

/** The places of the screen. Each part draws into its own. */
export interface Regions {
  menu: HTMLElement;
  bar: HTMLElement;
  cart: HTMLElement;
}

export function buildRegions(root: HTMLElement): Regions {
  const place = (tag: string, id: string, className: string) => {
    const element = document.createElement(tag);
    Object.assign(element, { id, className });
    return root.appendChild(element);
  };
  return {
    menu: place("main", "menuContainer", "order-menu"),
    bar: place("nav", "m2BottomBar", "order-bar"),
    cart: place("aside", "cartSidebar", "order-cart"),
  };
}
