/*
 * Shows the dialog in which the user picks range, size, format and watermark, and hands the result
 * to runExport. The open dialog is held in one module variable, which opening, redrawing and
 * closing share. A change in a row makes a new choices object and draws the content again from it;
 * nothing is exported until the main button is pressed.
 */
import './export.css';
import { html } from 'lit-html';
import { requireProject } from '../../canvas/stage/project-scope';
import { type Dialog, openDialog } from '../../shell/dialogs';
import { guarded } from '../../shell/guarded';
import { choiceOf, settingRow } from '../../shell/settings/setting-rows';
import { type ExportChoices, USUAL_EXPORT } from './choices';
import { runExport } from './run-export';

let dialog: Dialog | null = null;

/** Asks what to export, and how; the usual choices are made already. */
export function openExportDialog(): void {
  if (!requireProject()) return;
  // Clears away a dialog that is still open, so that no second one with the same id is added.
  close();
  let choices = USUAL_EXPORT;
  const content = () => html`
    <h2>导出</h2>
    <p>导出画布图片；选择 PDF 时，会把选中的版式输出节点导出为整套方案册</p>
    ${rows(choices, (change) => {
      choices = { ...choices, ...change };
      dialog?.update(content());
    })}
    <footer>
      <button class="button" type="button" @click=${close}>取消</button>
      <button class="button primary" type="button" @click=${run}>导出</button>
    </footer>
  `;
  const run = () => {
    // Goes first, so that this dialog is gone before runExport opens its own for progress;
    // `choices` lives on in the closure.
    close();
    void guarded(() => runExport(choices));
  };
  dialog = openDialog({ width: 480, content: content(), onBackdrop: close, onEscape: close });
  dialog.element.id = 'export-mask';
  dialog.element.querySelector<HTMLElement>('.primary')?.focus();
}

function rows({ range, size, format, watermark }: ExportChoices, change: (choice: Partial<ExportChoices>) => void) {
  return [
    settingRow(
      '范围',
      '',
      choiceOf('范围', { view: '当前视口', sel: '选中图', all: '全部内容' }, range, (range) => change({ range })),
    ),
    settingRow(
      '尺寸',
      '',
      choiceOf('尺寸', { '2x': '×2', '1x': '×1' }, `${size}x`, (size) => change({ size: size === '2x' ? 2 : 1 })),
    ),
    settingRow(
      '格式',
      '',
      choiceOf('格式', { png: 'PNG', jpg: 'JPG', pdf: '方案册 PDF' }, format, (format) => change({ format })),
    ),
    settingRow(
      '品牌水印',
      '叠加“岚筑 · 工作室名”半透明水印',
      choiceOf('品牌水印', { off: '关', on: '开' }, watermark, (watermark) => change({ watermark })),
    ),
  ];
}

function close(): void {
  dialog?.close();
  dialog = null;
}
