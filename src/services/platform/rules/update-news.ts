/** What the desktop host says of its own update. Any field may be missing. */
export interface UpdateStatus {
  /** "idle", "checking", "available", "downloading", "downloaded", "up-to-date", "disabled" or "error". */
  state?: string;
  /** Of the new program, and of the one that runs. */
  version?: string;
  currentVersion?: string;
  /**
   * `percent` runs to 100 and is shown unrounded, 45.5 as "45.5%". The sizes are in bytes.
   */
  progress?: { percent?: number; transferred?: number; total?: number; bytesPerSecond?: number };
  fileName?: string;
  /** Milliseconds since 1970, as is the time at which the host will install by itself. */
  downloadStartedAt?: number;
  autoInstallScheduledFor?: number;
  /** Nothing has arrived for a while. */
  stalled?: boolean;
  /**
   * Raw text, which `updateFailure` turns into something to show.
   */
  error?: string;
}

/** On the tile of Settings: its line, and the mark in its corner. Nothing where there is no news. */
export function updateTile({ state, version, progress }: UpdateStatus): { hint?: string; mark?: string } {
  const percent = progress?.percent ?? 0;
  if (state === "downloaded") {
    return { hint: `${version ? `v${version}` : "Update"} ready · Tap to Restart & Install`, mark: "READY" };
  }
  if (state === "downloading") {
    // Without a percentage above 0 the line leaves the number out, so a download that has just
    // begun does not read "0%".
    return { hint: percent > 0 ? `Downloading update · ${percent}%` : "Downloading update…", mark: "NEW" };
  }
  if (state === "available") {
    return { hint: `New ${version ? `v${version}` : "update"} available · downloading…`, mark: "NEW" };
  }
  if (state === "checking") return { hint: "Checking for updates…" };
  // An error, a disabled updater and any unknown state leave the tile empty. The page behind it
  // tells of them.
  return state === "up-to-date" ? { hint: "Up to date" } : {};
}

interface UpdateNews {
  label: string;
  look: "action" | "busy" | "downloading" | "ready";
  /** The button has nothing to do now. */
  isIdle?: boolean;
  hint?: string;
  tone?: "error" | "warning";
  /**
   * Whether a reset is offered: in a running download, after an error, and in "available" once a
   * start is known or the download has stalled.
   */
  mayReset?: boolean;
}

/** On the page behind the tile: what its button says and does. */
export function updateNews(status: UpdateStatus, now: number): UpdateNews {
  // `now` has to be in milliseconds since 1970, like `downloadStartedAt`. As it is passed in, the
  // result depends on the arguments alone.
  const { state, version, currentVersion, progress = {}, fileName, stalled } = status;
  switch (state) {
    case "checking":
      return { label: "Checking…", look: "busy", isIdle: true, hint: "Contacting update server…" };
    case "available": {
      const began = status.downloadStartedAt;
      // A start that lies in the future, as after a change of the clock, gives an empty text, and
      // the hint falls back to "Starting download…".
      const elapsed = began === undefined ? "" : durationText(now - began);
      const start = elapsed ? `Started ${elapsed} ago, no progress yet…` : "Starting download…";
      const stall =
        'Stalled — no data received in 90s. Check your internet, then click "Reset Update" and try again.';
      return {
        label: "Downloading…",
        look: "downloading",
        isIdle: true,
        hint: [fileName && `File: ${fileName}`, stalled ? stall : start].filter(Boolean).join(" • "),
        mayReset: stalled || began !== undefined,
        ...(stalled && { tone: "warning" }),
      };
    }
    case "downloading": {
      // Empty while no numbers and no file name have come. The filter below then drops it, so that
      // a stalled hint does not begin with a dash.
      const parts = progressParts(progress, fileName).join(" • ");
      const stall = 'Stalled — no data received in 90s. Click "Reset Update" to clear and retry.';
      return {
        label: `Downloading ${progress.percent ?? 0}%`,
        look: "downloading",
        isIdle: true,
        mayReset: true,
        hint: stalled ? [parts, stall].filter(Boolean).join(" — ") : parts,
        ...(stalled && { tone: "warning" }),
      };
    }
    case "downloaded": {
      const name = fileName ? ` (${fileName})` : "";
      const what = version ? `v${version}` : "The update";
      // `installText` brings its own leading space, or is empty, so none is written before it.
      const hint = `${what} ready${name}. Click to restart and install now.${installText(status)}`;
      return { label: "Restart & Install Now", look: "ready", hint };
    }
    case "up-to-date":
      return { label: currentVersion ? `Up to date (v${currentVersion})` : "Up to date", look: "ready" };
    case "disabled":
      return {
        label: "Updates disabled",
        look: "busy",
        isIdle: true,
        hint: "Auto-update is disabled for this build.",
      };
    case "error":
      return {
        label: "Update Now",
        look: "action",
        tone: "error",
        mayReset: true,
        hint: `Update failed: ${updateFailure(status.error)}`,
      };
    // "idle", a missing state and states this code does not know all leave a button that can be
    // pressed.
    default:
      return { label: "Update Now", look: "action" };
  }
}

