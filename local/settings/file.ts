import { readFileSync } from "node:fs";
import type { Settings } from "../../src/services/platform/rules/settings";
import { LONGEST_SECRET } from "../auth/secrets";
import { LineError, type Located, readLocated } from "./json";

/** What `settings.json` in the project folder may set. Without `firebase` everything runs on this machine. */
export interface SettingsFile extends Partial<Omit<Settings, "localCloud">> {
  /** Opens every gate of a branch without a boss, in the local cloud. Without it one is made up. */
  bootstrapPin?: string;
  /** Of all accounts of the local cloud, in place of the one that everybody can read up. */
  password?: string;
}

/** Everybody can read a page, so it carries none of the secrets. */
export function settingsForPages({
  bootstrapPin: _,
  password: __,
  ...settings
}: SettingsFile): Partial<Settings> {
  return settings;
}

type Kind = "text" | "list of texts" | "record" | "true or false";

const KINDS: Record<keyof SettingsFile, Kind> = {
  firebase: "record",
  attestationSiteKey: "text",
  hostedHosts: "list of texts",
  cardFunctions: "text",
  employeeLogin: "true or false",
  menuBackupCode: "text",
  bootstrapPin: "text",
  password: "text",
};

const PROJECT_FIELDS = ["apiKey", "authDomain", "projectId", "storageBucket", "messagingSenderId", "appId"];

/** Nothing when there is no such file. Fails with a sentence that names the line of a mistake. */
export function readSettingsFile(path: string): SettingsFile {
  let text: string;
  try {
    text = readFileSync(path, "utf8");
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return {};
    throw error;
  }
  try {
    const file = readLocated(text);
    check(file);
    return file.value as SettingsFile;
  } catch (error) {
    if (error instanceof LineError) throw new Error(`${path}, line ${error.line}: ${error.message}`);
    throw error;
  }
}

function check(file: Located): void {
  if (kindOf(file.value) !== "record") throw new LineError(file.line, "Settings stand between { and }.");
  for (const [name, field] of file.fields) {
    if (!Object.hasOwn(KINDS, name)) {
      throw new LineError(
        field.line,
        `There is no setting "${name}". Known are ${Object.keys(KINDS).join(", ")}.`,
      );
    }
    const wanted = KINDS[name as keyof SettingsFile];
    if (kindOf(field.value) !== wanted) throw new LineError(field.line, `"${name}" must be: ${wanted}.`);
    const hosts = name === "hostedHosts" ? (field.value as string[]) : [];
    const wrong = hosts.find((host) => !isBareName(host));
    if (wrong !== undefined) {
      throw new LineError(
        field.line,
        `"hostedHosts" takes bare names, like "pos.example.com", and not "${wrong}".`,
      );
    }
    const length = String(field.value).length;
    if (name === "password" && (length < 8 || length > LONGEST_SECRET)) {
      throw new LineError(
        field.line,
        `"password" needs at least 8 characters, and at most ${LONGEST_SECRET}.`,
      );
    }
  }
  const project = file.fields.get("firebase");
  if (!project) return;
  for (const name of PROJECT_FIELDS) {
    const field = project.fields.get(name);
    if (typeof field?.value !== "string" || field.value.trim() === "") {
      throw new LineError(
        field?.line ?? project.line,
        `"firebase" needs the text "${name}" of your cloud project.`,
      );
    }
  }
}

/** As browsers tell it: what also names a port, a page or "https://" would never be found. */
function isBareName(host: string): boolean {
  return URL.canParse(`http://${host}`) && new URL(`http://${host}`).hostname === host;
}

function kindOf(value: unknown): Kind | undefined {
  if (typeof value === "string") return "text";
  if (typeof value === "boolean") return "true or false";
  if (Array.isArray(value))
    return value.every((entry) => typeof entry === "string") ? "list of texts" : undefined;
  return typeof value === "object" && value !== null ? "record" : undefined;
}
