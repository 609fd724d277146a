import "./scaling.css";

export interface Scaling {
  /** "zoom" keeps text sharper on Windows, and is taken there unless a screen says otherwise. */
  method?: "zoom" | "transform";
  /** Fills the window and cuts off what does not fit, in place of black bars. */
  cover?: boolean;
}

/** Fits a screen that is laid out for 1920 × 1080 into its window, now and whenever the window changes. */
export function scaleToWindow(canvas: HTMLElement, scaling: Scaling = {}): void {
  canvas.classList.add("scaled-canvas");
  const fit = () => {
    const factors = [innerWidth / 1920, innerHeight / 1080];
    const factor = scaling.cover ? Math.max(...factors) : Math.min(...factors);
    const scale = Math.max(0.01, Math.round(factor * 1000) / 1000);
    const zooms = usesZoom(scaling);
    // a zoom counts for the element's own place too
    const unit = zooms ? scale : 1;
    Object.assign(canvas.style, {
      zoom: zooms ? String(scale) : "",
      transform: zooms ? "" : `translate3d(0, 0, 0) scale(${scale})`,
      left: `${(innerWidth - 1920 * scale) / 2 / unit}px`,
      top: `${(innerHeight - 1080 * scale) / 2 / unit}px`,
    });
  };
  fit();
  addEventListener("resize", fit);
}

function usesZoom({ method }: Scaling): boolean {
  const sharper = /Windows/.test(navigator.userAgent) && /Chrome\/|Edg\//.test(navigator.userAgent);
  return CSS.supports("zoom", "1") && (method ? method === "zoom" : sharper);
}
