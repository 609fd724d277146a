/*
 * Drives questions, modals and toasts in a browser page and checks where taps, keys and the focus
 * end up. `userEvent` supplies real input; where the time or the target of an event decides, a
 * test builds the `PointerEvent`s and dispatches them itself. The tests share one page, and what
 * the overlay modules remember, such as the last tap and the open modals, outlives each test. A
 * modal therefore has to be closed by the test that opened it.
 */
import { html } from "lit-html";
import { afterEach, expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { askConfirm, askSecret } from "./dialog";
import { openModal } from "./modal";
import { ignoreSecondTap } from "./second-tap";
import { showToast } from "./toast";

/**
 * Looked up again at each use, so the same locator finds the second question once the first has
 * gone.
 */
const dialog = page.getByRole("dialog");
const control = document.createElement("button");
control.textContent = "Behind";

// Clears only the page. A toast host kept in `toast.ts` comes back with the toasts it still holds
// when its place is next used.
afterEach(() => document.body.replaceChildren());

test("two questions at once are asked one after the other, and a double tap answers one", async () => {
  document.body.append(control);
  control.focus();
  const answers: unknown[] = [];
  const ask = (title: string) => askConfirm({ title }).then((answer) => answers.push([title, answer]));
  ask("Void #1?");
  ask("Void #2?");
  await expect.element(dialog).toHaveTextContent("Void #1?");
  // Polled below because the button becomes inert only after a frame and a timer; until then it
  // can hold the focus.
  control.focus();
  await expect.poll(() => document.activeElement).not.toBe(control);
  // The first click answers #1. Were the second heard, it would answer #2 with true as well.
  await userEvent.dblClick(page.getByRole("button", { name: "OK" }));
  await expect.element(dialog).toHaveTextContent("Void #2?");
  await userEvent.keyboard("{Tab}{Tab}{Tab}{Tab}");
  expect(dialog.element().contains(document.activeElement)).toBe(true);
  await userEvent.keyboard("{Escape}");
  await expect
    .poll(() => answers)
    .toEqual([
      ["Void #1?", true],
      ["Void #2?", false],
    ]);
  // `close` wakes the page before it hands the focus back, as an inert button could not take it.
  expect(document.activeElement).toBe(control);
});

test("a question that only its buttons answer outlasts every stray tap and key, and says what it waits for", async () => {
  const answer = askConfirm({ title: "Whose?", cancelLabel: "Theirs", dangerous: true, mustChoose: true });
  await expect.element(dialog).toBeVisible();
  // The blank at the end is the space key, which presses a focused button just as Enter does.
  await userEvent.keyboard("{Enter}{Escape} ");
  await userEvent.click(page.getByRole("button", { name: "Close" }));
  // The corner of the layer, so that the event's target is the layer itself and not the card.
  await userEvent.click(document.querySelector(".ui-modal")!, { position: { x: 5, y: 5 } });
  await expect.element(dialog).toHaveTextContent("Tap one of the two answers.");
  await userEvent.click(page.getByRole("button", { name: "OK" }));
  expect(await answer).toBe(true);
});

test("a hurried second tap that a busy machine delivers late does nothing to what has come under the finger", async () => {
  document.body.append(control);
  const answers: boolean[] = [];
  control.onclick = () => void askConfirm({ title: "Void #1?" }).then((answer) => answers.push(answer));
  // an event keeps the time at which it was made
  const touch = () =>
    ["pointerdown", "click"].map(
      (type) => new PointerEvent(type, { bubbles: true, cancelable: true, detail: 1 }),
    );
  // Both are made before either is sent. Their times lie far less than 400 ms apart, however long
  // the question takes to show.
  const [first, second] = [touch(), touch()];
  for (const event of first) control.dispatchEvent(event);
  const ok = page.getByRole("button", { name: "OK" });
  await expect.element(ok).toBeVisible();
  // Sent straight to OK, past any cover, so only the comparison of times in `noteTaps` can stop
  // it.
  for (const event of second) ok.element().dispatchEvent(event);
  await expect.element(dialog).toBeVisible();
  expect(answers).toEqual([]);
  // The dropped tap has become the latest one, with `hasChanged` false again, so this click is not
  // taken for another second tap.
  await userEvent.click(ok);
  await expect.poll(() => answers).toEqual([true]);
});

test("a slow finger that lets go on a question which has come under it does not answer that", async () => {
  document.body.append(control);
  // Only the press, without its click: it makes the button behind the target that `isOnNews`
  // compares with OK.
  control.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true }));
  const answer = askConfirm({ title: "Void #1?" });
  const ok = page.getByRole("button", { name: "OK" });
  await expect.element(ok).toBeVisible();
  // browsers make it where the finger is by then
  ok.element().dispatchEvent(new PointerEvent("click", { bubbles: true, cancelable: true, detail: 1 }));
  await expect.element(dialog).toBeVisible();
  await userEvent.click(ok);
  expect(await answer).toBe(true);
});

test("a tap that is meant reaches what lies below it, though a busy machine has not uncovered that yet", () => {
  document.body.append(control);
  let count = 0;
  control.onclick = () => {
    count++;
    ignoreSecondTap();
  };
  const { x: clientX, y: clientY } = control.getBoundingClientRect();
  // Asks for the target at each tap: the button the first time, the cover after that.
  const touch = () => {
    const target = document.elementFromPoint(clientX, clientY)!;
    for (const type of ["pointerdown", "click"]) {
      const at = { clientX, clientY, detail: 1, bubbles: true, cancelable: true };
      target.dispatchEvent(new PointerEvent(type, at));
    }
  };
  // The first tap counts and lays the cover. The second is dropped at the window; the third
  // reaches the cover, but before its 400 ms are over, and ends there.
  for (let hurried = 0; hurried < 3; hurried++) touch();
  expect(count).toBe(1);
  // Blocks instead of awaiting, so that the timer cannot remove the cover. After 450 ms the next
  // tap is late enough for the cover to pass its click on to the button.
  for (const end = performance.now() + 450; performance.now() < end; );
  touch();
  expect(count).toBe(2);
});

