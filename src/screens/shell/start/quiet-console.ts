import { isHostedDashboard } from "../../../services/platform/place";

/**
 * At the counter nobody reads the console, and what is written there is kept in memory for as long as the shell
 * runs. Errors stay. Opened without `shell=v2`, the shell writes everything.
 */
export function quietConsole(): void {
  const variant = new URLSearchParams(location.search).get("shell")?.trim().toLowerCase();
  if (!import.meta.env.PROD || (variant !== "v2" && !isHostedDashboard())) return;
  for (const writer of ["log", "info", "warn", "debug"] as const) console[writer] = () => undefined;
}
