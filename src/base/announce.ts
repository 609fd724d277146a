/** The screen-wide events of this system. Each service declares its own in `WindowEventMap`. */
type Announced = {
  [Name in keyof WindowEventMap]: WindowEventMap[Name] extends CustomEvent<infer Detail> ? Detail : never;
};

/** Tells whoever listens on this screen; a listener that fails stops neither the others nor the sender. */
export function announce<Name extends keyof Announced>(name: Name, detail: Announced[Name]): void {
  dispatchEvent(new CustomEvent(name, { detail }));
}
