/*
 * Shows a sample or real order as a receipt image under a ruler, both in calibrated millimetres.
 * The returned function is the view: each call also starts `follow()`, which asks for a new
 * drawing in the background and calls `redraw` only if the picture or the failure text has
 * changed. What is shown, typed, reported and measured lives in the closure and so outlasts each
 * rendering; only the scale is also written to the store.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { readNumber } from "../../../../base/money";
import { readText, writeText } from "../../../../base/store";
import { messageOf } from "../../../../base/text";
import { findOrder, listOrders } from "../../../../services/counter/orders";
import { getDisplayNumber } from "../../../../services/orders/rules/numbers";
import type { TodayOrderRow } from "../../../../services/orders/today";
import { isOnAndroid } from "../../../../services/platform/android";
import { type DrawnPaper, drawByContext } from "../../../../services/printing/preview";
import { button } from "../../../../ui/controls/button";
import { form, textField } from "../../../../ui/controls/field";
import { sampleOrders } from "./samples";
import "./preview.css";

/** How much larger than its own idea of a millimetre this screen has to draw one. */
const SCALE = "ps:receiptPreviewScale:v1";
/**
 * These bound both the slider and a stored scale.
 */
const [LEAST, MOST] = [0.5, 2];

/** The receipt as this counter's printer would print it now, in the size that it has on paper. */
export function createPreview(redraw: () => void): () => TemplateResult {
  // Made once per preview, so their creation time stays the same from drawing to drawing. Samples
  // made anew in `follow()` could give a different picture each time, and the redrawing would not
  // settle.
  const samples = sampleOrders();
  let sample = 0;
  let real: TodayOrderRow | undefined;
  let wanted = "";
  let problem = "";
  let failure = "";
  let scale = readScale();
  let paper: DrawnPaper | undefined;
  let latest = 0;

  /** After each drawing of the page, as any of its settings may have changed. It ends when the paper stays the same. */
  const follow = async () => {
    // Calls can overlap. With calls 1 and 2 under way `latest` is 2, so whatever call 1 brings is
    // dropped, even if it arrives last.
    const mine = ++latest;
    try {
      const next = await drawByContext(isOnAndroid() ? "panelapk" : "panel", real ?? samples[sample]!.order);
      // An equal drawing stops here, because `redraw()` leads back to this function. After a
      // failure it must pass all the same, or the failure text would stay on the page.
      if (mine !== latest || (next.drawing === paper?.drawing && failure === "")) return;
      [paper, failure] = [next, ""];
    } catch (error) {
      const text = `The receipt cannot be drawn: ${messageOf(error)}`;
      // A failure that repeats itself must not redraw either, or it would go round without end.
      if (mine !== latest || text === failure) return;
      failure = text;
    }
    redraw();
  };
  // Without an order the sample comes back. The button in the header therefore returns from a real
  // order to the same sample, and moves on to the next one only from a sample.
  const show = (order?: TodayOrderRow) => {
    real = order;
    problem = "";
    redraw();
  };
  const load = () => {
    const text = wanted.trim().replace(/^#/, "");
    // The number that people see is tried before the order's id. " #28 " is looked up as "28",
    // first among the display numbers and then as an id.
    const order =
      text === ""
        ? undefined
        : (listOrders().find((one) => getDisplayNumber(one) === text) ?? findOrder({ orderId: text }));
    if (order) return show(order);
    problem = text === "" ? "Enter the number of an order." : `There is no order #${text} on the board.`;
    redraw();
  };
  const setScale = (value: number) => {
    scale = value;
    writeText(SCALE, String(value));
    redraw();
  };
  // At a scale of 1.2 the 50 mm bar becomes "60mm" and a receipt of 80 becomes "96mm".
  const mm = (length: number) => `${length * scale}mm`;

  return () => {
    void follow();
    // Until the first drawing arrives the ruler is 80 wide, which gives 8 marks, from 0 to 70.
    const width = paper?.width ?? 80;
    return html`<aside id="psPrinterLivePreview" class="preview ps-preview-side">
      <header>
        <h2>🧾 Live Receipt Preview <small>(1:1)</small></h2>
        ${button({
          id: "psPreviewKindBtn",
          title: "Switch sample order",
          label: real ? `#${getDisplayNumber(real)}` : samples[sample]!.name,
          onTap() {
            if (!real) sample = (sample + 1) % samples.length;
            show();
          },
        })}
        ${button({ id: "psPreviewRefreshBtn", label: "⟳", title: "Refresh preview", onTap: redraw })}
      </header>
      <div id="psPreviewBody">
        ${form(
          load,
          html`${textField({
            label: "PREVIEW A REAL ORDER",
            name: "preview-order",
            value: wanted,
            placeholder: "Order ID or Order #...",
            hint: failure || problem,
            onInput(value) {
              wanted = value;
            },
          })}
            ${button({ label: "Load" })}
            ${button({ label: "Sample", onTap: () => show() })}`,
        )}
        <details>
          <summary>CALIBRATION (place a ruler on screen) ${scale.toFixed(3)}×</summary>
          ${button({ label: "Reset", title: "Reset the calibration", onTap: () => setScale(1) })}
          <i style="width:${mm(50)}">50 mm</i>
          <input
            type="range"
            aria-label="Calibration"
            min=${LEAST}
            max=${MOST}
            step="0.005"
            .value=${String(scale)}
            @input=${({ target }: Event) => setScale(Number((target as HTMLInputElement).value))}
          />
          <p>Drag the slider until the colored bar reads 50mm on a real ruler. The receipt below will then be true 1:1.</p>
        </details>
        <div class="preview-paper">
          <div id="psPreviewRuler" style="width:${mm(width)};--mm:${mm(1)}" aria-hidden="true">
            ${Array.from({ length: Math.floor(width / 10) }, (_, index) => html`<span>${index * 10}</span>`)}
          </div>
          <div id="psPreviewPaper">
            ${
              paper
                ? html`<img
                    alt="The receipt as it will be printed"
                    style="width:${mm(width)}"
                    src="data:image/svg+xml,${encodeURIComponent(paper.drawing)}"
                  />`
                : nothing
            }
          </div>
        </div>
      </div>
    </aside>`;
  };
}

function readScale(): number {
  // A value out of range counts as none: a stored 3 gives 1, not the upper bound of 2.
  const stored = readNumber(readText(SCALE)) ?? 1;
  return stored >= LEAST && stored <= MOST ? stored : 1;
}
