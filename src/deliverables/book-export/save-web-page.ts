import { request } from '../../desktop/seam';

/** Sends something ahead that is too large for the page's text, such as a picture; answers what stands for it there. */
export type SendAhead = (content: string) => Promise<string>;

/**
 * Saves a page of the web where the user wants it; answers the file's path, or null when the user cancelled. `write` answers
 * its text. What it sends ahead stays in no memory.
 */
export async function saveWebPage(
  title: string,
  write: (sendAhead: SendAhead) => Promise<string>,
): Promise<string | null> {
  const parts = crypto.randomUUID();
  let count = 0;
  const sendAhead = async (content: string) => {
    const place = `${parts}/${count}`;
    count += 1;
    const answer = await fetch(`web-parts/${place}`, { method: 'POST', body: content });
    if (!answer.ok) throw new Error('网页图片写入失败');
    return place;
  };
  let html: string;
  try {
    html = await write(sendAhead);
  } catch (failure) {
    await request('export:dropWebPage');
    throw failure;
  }
  return request('export:webPage', { parts, html, title });
}
