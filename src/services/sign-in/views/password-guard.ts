import { SECOND } from "../../../base/time";

const HOLD = 6 * SECOND;
const OWN_MOVE = 320;

/**
 * Frames and the host window take the focus at their start, while somebody is already typing the password. For
 * some seconds after the last touch of its field, what is typed into the e-mail field or into nothing still goes
 * there, unless the person has moved on. Lasts until the function given back is called.
 */
export function guardPassword(form: HTMLFormElement): () => void {
  const email = form.querySelector<HTMLInputElement>("#login-email")!;
  const password = form.querySelector<HTMLInputElement>("#login-password")!;
  const ending = new AbortController();
  let heldUntil = 0;
  let movedAt = Number.NEGATIVE_INFINITY;

  const hold = () => {
    heldUntil = performance.now() + HOLD;
  };
  const letGo = () => {
    heldUntil = 0;
  };
  const isHeld = () => {
    if (performance.now() - movedAt <= OWN_MOVE) letGo();
    return performance.now() <= heldUntil;
  };
  const isAstray = () => [email, document.body, null].includes(document.activeElement as HTMLInputElement);

  const type = (value: string) => {
    password.value = value;
    password.dispatchEvent(new InputEvent("input", { bubbles: true }));
    password.focus();
  };
  const redirect = (event: KeyboardEvent) => {
    const { key } = event;
    if (key === "Tab") movedAt = performance.now();
    if (!isHeld() || !isAstray() || event.ctrlKey || event.metaKey || event.altKey) return;
    if (key === "Enter") form.requestSubmit();
    else if (key === "Backspace") type(password.value.slice(0, -1));
    else if (key.length === 1) type(password.value + key);
    else return;
    event.preventDefault();
  };

  const { signal } = ending;
  for (const touch of ["focus", "input", "keydown", "pointerdown", "click"]) {
    password.addEventListener(touch, hold, { signal });
  }
  form.addEventListener("submit", letGo, { signal });
  for (const button of form.querySelectorAll("button")) button.addEventListener("focus", letGo, { signal });
  const onPointer = ({ target }: Event) => {
    if (target === email) movedAt = performance.now();
  };
  const giveBack = () => requestAnimationFrame(() => isHeld() && isAstray() && password.focus());
  email.addEventListener("focus", () => isHeld() && giveBack(), { signal });
  document.addEventListener("pointerdown", onPointer, { capture: true, signal });
  // a tap on its label is a click on the field
  document.addEventListener("click", onPointer, { capture: true, signal });
  document.addEventListener("keydown", redirect, { capture: true, signal });
  return () => ending.abort();
}
