import { imageTypeOf } from '../../../contract/image-type';
import type { UpdateManifest } from '../../../contract/updates';
import type { PageRoute } from '../../../desktop/main/page-protocol';
import { askServer } from '../../../shell/main/network/ask-server';
import { wholeBody } from './whole-body';

const LIMIT = 20_000;
const MOST_BYTES = 2 ** 24;

/** Brings a version's pictures to the page, which loads nothing from elsewhere. No other address is asked. */
export function releasePictures(release: () => UpdateManifest | null): PageRoute {
  return async ([address = '']) => {
    const { banner = '', highlights = [] } = release() ?? {};
    if (!address || ![banner, ...highlights.map(({ image }) => image)].includes(address)) return missing();
    // Whoever passes an open answer on can change what is shown.
    const admit = ({ protocol }: URL) => {
      if (protocol !== new URL(address).protocol) throw new Error('图片的地址必须是 https');
      return undefined;
    };
    const picture = await askServer({ url: address, limit: LIMIT, admit }, async ({ status, parts }) =>
      status === 200 ? wholeBody(parts, MOST_BYTES) : null,
    );
    const type = picture && imageTypeOf(picture);
    if (!type) return missing();
    const headers = { 'content-type': type, 'x-content-type-options': 'nosniff' };
    return new Response(new Uint8Array(picture), { headers });
  };
}

function missing(): Response {
  return new Response(null, { status: 404 });
}
