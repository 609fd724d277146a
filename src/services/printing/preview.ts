import { printedOn } from "./paint";
import { layOutFor, markFor, printerOf } from "./print";
import { getRoute } from "./routes";
import type { PrintedOrder } from "./rules/order";
import { drawnWidth, drawPaper } from "./rules/paper/drawing/drawing";
import { drawLines } from "./rules/paper/drawing/driver-lines";
import { readPaper } from "./rules/paper/drawing/paper";
import { toDriverLines } from "./rules/paper/driver-lines";
import { toBytes, toEscPos } from "./rules/paper/escpos";
import { stripCashDrawerKick } from "./rules/paper/guard";
import { drivesPrinter, mayCutPaper, paperChars } from "./rules/printer-config";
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
  const columns = paperChars(config);
  const paper = drivesPrinter(config)
    ? drawLines(toDriverLines(steps), driverPoints(config), columns)
    : readPaper(
        toBytes(stripCashDrawerKick(toEscPos(steps, printedOn(config)), mayCutPaper(config))),
        columns,
      );
  return { drawing: drawPaper(paper, columns), width: drawnWidth(columns) };
}
