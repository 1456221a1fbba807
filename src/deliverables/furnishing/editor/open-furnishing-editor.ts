/*
 * Opens the furnishing editor on a draft of the node's list and connects the editing state with
 * shell, body and renderings. Each change marks the draft and draws everything again. Thumbnails
 * stay out of the draft: they are filled in from the lists at hand when a stored list is taken,
 * and crops still lacking are then cut from the renderings in the background.
 */
import './soft-editor.css';
import { render } from 'lit-html';
import { keepDraft } from '../../../canvas/editing/writing/drafts';
import { requireProject } from '../../../canvas/stage/project-scope';
import { makeEditor } from '../../../tools/workbench/editor-shell';
import { CROP_THUMB_EDGE, softItemCropDataURL } from '../crops';
import { SOFT_TITLE, type SoftConfig, type SoftItem, storedSoftConfig } from '../items';
import { openList } from '../lists';
import { mergedList } from '../merged-list';
import type { SoftNode } from '../soft-node';
import { editingOf } from './furnishing-editing';
import { editorBody, editorFooter, editorTools } from './furnishing-view';
import { openRenderings } from './renderings';

const ABOUT =
  '多机位识图、画面编号定位、同款匹配与客户选品板共用一份数据；清单只显示单价、不计算合计，品牌与价格请复核后保存';

/** Lets the user go through the furnishing of a room, find products for it, and take it along as a list. */
export function openSoftEditor(node: SoftNode): void {
  const scope = requireProject();
  if (!scope) return;
  keepDraft(node, ({ changed, save, leave }) => {
    // Must not be called before `shell` and `renderings` are set, as `draw` uses both.
    const editing = editingOf(node, scope, () => {
      changed();
      draw();
    });
    const shell = makeEditor({
      title: SOFT_TITLE,
      source: ABOUT,
      tools: () => editorTools(editing),
      footer: () => editorFooter(editing, save),
      leave,
      closed: editing.end,
      commands: [
        {
          id: 'put-back',
          label: '撤销删除',
          keys: ['Ctrl+Z'],
          reach: 'fields',
          // Once the user has typed in a field again, Ctrl+Z is left to the browser, which takes
          // back the typing.
          when: () => editing.isDeletionLast,
          run: editing.putBack,
        },
      ],
    });
    shell.mask.classList.add('soft-editor');
    const renderings = openRenderings(shell.stage, () => editing.sources, draw);
    draw();
    // Not awaited: the editor can be used at once, and crops appear as they are ready.
    void cutOutMissing();

    function draw(): void {
      shell.update();
      render(editorBody(editing, renderings), shell.stage);
    }

    /** One by one: each takes a rendering to be decoded. */
    async function cutOutMissing(): Promise<void> {
      // Runs over the items as they were at the start, since changes replace the array. Results
      // are therefore written by id.
      for (const item of editing.list.items) {
        const cropThumb = item.cropThumb ? '' : await softItemCropDataURL(item, CROP_THUMB_EDGE);
        // The editor may have been closed during the wait.
        if (!shell.mask.isConnected) return;
        // Does not go through `editing.change`, which would treat the crop as an edit by the user
        // and could clear a failure message.
        if (cropThumb) openList(node.vdId)?.change(item.id, { cropThumb });
      }
    }

    return {
      content: () => withoutThumbs(editing.list),
      held: () => withoutThumbs(editing.held()),
      read: (stored) => storedSoftConfig(stored),
      take(list) {
        // The edited list comes first, so its thumbnails win over the node's.
        editing.take(withThumbs(list, [...editing.list.items, ...editing.held().items]));
        void cutOutMissing();
      },
      merge: mergedList,
      save: editing.write,
      close: shell.close,
    };
  });
}

/** What lies on the disk while a list is edited. How its pieces look is known without that. */
function withoutThumbs(list: SoftConfig): SoftConfig {
  return { ...list, items: list.items.map((item) => ({ ...item, cropThumb: '', productThumb: '' })) };
}

function withThumbs(list: SoftConfig, known: readonly SoftItem[]): SoftConfig {
  const items = list.items.map((item) => {
    const same = known.filter(({ id }) => id === item.id);
    const { cropThumb = '' } = same.find((each) => each.cropThumb) ?? {};
    // If the edited piece has picture A and the node's has B, a stored piece with B gets the
    // node's thumbnail. With neither matching it stays empty.
    const { productThumb = '' } = same.find(({ productImage }) => productImage === item.productImage) ?? {};
    return { ...item, cropThumb, productThumb };
  });
  return { ...list, items };
}
