/*
 * Serves the card reader's page, the list of charges it polls and the taps on its buttons, all
 * under /reader. A GET of /reader/charges turns stored charges into rows, while a POST goes
 * through act, which changes a charge only while it still waits for a card. Both ask waitsForCard
 * with the cloud's own clock, so what the page offers and what act accepts follow one rule. No
 * state is kept here between calls; the charges live in the cloud's database.
 */
import { recordOf, textOf } from "../../src/base/text";
import { getDisplayNumber } from "../../src/services/orders/rules/numbers";
import { restaurantNameOf } from "../auth/accounts";
import { findOrder } from "../functions/orders/store";
import { type FunctionContext, Refusal } from "../functions/types";
import { isOpenedHere, type Service, sendJson } from "../http";
import { type CardCharge, changeCharge, newestCharges, readCharge, waitsForCard } from "./charges";
import { approve, decline } from "./endpoints";
import { READER_PAGE } from "./page";

type Cloud = Omit<FunctionContext, "caller">;

/**
 * The card reader as a page: what a guest reads on it, and what the card does. Only for this machine, as whoever opens it
 * pays for others. `?device=` shows the reader of one device.
 */
export function readerService(cloud: Cloud): Service {
  return {
    name: "reader",
    takes: ({ url }) => /^\/reader(\/charges)?$/.test(url.pathname),
    async answer(call) {
      const { request, response, url } = call;
      // Stands before every branch below, so the page, the list and the taps are all refused
      // alike.
      if (!isOpenedHere(call)) {
        return sendJson(response, 403, { error: "The card reader's page opens at http://localhost only." });
      }
      if (request.method === "POST") return sendJson(response, 200, await act(await call.text(), cloud));
      if (url.pathname === "/reader/charges") {
        const deviceId = url.searchParams.get("device") ?? "";
        const shown = newestCharges(cloud.database, { deviceId, limit: 100 });
        // Looks each restaurant's name up once, however many of the charges share a branch. A
        // branch without a name shows its id.
        const branches = [...new Set(shown.map(({ branch }) => branch))];
        const places = new Map(
          branches.map((branch) => [branch, restaurantNameOf(cloud.database, branch) || branch]),
        );
        return sendJson(
          response,
          200,
          shown.map((charge) => ({
            ...charge,
            isAtReader: waitsForCard(charge, cloud.now()),
            orderNumber: numberOf(charge, cloud),
            place: places.get(charge.branch),
          })),
        );
      }
      response.writeHead(200, { "content-type": "text/html; charset=utf-8", "cache-control": "no-store" });
      response.end(READER_PAGE);
    },
  };
}

/** As the board shows it, to compare the two; empty before the order has reached the cloud. */
function numberOf({ branch, orderId, reference }: CardCharge, { database }: Cloud): string {
  try {
    return `#${getDisplayNumber(findOrder(database, branch, orderId || reference).order)}`;
  } catch (error) {
    // One order that cannot be found must not take the whole list down. The page then shows the
    // charge's reference instead.
    if (error instanceof Refusal) return "";
    throw error;
  }
}

async function act(sent: string, cloud: Cloud): Promise<CardCharge | undefined> {
  const { id: given, act: what, tipCents } = recordOf(JSON.parse(sent));
  const id = textOf(given);
  const charge = readCharge(cloud.database, id);
  // A second tap, or one that comes after the wait has ended, changes nothing and gets the charge
  // as it stands.
  if (!waitsForCard(charge, cloud.now())) return charge;
  // The tip becomes whole cents and never less than zero: 250.4 gives 250, while -5 or a missing
  // tip gives 0.
  if (what === "approve") await approve(cloud, id, Math.max(0, Math.round(Number(tipCents) || 0)));
  if (what === "decline") await decline(cloud, id);
  if (what === "release") {
    await cloud.database.transaction((transaction) => changeCharge(transaction, id, { isAtReader: false }));
  }
  // Read again, because the charge above was read before the change.
  return readCharge(cloud.database, id);
}
