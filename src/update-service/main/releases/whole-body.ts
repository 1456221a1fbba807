/** What a server sends, up to so many bytes. */
export async function wholeBody(parts: AsyncIterable<Buffer>, most: number): Promise<Buffer> {
  const all: Buffer[] = [];
  let bytes = 0;
  for await (const part of parts) {
    bytes += part.length;
    if (bytes > most) throw new Error('服务器的回答过大，已停止接收');
    all.push(part);
  }
  return Buffer.concat(all);
}