/**
 * Leaves out each part whose numbers are missing. 5,242,880 of 10,485,760 bytes at 1,048,576 a
 * second give "5.0 MB / 10.0 MB", "1.0 MB/s" and "ETA 5s".
 */
function progressParts(progress: NonNullable<UpdateStatus["progress"]>, fileName = ""): string[] {
  const { transferred = 0, total = 0, bytesPerSecond = 0 } = progress;
  // Guards the division for the remaining time as well: without a speed there is no ETA.
  const hasSpeed = bytesPerSecond > 0;
  return [
    byteText(transferred) && byteText(total) ? `${byteText(transferred)} / ${byteText(total)}` : "",
    hasSpeed ? `${byteText(bytesPerSecond)}/s` : "",
    hasSpeed && total > 0 ? `ETA ${durationText(((total - transferred) / bytesPerSecond) * 1_000)}` : "",
    fileName,
  ].filter((part) => part !== "");
}

function installText({ autoInstallScheduledFor: at }: UpdateStatus): string {
  if (at === undefined) return "";
  // The empty list takes the browser's own language, and the time is in its time zone.
  const time = new Date(at).toLocaleString([], { weekday: "short", hour: "numeric", minute: "2-digit" });
  return ` Will auto-install at ${time} if not started manually.`;
}

export function byteText(bytes: number): string {
  // Written as a negation so that NaN ends here too. `progressParts` relies on the empty text to
  // leave a size out.
  if (!(bytes > 0)) return "";
  const units = ["B", "KB", "MB", "GB"];
  // Ten powers of two make one unit: 1,536 has a logarithm of about 10.6, so power 1 and "1.5 KB".
  // Beyond the last unit the number just grows, as in "4096 GB".
  const power = Math.min(units.length - 1, Math.floor(Math.log2(bytes) / 10));
  // Less than one byte, as a very slow speed may be, has a negative power and is counted in bytes.
  const value = bytes / 1_024 ** Math.max(0, power);
  return `${value.toFixed(value >= 100 || power <= 0 ? 0 : 1)} ${units[Math.max(0, power)]}`;
}

export function durationText(duration: number): string {
  if (!(duration >= 0)) return "";
  // Rounding comes before the split into minutes, or 59,600 ms would read "60s". There are no
  // hours: one hour is "60m".
  const seconds = Math.round(duration / 1_000);
  if (seconds < 60) return `${seconds}s`;
  return `${Math.floor(seconds / 60)}m${seconds % 60 ? ` ${seconds % 60}s` : ""}`;
}

/** The host's own words are for its makers. */
export function updateFailure(error = ""): string {
  const text = error.trim();
  if (text === "") return "Update failed. Please try again.";
  const isMissing = /404|not found/i.test(text);
  // Has to come before the general case, which "404 for latest.yml" fits as well.
  if (isMissing && /latest\.yml/i.test(text)) return "No desktop update is available right now.";
  if (isMissing) {
    return "The update file was not found on the server. Publish the desktop update files, then try again.";
  }
  if (/enotfound|getaddrinfo|econnrefused|timed out|timeout/i.test(text)) {
    return "Cannot reach the update server. Check the internet connection and try again.";
  }
  if (/sha512|checksum|signature/i.test(text)) {
    return "The update file failed verification. Re-publish the desktop update files.";
  }
  const [line = ""] = text.split("\n");
  // The length is that of the first line, but the marks are sought in the whole text: a short
  // message followed by a stack trace, with its " at ", is replaced too.
  const isForMakers = line.trim().length > 180 || /httperror|headers:| at /i.test(text);
  return isForMakers
    ? "Update check failed. Please try again after the desktop update files are published."
    : line.trim();
}
