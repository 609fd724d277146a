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

/** Drawn for 1920 pixels. On smaller screens everything shrinks a little, so that a finger still hits it. */
const LEAST = 0.8;

export function fitToWindow(root: HTMLElement): void {
  const fit = () => {
    const scale = Math.min(1, Math.max(LEAST, Math.min(innerWidth / 1920, innerHeight / 1080)));
    root.style.setProperty("zoom", String(scale));
  };
  fit();
  addEventListener("resize", fit);
}
