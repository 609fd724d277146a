import { createHash } from "node:crypto";
import { existsSync, readdirSync } from "node:fs";
import { readFile, realpath } from "node:fs/promises";
import { basename, dirname, extname, join, resolve, sep } from "node:path";
import type { Call, Service } from "../http";

const TYPES: Record<string, string> = {
  ".css": "text/css; charset=utf-8",
  ".html": "text/html; charset=utf-8",
  ".ico": "image/x-icon",
  ".js": "text/javascript; charset=utf-8",
  ".json": "application/json; charset=utf-8",
  ".map": "application/json; charset=utf-8",
  ".mp3": "audio/mpeg",
  ".png": "image/png",
  ".svg": "image/svg+xml",
  ".webmanifest": "application/manifest+json",
  ".woff2": "font/woff2",
};

const SETTINGS = '<script type="application/json" id="settings"></script>';

/** A device that was sent to a screen which is not installed here may have no address bar to leave by. */
const NOT_FOUND = `<!doctype html>
<html lang="en">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>No such page</title>
<body style="font: 21px/1.5 system-ui, sans-serif; margin: 20vh 1rem; text-align: center">
<p>There is no such page.</p>
<p><a href="/" style="display: inline-block; padding: 1rem 2rem; border-radius: 10px; background: #1f5ae0; color: #fff; text-decoration: none">Back to the start</a></p>
</html>`;

/** The names of the screens: "payment", "m2", … */
export function pageNames(folder: string): string[] {
  if (!existsSync(folder)) throw new Error("The pages are not built yet. Run: npx vite build");
  return readdirSync(folder)
    .filter((file) => file.endsWith(".html"))
    .map((file) => file.slice(0, -".html".length));
}

/** Serves the built pages. Each carries the settings, which are read anew for every page, and perhaps more for its head. */
export function pagesService(folder: string, settings: () => object, head: () => string = () => ""): Service {
  const root = resolve(folder);
  const assets = new Map<string, Promise<Buffer>>();

  /** Once for everybody: many who ask at the same time would have as many copies in memory. */
  function readAsset(file: string): Promise<Buffer> {
    const content = assets.get(file) ?? readFile(file);
    assets.set(file, content);
    content.catch(() => assets.delete(file));
    return content;
  }

  async function answer({ request, response, url }: Call): Promise<void> {
    const path = fileOf(root, url.pathname);
    // Windows and macOS find a file by many spellings of its name
    const file = path && (await realpath(path).catch(() => undefined));
    // a built file changes its name with its content; a page keeps its name, so it is asked for each time
    const isAsset = file !== undefined && basename(dirname(file)) === "assets";
    const content = file && (await (isAsset ? readAsset(file) : readFile(file)).catch(() => undefined));
    if (!content) {
      // a screen tells by the end of its address which one it is
      if (path && existsSync(`${path}.html`)) {
        response.writeHead(302, { location: `${url.pathname.split("/").at(-1)}.html${url.search}` }).end();
        return;
      }
      response.writeHead(404, { "content-type": "text/html; charset=utf-8" });
      response.end(NOT_FOUND);
      return;
    }
    const type = extname(file);
    const body = type === ".html" ? withSettings(content.toString("utf8"), settings(), head()) : content;
    const version = isAsset ? basename(file) : createHash("sha1").update(body).digest("base64url");
    const etag = `"${version}"`;
    const caching = isAsset ? "public, max-age=31536000, immutable" : "no-cache";
    const headers = { "cache-control": caching, etag, "x-content-type-options": "nosniff" };
    if (request.headers["if-none-match"] === etag) {
      response.writeHead(304, headers).end();
      return;
    }
    response.writeHead(200, { ...headers, "content-type": TYPES[type] ?? "application/octet-stream" });
    response.end(request.method === "HEAD" ? undefined : body);
  }

  return { name: "pages", takes: ({ request }) => /^(GET|HEAD)$/.test(request.method ?? ""), answer };
}

/** Nothing for an address that leads out of the folder. */
function fileOf(root: string, pathname: string): string | undefined {
  let path: string;
  try {
    path = decodeURIComponent(pathname);
  } catch {
    return undefined;
  }
  const file = join(root, path === "/" ? "index.html" : path);
  return file.startsWith(root + sep) && !file.includes("\0") ? file : undefined;
}

function withSettings(page: string, settings: object, head: string): string {
  const json = JSON.stringify(settings).replaceAll("<", "\\u003c");
  return page.replace(SETTINGS, () => head + SETTINGS.replace("><", () => `>${json}<`));
}
