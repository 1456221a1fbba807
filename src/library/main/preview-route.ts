import { isAssetId } from '../../contract/library';
import type { PageRoute } from '../../desktop/main/page-protocol';
import { readEntry } from './entries';

/** Serves the previews of entries to the page: `<id>/<when it was saved>`. In the list itself, all of them would hold the page up. */
export const assetPreviewRoute: PageRoute = async ([id = '']) => {
  const preview = isAssetId(id) ? (await readEntry(id))?.preview : '';
  const [, type, digits] = /^data:([^;]+);base64,(.*)$/s.exec(preview ?? '') ?? [];
  if (!type || !digits) return new Response(null, { status: 404 });
  const headers = {
    'cache-control': 'public, max-age=31536000, immutable',
    'content-type': type,
    'x-content-type-options': 'nosniff',
  };
  return new Response(Buffer.from(digits, 'base64'), { headers });
};
