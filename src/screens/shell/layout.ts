import "./layout.css";

/** Where the parts of the shell stand. Each draws into its own place. */
export interface Layout {
  header: HTMLElement;
  panel: HTMLElement;
  orders: HTMLElement;
  footer: HTMLElement;
}

export function buildLayout(root: HTMLElement): Layout {
  const add = (tag: string, name: string) => {
    const place = document.createElement(tag);
    place.className = name;
    root.append(place);
    return place;
  };
  root.classList.add("shell");
  return {
    header: add("header", "shell-header"),
    panel: add("aside", "order-panel"),
    orders: add("main", "shell-orders"),
    footer: add("footer", "order-footer"),
  };
}
