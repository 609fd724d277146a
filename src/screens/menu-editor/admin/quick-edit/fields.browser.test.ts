/*
 * Checks the quick edit fields as a person meets them in the browser: which behavior they show,
 * and when leaving the page would be questioned. The steps build on each other, since all share
 * one place in the page and the same unsaved changes.
 */
import { render } from "lit-html";
import { expect, test } from "vitest";
import type { MenuCard } from "../../../../services/menu/rules/menu-types";
import { change } from "../../state";
import { openCardContents } from "../card-tools";
import { cardDeleted } from "../forms/edited";
import { startQuickEdit } from "./fields";

/**
 * `dispatchEvent` answers false once a listener has prevented the event, so true here means that
 * the person would be asked.
 */
const isAskedBeforeLeaving = () => !dispatchEvent(new Event("beforeunload", { cancelable: true }));

test("the fields on a card say what it does, and what was typed goes with it", () => {
  change({ viewId: "lunch", isAdminMode: true });
  startQuickEdit();
  const place = document.body.appendChild(document.createElement("div"));
  const behaviorOf = (card: MenuCard) => {
    // Drawn into the same place each time, so the typing below reaches the steak, which was drawn
    // last.
    render(openCardContents({ card, page: "grill" }), place);
    return place.querySelector("select")!.selectedOptions[0]!.text;
  };
  expect(behaviorOf({ id: "soup", title: "Soup", behavior: "ADD_TO_CART" })).toBe("Add to Cart");
  expect(behaviorOf({ id: "steak", title: "Steak", targetSubmenuId: "sides" })).toBe("(default)");

  // Sends only `input`, as if the person were still in the field; `change` and `blur` would save.
  const type = (field: string, value: string) => {
    const input = place.querySelector<HTMLInputElement>(`.qe-${field} input`)!;
    input.value = value;
    input.dispatchEvent(new Event("input"));
  };
  // nobody sells it for nothing while a new price is typed
  type("price", "");
  expect(isAskedBeforeLeaving()).toBe(false);
  type("title", "Rib");
  expect(isAskedBeforeLeaving()).toBe(true);
  // Names the same view, page and id as the typed title, which is dropped with the card.
  cardDeleted.emit({ viewId: "lunch", page: "grill", id: "steak" });
  expect(isAskedBeforeLeaving()).toBe(false);
});
