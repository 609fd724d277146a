import { showToast } from "../../../../ui/overlays/toast";

/** What a section does in the cloud, one after the other: a second step would undo what the first has just made. */
export interface Steps {
  isRunning(name: string): boolean;
  run(name: string, work: () => Promise<unknown>): Promise<void>;
}

export function oneAtATime(redraw: () => void): Steps {
  let running: string | undefined;
  return {
    isRunning: (name) => running === name,
    async run(name, work) {
      if (running !== undefined) {
        if (running !== name)
          showToast("One moment: the last step has not ended yet.", "info", { place: "top" });
        return;
      }
      running = name;
      redraw();
      try {
        await work();
      } finally {
        running = undefined;
        redraw();
      }
    },
  };
}
