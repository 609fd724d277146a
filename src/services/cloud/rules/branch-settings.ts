/** What a branch has set for all its devices, in one document. Each field is read by the module that owns it. */
export type BranchSettings = Record<string, unknown>;

export function branchSettingsPath(branch: string): string {
  return `branches/${branch}/settings/config`;
}
