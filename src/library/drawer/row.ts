/*
 * Makes the row of one library entry and carries out what its buttons ask for. The preview and the
 * descriptive words are worked out once per row and go to the thumbnail, the drag and the large
 * view alike. Whether a row is open is decided by the caller, which passes the state in and a
 * function to change it. Using and removing an entry run on their own and report to the user by a
 * message.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { requireProject } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { ASSET_PICTURES, type ListedAsset } from '../../contract/library';
import { asText, failureText } from '../../contract/plain';
import { aliasOf } from '../../providers/registry/model-names';
import { closeCanvasDrawers } from '../../shell/chrome/drawers';
import { askAppConfirm } from '../../shell/dialogs';
import { joined } from '../../shell/texts';
import { whileBusy } from '../../shell/user-action';
import { applyAsset } from '../placing/use-asset';
import { assetPreviewPlaceholder } from '../previews/drawn-preview';
import { removeAsset } from '../store/assets';
import { beginAssetDrag, hasJustDragged } from './dragging';

/** Drawn once for each entry that has no preview. */
const drawnPreviews = new WeakMap<ListedAsset, string>();

/** One entry. `toggle` shows its preview large, or no longer. */
export function assetRow(asset: ListedAsset, isOpen: boolean, toggle: () => void): TemplateResult {
  const { name, images, isIncomplete } = asset;
  const [preview, words] = [previewOf(asset), assetWords(asset)];
  // Pressing anywhere on the row may begin a drag. The click that the browser sends after one must
  // not open the preview, hence the question before the toggle. The pictures are not draggable
  // themselves, or the browser's own dragging would get in the way.
  return html`
    <li class=${isOpen ? 'open' : ''} @pointerdown=${(event: PointerEvent) => beginAssetDrag(event, asset, preview)}>
      <button
        class="asset-thumb"
        type="button"
        title="单击展开预览；拖到画布直接使用"
        aria-label=${name}
        aria-expanded=${isOpen}
        @click=${() => hasJustDragged() || toggle()}
      >
        <img src=${preview} alt="" draggable="false" decoding="async" />
        ${images > 1 ? html`<span class="asset-count">${images}</span>` : nothing}
      </button>
      <div class="asset-words">
        <b title=${name}>${name}</b>
        ${isIncomplete ? html`<em>旧素材缺少原图，请重新保存</em>` : html`<small>${words}</small>`}
      </div>
      <div class="asset-acts">
        <button class="button quiet" type="button" @click=${whileBusy(() => use(asset))}>调用</button>
        <button class="button quiet" type="button" aria-label=${`删除 ${name}`} @click=${whileBusy(() => remove(asset))}>
          删
        </button>
      </div>
      ${isOpen ? largePreview(asset, preview, words) : nothing}
    </li>
  `;
}

/** What a list says of an entry beside its name. */
function assetWords({ kind, category, description, nodes, edges, images, recipe = {} }: ListedAsset): string {
  // An empty category stays an empty text instead of becoming a pair of brackets.
  const tag = category && `[${category}]`;
  if (kind === 'workflow') {
    return joined('工作流', tag, `节点组 · ${nodes} 节点 · ${edges} 连线 · 可拖到画布`, description);
  }
  if (kind === 'images') return joined('图片素材', tag, `${images} 张 · 可拖到画布`, description);
  // Only recipes come this far. Their fields may hold anything, so each is turned into text before
  // it is used.
  const [styleName, model, size, aspect] = ['styleName', 'model', 'size', 'aspect'].map((field) =>
    asText(recipe[field]),
  );
  const engine = model ? aliasOf(model) : '未指定模型';
  // A recipe with the style '侘寂' and no size or aspect ends in 'auto / auto'; one without a style
  // or model says so in words.
  const words = `${styleName || '未命名风格'} · ${engine} · ${size || 'auto'} / ${aspect || 'auto'}`;
  return joined('参数配方', tag, words, description);
}

function previewOf(asset: ListedAsset): string {
  if (asset.preview) return asset.preview;
  // Found by the object and not by its id: an entry that arrives as a new object is drawn anew,
  // and the old picture can go with the old object. Rows are rendered often, so drawing each time
  // would be costly.
  const known = drawnPreviews.get(asset);
  const { name, kind, nodes, edges } = asset;
  const isWorkflow = kind === 'workflow';
  const drawn =
    known ??
    assetPreviewPlaceholder(name, isWorkflow ? `${nodes} 个节点 · ${edges} 条连线` : '', isWorkflow ? kind : 'asset');
  drawnPreviews.set(asset, drawn);
  return drawn;
}

/** The original comes over the preview as soon as it is there. */
function largePreview({ cover }: ListedAsset, preview: string, words: string): TemplateResult {
  // Without a cover the preview stands alone. With one, the preview fills the time until the
  // larger picture has loaded.
  return html`
    <figure>
      <img src=${preview} alt="" draggable="false" />
      ${cover ? html`<img src=${`${ASSET_PICTURES}/${cover}`} alt="" draggable="false" decoding="async" />` : nothing}
      <figcaption>${words}</figcaption>
    </figure>
  `;
}

async function use(asset: ListedAsset): Promise<void> {
  // Without an open project nothing is placed, and the drawer stays as it is.
  if (!requireProject()) return;
  try {
    await applyAsset(asset);
    // Closed only after the entry has been applied; when that fails, the drawer stays open and the
    // reason is said.
    closeCanvasDrawers();
  } catch (failure) {
    say(failureText(failure), true);
  }
}

async function remove({ id, name }: ListedAsset): Promise<void> {
  const isMeant = await askAppConfirm({
    title: '删除资产',
    message: `确认删除「${name || '未命名资产'}」？图片素材的原文件也会一起删除。`,
    confirmLabel: '删除',
  });
  // Nothing has been touched up to here, so declining needs no undoing.
  if (!isMeant) return;
  // A failure is not caught here but goes to the caller, so the message below appears only after a
  // removal that worked.
  await removeAsset(id);
  say('已删除工作流资产');
}
