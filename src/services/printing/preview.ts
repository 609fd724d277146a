import { layOutFor, markFor, printerOf } from "./print";
import { getRoute } from "./routes";
import type { PrintedOrder } from "./rules/order";
import { drawnWidth, drawPaper } from "./rules/paper/drawing/drawing";
import { drawLines } from "./rules/paper/drawing/driver-lines";
import { readPaper } from "./rules/paper/drawing/paper";
import { toDriverLines } from "./rules/paper/driver-lines";
import { toBytes, toEscPos } from "./rules/paper/escpos";
import { stripCashDrawerKick } from "./rules/paper/guard";
import { drivesPrinter, isNarrow, mayCutPaper } from "./rules/printer-config";
import { driverPoints } from "./rules/receipt/sheet";

export interface DrawnPaper {
  /** SVG: to be shown as an image, since an order's texts are in it. */
  drawing: string;
  /** In millimetres. */
  width: number;
}

/** The paper that would come out of the printer that serves a purpose: drawn from the very job that it would get. */
export async function drawByContext(context: string, order: PrintedOrder): Promise<DrawnPaper> {
  const printer = getRoute(context);
  const config = printerOf(printer);
  const steps = await layOutFor(markFor(context, order), printer);
  const paperWidth = isNarrow(config.paperWidth) ? 58 : 80;
  const paper = drivesPrinter(config)
    ? drawLines(toDriverLines(steps), driverPoints(config), paperWidth)
    : readPaper(toBytes(stripCashDrawerKick(toEscPos(steps), mayCutPaper(config))), paperWidth);
  return { drawing: drawPaper(paper, paperWidth), width: drawnWidth(paperWidth) };
}
