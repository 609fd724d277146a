import { isRecord } from "../../../base/text";

/** What a role can be given, as the security screen shows it. The keys stand in stored roles. */
export const PERMISSION_GROUPS = [
  {
    title: "Management & Reports",
    keys: [
      { key: "viewReport", label: "View Report" },
      { key: "printReport", label: "Print Report" },
      { key: "reportEdited", label: "Reports: Edited" },
      { key: "reportDeleted", label: "Reports: Deleted" },
      { key: "reportNoShow", label: "Reports: No-Show" },
      { key: "reportUnsent", label: "Reports: Unsent" },
      { key: "reportTimestamps", label: "Reports: Order Timestamps" },
      { key: "deleteOrder", label: "Delete Order (Reports)" },
      { key: "customerList", label: "Customer List" },
      { key: "exitApplication", label: "Exit Application" },
    ],
  },
  {
    title: "Cash & Financial (Sensitive)",
    keys: [
      { key: "cashDrawer", label: "Cash Drawer" },
      { key: "changePrice", label: "Change Price" },
      { key: "discount", label: "Discount" },
      { key: "coupon", label: "Coupon" },
      { key: "payOut", label: "Pay Out" },
      { key: "taxException", label: "Tax Exception" },
      { key: "cashDiscOrChg", label: "Cash Disc/Chg" },
      { key: "addTip", label: "Add Tip" },
    ],
  },
  {
    title: "Orders",
    keys: [
      { key: "void", label: "Void" },
      { key: "pay", label: "Pay" },
      { key: "splitOrder", label: "Split Order" },
      { key: "reprintReceipt", label: "Reprint Receipt" },
      { key: "soldOut", label: "Sold Out" },
      { key: "refund", label: "Refund" },
    ],
  },
  {
    title: "System",
    keys: [
      { key: "modeChange", label: "Mode Change" },
      { key: "logs", label: "Logs" },
      { key: "changeView", label: "Change View" },
      { key: "customerViewSetting", label: "Customer View Setting" },
      { key: "stock", label: "Stock" },
      { key: "changeService", label: "Change Service" },
      { key: "terminalWarmMode", label: "Card Speed Mode" },
      { key: "printerSetup", label: "Printer Setup" },
      { key: "logout", label: "Logout" },
    ],
  },
  {
    title: "Gift Card",
    keys: [
      { key: "giftCardManage", label: "Gift Card Manage" },
      { key: "giftCardReward", label: "Gift Card Reward" },
    ],
  },
] as const;

/** Rights that no role can be given: only an owner's role has them. */
const FOR_OWNERS_ONLY = ["manageEmployees", "factoryReset", "manageMenu"] as const;

type GivenKey = (typeof PERMISSION_GROUPS)[number]["keys"][number]["key"];

/** What no action asks for. An action that is to ask for one of them takes it out of this list. */
const ASKED_NOWHERE = [
  "printReport",
  "exitApplication",
  "changePrice",
  "discount",
  "coupon",
  "taxException",
  "cashDiscOrChg",
  "addTip",
  "pay",
  "splitOrder",
  "reprintReceipt",
  "soldOut",
  "refund",
  "terminalWarmMode",
  "giftCardManage",
  "giftCardReward",
] as const satisfies readonly GivenKey[];

type AskedKey = Exclude<GivenKey, (typeof ASKED_NOWHERE)[number]>;
/** What an action can ask for. `reports` is the older name of `viewReport`. */
export type PermissionKey = AskedKey | "reports" | (typeof FOR_OWNERS_ONLY)[number];

export type Permissions = Record<string, unknown>;

export const ALL_PERMISSION_KEYS: readonly GivenKey[] = PERMISSION_GROUPS.flatMap(({ keys }) =>
  keys.map(({ key }) => key),
);

const OTHER_NAMES: Record<Exclude<PermissionKey, GivenKey>, string> = {
  reports: "View Report",
  manageEmployees: "Employees",
  factoryReset: "Factory Reset",
  manageMenu: "Edit Menu",
};

/** As people know it from the security screen. */
export function nameOfRight(key: PermissionKey | GivenKey): string {
  const given = PERMISSION_GROUPS.flatMap(({ keys }) => [...keys]).find((right) => right.key === key);
  return given?.label ?? OTHER_NAMES[key as keyof typeof OTHER_NAMES];
}

/** The names of those that can be ticked, and change nothing. */
export const namesWithoutEffect = (): string[] => ASKED_NOWHERE.map(nameOfRight);

export function buildPermissions(allowed: boolean): Permissions {
  return Object.fromEntries(ALL_PERMISSION_KEYS.map((key) => [key, allowed]));
}

/** The roles that may do everything, whatever their document says. */
export function isOwnerRole(roleId: string): boolean {
  return ["boss", "admin"].includes(roleId.trim().toLowerCase());
}

/** `permissions` is the role's stored map. Only true grants a right, no text and no number. */
export function roleAllows(roleId: string, permissions: unknown, key: string): boolean {
  if (isOwnerRole(roleId)) return true;
  if (FOR_OWNERS_ONLY.some((reserved) => reserved === key)) return false;
  return isRecord(permissions) && permissions[key === "reports" ? "viewReport" : key] === true;
}
