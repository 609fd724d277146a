/*
 * Puts the order screen's menu into the form that Uber takes and sends it through a cloud channel.
 * Previewing, copying and uploading share one path: the records are read, from the device or the
 * cloud, and then converted. An upload also needs a store id, and asks first if dishes or sizes
 * would be lost. Console callers get the payload or the error itself, while the button's function
 * turns both outcomes into toasts. The one thing remembered between calls is how to take the last
 * failure toast away.
 */
import { readNumber } from "../../../base/money";
import { joinNames, messageOf, textOf } from "../../../base/text";
import { SECOND } from "../../../base/time";
import { callChannel, getFirebaseCallableErrorMessage } from "../../../services/channels/functions";
import { buildUberMenuSyncPlan } from "../../../services/channels/rules/uber/compare";
import {
  buildM2UberMenuPayloadFromQuickData,
  type QuickData,
} from "../../../services/channels/rules/uber/from-order-screen";
import type { UberMenuPayload } from "../../../services/channels/rules/uber/types";
import { readSettledMenu } from "../../../services/channels/uber-menu";
import { readBranchSettings } from "../../../services/cloud/branch-settings";
import type { AnswerOf } from "../../../services/cloud/rules/functions";
import { getRestaurantContext } from "../../../services/identity/context";
import type { QuickCustomization, QuickItem } from "../../../services/menu/rules/menu-types";
import { copyTextToClipboard } from "../../../services/platform/clipboard";
import { askConfirm } from "../../../ui/overlays/dialog";
import { showToast } from "../../../ui/overlays/toast";
import { getState } from "../state";
import { currentRecords } from "./forms/menu";

/**
 * The order screen's own way to put its menu up at Uber: whole, without a comparison with what is there. Technicians call the
 * same from the console.
 */

interface Source {
  /** As the cloud has it, not as this device does: half an import would take dishes off the platform. */
  forceCloud?: boolean;
}

async function readQuickData({ forceCloud = false }: Source): Promise<QuickData> {
  const { viewId } = getState();
  const { items, customizations } = currentRecords();
  // A single item or customization on the device is enough to use its records. The cloud is read
  // only when both lists are empty or forceCloud asks for it.
  if (!forceCloud && items.length + customizations.length > 0)
    return { viewId, items, groups: customizations };
  // viewId was taken before this wait, so the answer carries the view that was asked for, even if
  // another is opened meanwhile.
  const documents = await readSettledMenu({ branch: getRestaurantContext().branch, viewId });
  // Documents of other kinds are dropped. The casts below check nothing at run time, so the fields
  // go on just as they were read.
  const fieldsOf = (wanted: string) =>
    documents.filter(({ kind }) => kind === wanted).map(({ fields }) => fields as unknown);
  return {
    viewId,
    items: fieldsOf("quickItem") as QuickItem[],
    groups: fieldsOf("quickGroup") as QuickCustomization[],
  };
}

/**
 * Keeps only the payload. What the conversion left out is not reported here, so uploadM2UberMenu
 * converts for itself in order to ask about it.
 */
export async function buildM2UberMenuPayload(source: Source = {}): Promise<UberMenuPayload> {
  return buildM2UberMenuPayloadFromQuickData(await readQuickData(source)).payload;
}

export async function previewM2UberMenuPayload(): Promise<UberMenuPayload> {
  const payload = await buildM2UberMenuPayload();
  tellConsole("payload preview", payload);
  return payload;
}

export async function copyM2UberMenuPayload(): Promise<UberMenuPayload> {
  const payload = await buildM2UberMenuPayload();
  // The toast comes after the wait, so a rejected copy reaches the caller without a word of
  // success.
  await copyTextToClipboard(JSON.stringify(payload, null, 2));
  showToast("✅ Uber payload copied.", "success", { ttlMs: 2_200 });
  return payload;
}

function tellConsole(what: string, about: object): void {
  // biome-ignore lint/suspicious/noConsole: whoever calls this from the console wants to read it there
  console.info(`[M2->UBER] ${what}`, about);
}

interface Upload extends Source {
  /** That of the branch's settings without it. */
  storeId?: string;
}

/**
 * Derived from what the conversion returns, so a list that is renamed there shows as a type error
 * in isMeantWithout.
 */
type LeftOut = Omit<ReturnType<typeof buildM2UberMenuPayloadFromQuickData>, "payload">;

