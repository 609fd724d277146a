/** The parts of a screen that draw themselves anew after each change, once a frame. */
export interface Drawing {
  /** Draws now and after each change. */
  onDraw(draw: () => void): void;
  redraw(): void;
}

export function createDrawing(): Drawing {
  const parts: (() => void)[] = [];
  let isAsked = false;

  function drawAll(): void {
    isAsked = false;
    for (const draw of parts) {
      try {
        draw();
      } catch (error) {
        console.error("[UI] A part of the screen could not be drawn:", error);
      }
    }
  }

  return {
    onDraw(draw) {
      parts.push(draw);
      draw();
    },
    redraw() {
      if (isAsked) return;
      isAsked = true;
      requestAnimationFrame(drawAll);
    },
  };
}
