/*
 * Shows a modal with four tiles and starts what the tapped one stands for. Each tile's value is
 * also the name of a method in the open object, so the two must be kept in step. Employees and
 * reports close the modal before they go on, while the other two do not close it here.
 */
import { textOf } from "../../../base/text";
import { getDeviceName } from "../../../services/devices/binding";
import { findAccount, getChosenRestaurant, getRestaurantContext } from "../../../services/identity/context";
import { restaurantOf } from "../../../services/identity/rules/restaurant-record";
import { pickCards } from "../../../ui/controls/choices";
import { openModal } from "../../../ui/overlays/modal";
import { openReportsPage } from "./reports";

/** What is set on this device or led to from here. `logOut` asks for a PIN by itself. */
export function openSettings(logOut: () => Promise<void>): void {
  const open = {
    employees() {
      modal.close();
      // which asks for a PIN itself
      window.open("security.html?employees=1", "_blank", "noopener,noreferrer");
    },
    // The page's code is loaded only on this tap, and the modal stays open beneath it.
    async stock() {
      const { openOutOfStock } = await import("../settings/out-of-stock/page");
      await openOutOfStock();
    },
    reports() {
      modal.close();
      openReportsPage();
    },
    logout: logOut,
  };
  const modal = openModal({
    title: "Settings",
    subtitle: placeText(),
    size: "medium",
    // An arrow, because modal has no value until openModal has returned.
    onDismiss: () => modal.close(),
    content: () =>
      pickCards(
        [
          { value: "employees", label: "Employees", hint: "Roles · PINs · Permissions", sign: "person" },
          {
            value: "stock",
            label: "Out of Stock",
            hint: "Dishes · Submenus · Preparations",
            sign: "circleMinus",
          },
          { value: "reports", label: "Reports", hint: "Sales · Payments · Taxes", sign: "receipt" },
          { value: "logout", label: "Logout", hint: "Sign out of this device", sign: "lock" },
        ],
        (tile) => open[tile](),
      ),
  });
}

/** Which restaurant, branch and device this is. */
function placeText(): string {
  // Without an account an empty record is searched instead. Parts that are empty drop out along
  // with their separator, so a missing name leaves just the branch and the device.
  const restaurant = restaurantOf(findAccount()?.record ?? {}, getChosenRestaurant());
  return [textOf(restaurant?.name), getRestaurantContext().branch, getDeviceName()]
    .filter(Boolean)
    .join(" · ");
}
