import type { Random } from "../../../local/demo/random";

/** Time and chance as a program finds them, so that the same seed gives the same run. Nobody can set the `steady` clock. */
export function turnedGlobals(now: () => number, random: Random, steady = now) {
  return {
    Date: new Proxy(Date, {
      construct: (real, given) => Reflect.construct(real, given.length > 0 ? given : [now()]),
      get: (real, name) => (name === "now" ? now : Reflect.get(real, name)),
    }),
    performance: { now: steady },
    Math: Object.create(Math, { random: { value: random.next } }) as Math,
    crypto: {
      getRandomValues(bytes: Uint8Array) {
        bytes.forEach((_, at) => {
          bytes[at] = random.whole(0, 255);
        });
        return bytes;
      },
      randomUUID: () => `${random.whole(0, 1e9)}-${random.whole(0, 1e9)}`,
    },
  };
}
