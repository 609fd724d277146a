import { doc, getDocFromServer } from "firebase/firestore";
import { messageOf } from "../../base/text";
import { awaitAnswer, branchCollection } from "../../services/cloud/branch";
import { approvalOf, verifyEmployeePinCloud } from "../../services/permissions/pin-check";
import { openPermPinModal } from "../../services/permissions/prompts";
import { isOwnerRole, type PermissionKey, roleAllows } from "../../services/permissions/rules/rights";
import { saveEmployeeSession } from "../../services/permissions/session";

/** What the employee whose PIN opened the reports sees of them. */
export interface ReportRights {
  /** Who owns the place also sees its costs. */
  isOwner: boolean;
  edited: boolean;
  deleted: boolean;
  noShow: boolean;
  unsent: boolean;
  timestamps: boolean;
}

const KEYS: Record<keyof Omit<ReportRights, "isOwner">, PermissionKey> = {
  edited: "reportEdited",
  deleted: "reportDeleted",
  noShow: "reportNoShow",
  unsent: "reportUnsent",
  timestamps: "reportTimestamps",
};

/** Asks for a PIN each time. From then on its employee is the one at work. Answers nothing when nobody may. */
export function requestReportAccess(): Promise<ReportRights | undefined> {
  const texts = {
    title: "Reports Access",
    subtitle: "Enter employee PIN",
    message: "Enter PIN to open reports.",
    confirmLabel: "Unlock",
  };
  return openPermPinModal(texts, async (pin) => {
    const request = {
      pin,
      requiredPermissionKey: "viewReport",
      reason: "View Reports",
      action: "reports",
    } as const;
    try {
      const answer = await verifyEmployeePinCloud(request);
      const approval = approvalOf(answer, request);
      if (!approval) return { refused: answer.error || (answer.valid ? "Not allowed." : "Invalid PIN.") };
      const { employee } = approval;
      if (employee.id && employee.roleId) saveEmployeeSession(employee);
      return { result: await rightsOf(employee.roleId) };
    } catch (error) {
      return { refused: messageOf(error) || "PIN verification failed." };
    }
  });
}

/** As the role is now: this screen stays loaded for days. One that cannot be read gives nothing more than the figures. */
async function rightsOf(roleId: string): Promise<ReportRights> {
  const isOwner = isOwnerRole(roleId);
  const role =
    isOwner || roleId === ""
      ? undefined
      : await awaitAnswer(getDocFromServer(doc(branchCollection("roles"), roleId))).catch((error) =>
          console.warn("[REPORTS] The role could not be read:", error),
        );
  const given = Object.entries(KEYS).map(([right, key]) => [
    right,
    isOwner || roleAllows(roleId, role?.data()?.permissions, key),
  ]);
  return { ...(Object.fromEntries(given) as Omit<ReportRights, "isOwner">), isOwner };
}