test("a tap in the moment in which the cover goes is heard", async () => {
  document.body.append(control);
  const touch = () => {
    // away from the last tap of the test before
    const at = { clientX: 200, clientY: 200, detail: 1, bubbles: true, isPrimary: true };
    for (const type of ["pointerdown", "pointerup", "click"])
      control.dispatchEvent(new PointerEvent(type, at));
  };
  let count = 0;
  control.onclick = () => count++;
  // Lays the cover at a chosen fraction of a millisecond. Called 3.1 ms after the touch, it has
  // 396.9 ms left; a timer cut to 396 would uncover the button while a tap still counted as
  // second, hence the rounding up to 397.
  control.onpointerdown = ({ timeStamp }) => {
    // what is left of the time then lacks little of a whole millisecond
    while (Math.abs(((performance.now() - timeStamp) % 1) - 0.1) > 0.04);
    ignoreSecondTap();
  };
  touch();
  control.onpointerdown = null;
  // The cover is already there, so the first change seen is its removal, and the next touch
  // follows before any other task runs.
  await new Promise((resolve) => new MutationObserver(resolve).observe(document.body, { childList: true }));
  touch();
  expect(count).toBe(2);
});

test("a write runs once, cannot be left half-way, and its refusal can be tried again", async () => {
  const tried: string[] = [];
  // Becomes the `resolve` of the latest write: with a text it refuses, with nothing it succeeds.
  let end = (_refusal?: string) => {};
  const answer = askSecret({
    title: "PIN Required",
    emptyText: "Enter PIN.",
    keypad: true,
    work(pin) {
      tried.push(pin);
      return new Promise((resolve) => {
        end = resolve;
      });
    },
  });
  await expect.element(dialog).toBeVisible();
  await userEvent.keyboard(" {Enter}");
  await expect.element(dialog).toHaveTextContent("Enter PIN.");
  await userEvent.keyboard("12");
  await userEvent.click(page.getByRole("button", { name: "7" }));
  await userEvent.dblClick(page.getByRole("button", { name: "Confirm" }));
  await userEvent.keyboard("{Escape}");
  end("Wrong PIN.");
  await expect.element(dialog).toHaveTextContent("Wrong PIN.");
  // Nothing new was typed, so no further write may start: `tried` below has no entry for this
  // click.
  await userEvent.click(page.getByRole("button", { name: "Confirm" }));
  await expect.element(dialog).toHaveTextContent("Wrong PIN.");
  // Arrives as "34" and not "12734": the refused entry no longer counts.
  await userEvent.keyboard("34{Enter}");
  // Has to come before `end()`, which would otherwise still settle the first write.
  await expect.poll(() => tried).toEqual(["127", "34"]);
  end();
  expect(await answer).toBe("34");
});

test("what is typed goes on into its field, though the last one has the form drawn anew or a card below it closes", async () => {
  // With this id it is hidden from screen readers but not inert, so it could take the focus if
  // `below` gave it back on closing.
  const screen = document.body.appendChild(document.createElement("button"));
  screen.id = "app-root";
  screen.focus();
  const below = openModal({ title: "Order", content: () => html``, onDismiss() {} });
  const typed = ["", ""];
  const field = (at: number) => html`<input
    @change=${({ target }: Event) => {
      typed[at] = (target as HTMLInputElement).value;
      modal.redraw();
    }}
  />`;
  const modal = openModal({ title: "Options", content: () => html`${field(0)}${field(1)}`, onDismiss() {} });
  await userEvent.click(page.getByRole("textbox").first());
  // Tab fires `change`, and so the redraw, before the focus reaches the second field. A redraw
  // that took the focus at once would lose "Pick".
  await userEvent.keyboard("0,5{Tab}Pick");
  below.close();
  await userEvent.keyboard("les{Enter}");
  expect(typed).toEqual(["0,5", "Pickles"]);
  modal.close();
});

test("toasts show text as text, the newest lowest and each once, for its own time", async () => {
  showToast("  ", "warn");
  showToast("<img src=x onerror=alert(1)>", "error", { ttlMs: -1 });
  showToast("Saved", "success", { ttlMs: 50 });
  // Replaces the equal first toast and goes to the end, which is why "…" is expected last and only
  // once.
  showToast("  ", "warn");
  const toasts = () => [...document.querySelectorAll(".ui-toast-text")].map((toast) => toast.textContent);
  expect(toasts()).toEqual(["<img src=x onerror=alert(1)>", "Saved", "…"]);
  await expect.poll(toasts).toEqual(["<img src=x onerror=alert(1)>", "…"]);
  await userEvent.click(page.getByRole("button", { name: "Close" }).first());
  expect(toasts()).toEqual(["…"]);
});

test("over a menu a toast lets taps through, all but its button", () => {
  showToast("Opening New Order…", "info", { place: "left" });
  const hits = (selector: string) => {
    const { x, y } = document.querySelector(selector)!.getBoundingClientRect();
    // `elementFromPoint` passes over whatever takes no pointer, so a hit inside the toast means
    // that a tap would stop there.
    return document.elementFromPoint(x + 2, y + 2)?.closest(".ui-toast") != null;
  };
  expect([".ui-toasts-left .ui-toast-text", ".ui-toasts-left .ui-toast-close"].map(hits)).toEqual([
    false,
    true,
  ]);
});