/** Answers nothing when somebody would rather keep what the store has. */
export async function uploadM2UberMenu({ storeId = "", ...source }: Upload = {}) {
  const { branch } = getRestaurantContext();
  // An id of blanks counts as none and gives way to the settings. Settings that cannot be read
  // count as empty, so that case ends in the same error as a store id that was never set.
  const store =
    storeId.trim() ||
    textOf((await readBranchSettings(branch).catch((): Record<string, unknown> => ({}))).uberStoreId);
  if (store === "") {
    throw new Error(
      "Missing Uber store id. Pass { storeId } or set branches/{branch}/settings/config.uberStoreId\n" +
        "The menu editor's Settings have a field for it, under Holiday Hours.",
    );
  }
  const { payload, ...leftOut } = buildM2UberMenuPayloadFromQuickData(await readQuickData(source));
  // Undefined tells a caller that somebody declined, which is no failure: uploadMenuToUber then
  // shows nothing.
  if (!(await isMeantWithout(leftOut))) return undefined;
  const at = { branchCode: branch, storeId: store };
  const answer = await callChannel("uberUploadMenu", { ...at, menuPayload: payload }).catch(
    async (error): Promise<AnswerOf<"uberUploadMenu">> => {
      // only the answer may have got lost
      const found = await callChannel("uberGetMenu", at, 20 * SECOND).catch(() => undefined);
      // The store's menu is read back and compared with the payload. Without a difference the
      // upload did arrive, and the failed call counts as done.
      const isThere =
        found && !buildUberMenuSyncPlan({ currentMenu: found.menu, desiredMenu: payload }).hasChanges;
      // This answer has no status, so the toast below leaves the number out. The request id is
      // added only when there is one.
      if (isThere) return { ...(found.requestId && { requestId: found.requestId }) };
      const reason = getFirebaseCallableErrorMessage(error, "Upload failed.");
      // A menu that was read but differs means that the old one still stands. If reading failed as
      // well, neither can be claimed.
      const guests = found
        ? "Guests still have the earlier menu."
        : "Which menu guests have now is not known: upload again once Uber answers.";
      throw new Error(`${reason} ${guests}`);
    },
  );
  const status = readNumber(answer.status);
  showToast(`✅ Uber upload done${status === undefined ? "" : ` (status ${status})`}`, "success", {
    ttlMs: 2_600,
  });
  tellConsole("upload response", answer);
  // The payload comes last, so it wins over a field of that name in the answer.
  return { ...answer, payload };
}

/** The whole menu takes the place of the store's, so what is not in it is gone there. */
async function isMeantWithout({ missing, unpriced, plain }: LeftOut): Promise<boolean> {
  // Losses of sizes are kept apart from dishes without a price, because the first sentence of the
  // message and its closing hint are for sizes alone.
  const sizes = [
    ...(missing.length > 0
      ? [`These dishes, as the price is in their sizes: ${joinNames(missing, 12)}`]
      : []),
    ...(plain.length > 0 ? [`The sizes of these: ${joinNames(plain, 12)}`] : []),
  ];
  const dishes =
    unpriced.length > 0 ? [`These dishes, as they have no price: ${joinNames(unpriced, 12)}`] : [];
  // This counts paragraphs, not dishes: five unpriced dishes and nothing else make 0 + 1, and the
  // question is asked. Only three empty lists pass without it.
  if (sizes.length + dishes.length === 0) return true;
  return askConfirm({
    title: "Upload Menu to Uber",
    message: [
      `${sizes.length > 0 ? "This upload leaves out sizes. " : ""}Guests at Uber will not find any more:`,
      ...sizes,
      ...dishes,
      ...(sizes.length > 0 ? ["The menu editor's Settings upload sizes, too."] : []),
    ].join("\n\n"),
    confirmLabel: "Upload without them",
    dangerous: true,
  });
}

/**
 * Does nothing until an upload has failed; from then on it holds what showToast returned for that
 * failure.
 */
let takeFailureAway = () => {};

/** The button above the menu. */
export async function uploadMenuToUber(): Promise<void> {
  // The earlier failure goes before the new attempt, so it cannot be taken for the result of this
  // one.
  takeFailureAway();
  try {
    const answer = await uploadM2UberMenu({ forceCloud: true });
    if (!answer) return;
    const status = readNumber(answer.status);
    const request = textOf(answer.requestId) ? `\nrequest_id=${textOf(answer.requestId)}` : "";
    const label = status === undefined ? "done" : `HTTP ${status}`;
    showToast(`✅ Uber menu uploaded (${label})${request}`, "success", { ttlMs: 6_500 });
  } catch (error) {
    console.warn("[M2->UBER] upload failed:", messageOf(error));
    const text = `❌ Failed to upload menu to Uber: ${messageOf(error) || "Upload failed."}`;
    takeFailureAway = showToast(text, "error", { ttlMs: -1 });
  }
}
