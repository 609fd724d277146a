import { generateKeyPairSync, sign } from "node:crypto";
import { once } from "node:events";
import { createServer } from "node:http";
import { type AddressInfo, connect, type Socket } from "node:net";
import { pipeline } from "node:stream";
import { TLSSocket } from "node:tls";
import { onTestFinished } from "vitest";

/**
 * A proxy by which a browser reaches the cloud at this port as `https://` and this name. Nothing else gets through, neither
 * `http://` nor another port.
 */
export async function serveByHttps(name: string, port: number): Promise<{ server: string }> {
  const certificate = makeCertificate();
  const proxy = createServer((request) => request.destroy());
  proxy.on("connect", ({ url }, socket: Socket) => {
    if (url !== `${name}:443`) return socket.destroy();
    socket.write("HTTP/1.1 200 OK\r\n\r\n");
    const line = new TLSSocket(socket, { isServer: true, ...certificate });
    // whichever side hangs up ends the other one
    pipeline(line, connect(port), line, () => {});
  });
  await once(proxy.listen(0, "127.0.0.1"), "listening");
  onTestFinished(() => void proxy.close());
  return { server: `http://127.0.0.1:${(proxy.address() as AddressInfo).port}` };
}

/** Signed by itself, with no more in it than a browser needs that does not check whose it is. */
function makeCertificate(): { key: string; cert: string } {
  const { privateKey, publicKey } = generateKeyPairSync("ec", { namedCurve: "P-256" });
  const part = (type: number, ...content: (Buffer | string)[]): Buffer => {
    const body = Buffer.concat(content.map((each) => Buffer.from(each)));
    const length = body.length < 128 ? [body.length] : [0x81, body.length];
    return Buffer.from([type, ...length, ...body]);
  };
  const list = (...content: Buffer[]) => part(0x30, ...content);
  const ecdsaWithSha256 = list(Buffer.from("06082a8648ce3d040302", "hex"));
  const nobody = list();
  const validity = list(part(0x17, "200101000000Z"), part(0x17, "491231235959Z"));
  const ownKey = publicKey.export({ type: "spki", format: "der" });
  const number = part(0x02, Buffer.of(1));
  const content = list(number, ecdsaWithSha256, nobody, validity, nobody, ownKey);
  const signature = part(0x03, Buffer.of(0), sign("sha256", content, privateKey));
  const whole = list(content, ecdsaWithSha256, signature).toString("base64");
  return {
    key: privateKey.export({ type: "pkcs8", format: "pem" }).toString(),
    cert: `-----BEGIN CERTIFICATE-----\n${whole}\n-----END CERTIFICATE-----\n`,
  };
}
