import { createHash } from "node:crypto";
import { rm } from "node:fs/promises";
import { connect, createServer, type Server } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";

/**
 * Keeps a data folder for this program: a second one on it would not hear of this one's changes. A socket tells,
 * as it ends with its program, however that ends. Fails when another program has the folder.
 */
export async function claimFolder(folder: string): Promise<Server> {
  const name = `corvanta-${createHash("sha256").update(folder).digest("hex").slice(0, 16)}`;
  const path = process.platform === "win32" ? `\\\\.\\pipe\\${name}` : join(tmpdir(), name);
  let server = await listen(path);
  if (!server && !(await isAnswered(path))) {
    // left by a program that crashed
    await rm(path, { force: true });
    server = await listen(path);
  }
  if (!server) {
    throw new Error(
      `The data folder ${folder} is in use by Corvanta already. End that one first, or choose another folder.`,
    );
  }
  return server.unref();
}

/** Nothing when the path is taken. */
function listen(path: string): Promise<Server | undefined> {
  return new Promise((resolve, reject) => {
    const server = createServer((socket) => socket.destroy());
    server.once("error", (error: NodeJS.ErrnoException) =>
      error.code === "EADDRINUSE" ? resolve(undefined) : reject(error),
    );
    server.listen(path, () => resolve(server));
  });
}

function isAnswered(path: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(path, () => resolve(true));
    socket.once("error", () => resolve(false));
    socket.once("connect", () => socket.destroy());
  });
}
