import { HOUR } from "../../src/base/time";
import { singleFeeFallback } from "../../src/services/payments/rules/service-fees";

/** The demo restaurant: who works there, at which devices, and what the branch has set. */

export const BRANCH = "ZEL_MAIN";

export const RESTAURANT = {
  name: "Harbor Street Kitchen",
  address: "214 Harbor Street, Portland, ME 04101",
  phone: "(207) 555-0142",
};

export const OWNER = {
  uid: "demo_owner",
  email: "owner@corvanta.test",
  employeeId: "emp_maya",
  name: "Maya Torres",
};

export const ROLES = [
  // the role boss may do everything, whatever stands here
  { id: "boss", name: "Boss", rights: [] },
  {
    id: "shift_lead",
    name: "Shift lead",
    rights: [
      ...[
        "viewReport",
        "printReport",
        "reportEdited",
        "reportNoShow",
        "customerList",
        "cashDrawer",
        "discount",
      ],
      ...["payOut", "void", "pay", "splitOrder", "reprintReceipt", "soldOut", "refund", "stock", "logout"],
    ],
  },
  {
    id: "books",
    name: "Books",
    rights: [
      ...["viewReport", "printReport", "reportEdited", "reportDeleted", "reportNoShow", "reportUnsent"],
      ...["reportTimestamps", "deleteOrder", "customerList", "logs"],
    ],
  },
  {
    id: "cashier",
    name: "Cashier",
    rights: ["cashDrawer", "pay", "splitOrder", "reprintReceipt", "soldOut"],
  },
];

/** The PINs are for trying the system; a real branch chooses its own. */
export const EMPLOYEES = [
  { id: OWNER.employeeId, name: OWNER.name, roleId: "boss", pin: "1111", isActive: true },
  { id: "emp_ben", name: "Ben Fisher", roleId: "shift_lead", pin: "2222", isActive: true },
  { id: "emp_lena", name: "Lena Brooks", roleId: "cashier", pin: "3333", isActive: true },
  { id: "emp_omar", name: "Omar Haddad", roleId: "cashier", pin: "4444", isActive: true },
  { id: "emp_nora", name: "Nora Lind", roleId: "books", pin: "6666", isActive: true },
  { id: "emp_ruth", name: "Ruth Bell", roleId: "cashier", pin: "5555", isActive: false },
];

/** Asked for a PIN today. */
export const PIN_CHECKS = [
  { pin: "3333", requiredPermissionKey: "cashDrawer", reason: "Open Cash Drawer", action: "drawer_open" },
  { pin: "3333", requiredPermissionKey: "void", reason: "Void Order", action: "void" },
  { pin: "2222", requiredPermissionKey: "void", reason: "Void Order", action: "void" },
  { pin: "2222", requiredPermissionKey: "payOut", reason: "Payout", action: "payout" },
  { pin: "9999", requiredPermissionKey: "viewReport", reason: "View Reports", action: "reports" },
];

/** Cash taken out of the drawer, one each few days and one today. */
export const PAYOUTS = [
  { amount: 38.5, note: "Ice and lemons", createdBy: "Ben Fisher" },
  { amount: 60, note: "Window cleaner", createdBy: "Maya Torres" },
  { amount: 12.75, note: "Light bulbs", createdBy: "Ben Fisher" },
];

/** A device's id is its own among all branches: its secret is asked for without one. */
export const deviceIdIn = (branch: string, device: string) => `${branch.toLowerCase()}-${device}`;

export const COUNTER = "counter-1";

export const DEVICES = [
  { id: COUNTER, type: "register", name: "Front counter", viewId: "main" },
  {
    id: "counter-2",
    type: "register",
    name: "Pickup counter",
    viewId: "main",
    pin: "2468",
    psOrdersCols: 5,
    stripeReaderId: "tmr_pickup",
    stripeLocationId: "tml_harbor_street",
  },
  { id: "kitchen-1", type: "kitchen", name: "Kitchen screen" },
  { id: "kiosk-1", type: "public", name: "Kiosk by the door", viewId: "kiosk", kioskExitPassword: "4321" },
  { id: "kiosk-2", type: "public", name: "Patio kiosk", viewId: "kiosk", kioskExitPassword: "4321" },
  { id: "kiosk-3", type: "public", name: "Old lobby kiosk", viewId: "kiosk", active: false },
  { id: "office", type: "new_panel", name: "Office", viewId: "kiosk" },
];

/** What a factory reset makes of a device. No device is set up as it. */
export const PRESET = {
  name: "After a factory reset",
  active: false,
  psOrdersCols: 5,
  psOrdersRows: 3,
  viewId: "main",
};

const hours = (start: string, end: string) => ({ enabled: true, closed: false, start, end });
export const OPENING_HOURS = {
  sunday: hours("12:00", "20:00"),
  monday: hours("11:00", "21:00"),
  tuesday: hours("11:00", "21:00"),
  wednesday: hours("11:00", "21:00"),
  thursday: hours("11:00", "21:00"),
  friday: hours("11:00", "22:00"),
  saturday: hours("11:00", "22:00"),
};

export const CASH_FEE_PERCENT = 3;

export const SETTINGS = {
  taxRate: 8,
  defaultPrepMinutes: 15,
  kioskViewId: "kiosk",
  kioskTipPercents: [10, 15, 20],
  onlineOrderViewId: "kiosk",
  thirdPartyViewId: "kiosk",
  deliveryRestaurantAddress: RESTAURANT.address,
  serviceFees: [
    {
      ...singleFeeFallback(0),
      name: "Online fee",
      enabled: true,
      type: "fixed",
      value: 0.5,
      sourceFront: false,
      sourceOnline: true,
    },
    singleFeeFallback(1),
    {
      ...singleFeeFallback(2),
      name: "Service Fee",
      enabled: true,
      value: CASH_FEE_PERCENT,
      applyCard: false,
      applyCash: true,
    },
  ],
};

/** Sold out: set by the menu editor, until somebody takes it back, and for the next hours. */
export const outOfStock = (now: number) => ({
  itm_half_chicken: { id: "itm_half_chicken", label: "Half Chicken", active: true, source: "menu_editor" },
  opt_smoked_salmon: { id: "opt_smoked_salmon", label: "Smoked salmon", active: true, duration: "lifetime" },
  lunch_corn_on_the_cob: { id: "lunch_corn_on_the_cob", label: "Corn on the cob", active: true },
  "apple pie": { id: "Apple Pie", label: "Apple Pie", active: true, duration: "3h", untilMs: now + 3 * HOUR },
});

/** What the profit of a day is worked out with. */
export const EXPENSES = {
  rentAmount: 1800,
  rentMode: "monthly",
  laborDailyAmount: 190,
  laborWeeklyEnabled: true,
  laborByDayOfWeek: { "0": 160, "1": 160, "2": 160, "3": 160, "4": 190, "5": 260, "6": 260 },
  insuranceUtilitiesAmount: 420,
  billsMode: "monthly",
  foodCleanPackagingRatio: 0.32,
  merchantFeePercent: 2.9,
};
