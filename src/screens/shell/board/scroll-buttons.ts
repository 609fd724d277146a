import { scrollButton } from "../../../ui/controls/scroll-button";

/** By a page of orders. The buttons keep their places while they have nothing to do. */
export const scrollButtons = () =>
  (["up", "down"] as const).map((way) => scrollButton(way, scroll, { isHidden: true }));

function scroll({ currentTarget }: Event): void {
  const { title, parentElement } = currentTarget as HTMLElement;
  const list = parentElement!.parentElement!.querySelector(".orders-list")!;
  const card = list.querySelector(".order-card")!;
  const row =
    card.getBoundingClientRect().height + Number.parseFloat(getComputedStyle(card.parentElement!).gap);
  // whole rows, so that no card stands cut in half
  const rows = Math.max(1, Math.round((0.85 * list.clientHeight) / row));
  list.scrollBy({ top: (title === "Scroll up" ? -1 : 1) * rows * row, behavior: "smooth" });
}

/** Shows each button while the list goes on behind the edge that it stands for. */
export function followScrolling(place: HTMLElement): void {
  const buttons = place.querySelectorAll<HTMLElement>(".ui-scroll");
  const [top, bottom] = place.querySelectorAll(".orders-edge");
  const root = place.querySelector(".orders-list");
  const observer = new IntersectionObserver(
    (edges) => {
      for (const { target, isIntersecting } of edges)
        buttons[target === top ? 0 : 1]!.hidden = isIntersecting;
    },
    { root, rootMargin: "4px" },
  );
  observer.observe(top!);
  observer.observe(bottom!);
}
