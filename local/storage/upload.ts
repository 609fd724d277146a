/** The picture in an upload of the client kit: a multipart body of a JSON record and the file itself. */
export function readUpload(header: string, body: Buffer): { contentType: string; content: Buffer } {
  const boundary = /boundary=([^;]+)/.exec(header)?.[1];
  if (boundary === undefined) throw new Error("The upload has no boundary between its parts.");
  const mark = Buffer.from(`--${boundary}`);
  // first the record, which repeats the content type, then the file
  const file = body.indexOf(mark, mark.length) + mark.length + "\r\n".length;
  const content = body.indexOf("\r\n\r\n", file) + "\r\n\r\n".length;
  const end = body.lastIndexOf(`\r\n--${boundary}--`);
  const contentType = /content-type: *([^\r]+)/i.exec(body.toString("latin1", file, content))?.[1];
  return { contentType: contentType ?? "", content: body.subarray(content, end) };
}
