/*
 * Asks for the name, category and description of a library entry and settles clashes of names. The
 * dialog is wrapped in a promise, and every way out of it goes through one `settle`. The details
 * then go to `resolveAssetName`, which looks for an entry of the same kind and name and lets the
 * user choose between replacing it, taking a numbered name and giving up. Null means giving up in
 * both, and nothing is stored here.
 */
import './details.css';
import { html, nothing } from 'lit-html';
import type { WorkflowTemplate } from '../../canvas/editing/copies/templates';
import type { AssetKind, ListedAsset } from '../../contract/library';
import { askWhich, closeButton, openDialog } from '../../shell/dialogs';
import { uniqueAssetName } from './names';

/** What the user says of a new entry. */
export interface Details {
  name: string;
  category: string;
  description: string;
}

/**
 * A known category that is not in this list, such as the empty one of a new entry, marks no option
 * as selected. The browser then shows the first, so confirming without a choice answers 全流程.
 */
const CATEGORIES = ['全流程', '空间生图', '改图精修', '高清放大', '方案交付', '软装提取与选品', '其他'];

const WORDS: Record<AssetKind, { title: string; help: string; save: string }> = {
  workflow: { title: '建立工作流', help: '保存选中节点、参数和节点之间的连线。', save: '保存到工作流' },
  images: { title: '保存图片素材', help: '把选中图片保存为可跨项目使用的图片素材。', save: '保存到资产库' },
  asset: { title: '保存通用资产', help: '保存当前风格、模型和参数配方。', save: '保存到资产库' },
};

/** Asks what a new entry is to be called, with what is known of it; null when the user cancels. */
export function askWorkflowDetails(
  known: Details,
  template: WorkflowTemplate | null,
  kind: AssetKind,
): Promise<Details | null> {
  // A template brings the words for workflows whatever the kind is; without one, the kind decides.
  const { title, help, save } = WORDS[template ? 'workflow' : kind];
  return new Promise((answer) => {
    // `dialog` is declared further down. That works because this runs only on the user's action,
    // after `openDialog` has returned.
    const settle = (details: Details | null) => {
      dialog.close();
      answer(details);
    };
    const field = <Field extends HTMLElement>(name: string) => dialog.element.querySelector<Field>(`[name="${name}"]`);
    const confirm = () => {
      const nameField = field<HTMLInputElement>('name');
      const name = nameField?.value.trim() ?? '';
      // A name of spaces alone is trimmed to nothing: the field is marked, gets the focus, and the
      // dialog stays open with the promise pending. The mark goes once there is a name.
      nameField?.classList.toggle('refused', !name);
      if (!name) {
        nameField?.focus();
        return;
      }
      settle({
        name,
        category: field<HTMLSelectElement>('category')?.value ?? '',
        description: field<HTMLTextAreaElement>('description')?.value.trim() ?? '',
      });
    };
    const onKey = (event: KeyboardEvent) => {
      // The Enter that ends the composition of Chinese characters confirms those; one that is held down has opened the dialog.
      if (event.key !== 'Enter' || event.isComposing || event.repeat) return;
      event.preventDefault();
      confirm();
    };
    const dialog = openDialog({
      width: 460,
      onBackdrop: () => settle(null),
      onEscape: () => settle(null),
      content: html`
        ${closeButton(() => settle(null))}
        <h2>${title}</h2>
        <p>${help}</p>
        <label class="form-row">
          <span>名称</span>
          <input class="field" name="name" type="text" autocomplete="off" .value=${known.name} @keydown=${onKey} />
        </label>
        <label class="form-row">
          <span>分类</span>
          <select class="field" name="category">${CATEGORIES.map((each) => html`<option ?selected=${each === known.category}>${each}</option>`)}</select>
        </label>
        <label class="form-row">
          <span>说明（可选）</span>
          <textarea
            class="field"
            name="description"
            rows="3"
            placeholder="例如：客厅四机位一致性出图，包含材质、光影和排版"
            .value=${known.description}
          ></textarea>
        </label>
        ${template ? html`<p>将保存 ${template.nodes.length} 个节点、${template.edges.length} 条内部连线</p>` : nothing}
        <footer>
          <button class="button" type="button" @click=${() => settle(null)}>取消</button>
          <button class="button primary" type="button" @click=${confirm}>${save}</button>
        </footer>
      `,
    });
    dialog.element.classList.add('asset-details');
    // Selects the whole suggestion on the next frame, so that typing replaces it.
    requestAnimationFrame(() => field<HTMLInputElement>('name')?.select());
  });
}

/**
 * Makes sure that no other entry of the kind has this name. The user may replace the one that has it: that is `existing`.
 * Null when the save is given up.
 */
export async function resolveAssetName(
  details: Details,
  kind: AssetKind,
  assets: readonly ListedAsset[],
): Promise<{ details: Details; existing?: ListedAsset } | null> {
  // Names are compared exactly, so a difference in case makes another name. The same name under
  // another kind is no clash.
  const existing = assets.find((asset) => asset.kind === kind && asset.name === details.name);
  if (!existing) return { details };
  const choice = await askAssetConflict(existing);
  if (choice === 'overwrite') return { details, existing };
  // With “Lamp” and “Lamp · v2” stored, saving “Lamp” as a version gives “Lamp · v3”. Saving “Lamp
  // · v2” again gives “Lamp · v2 · v2”, as the old number counts as part of the name. Cancelling
  // and a null answer both end in null.
  return choice === 'version' ? { details: { ...details, name: uniqueAssetName(details.name, assets, kind) } } : null;
}

function askAssetConflict({ name }: ListedAsset): Promise<'cancel' | 'version' | 'overwrite' | null> {
  return askWhich({
    title: '资产名称已存在',
    message: `「${name || '未命名资产'}」已经保存过。覆盖会替换原资产；另存版本会保留原资产。`,
    answers: [
      { answer: 'cancel', label: '取消' },
      { answer: 'version', label: '另存版本' },
      { answer: 'overwrite', label: '覆盖' },
    ],
    otherwise: 'cancel',
  });
}
