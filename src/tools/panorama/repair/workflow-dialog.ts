/*
 * Asks the user for the workflow that repairs panoramas at RunningHub, and stores it. The form is
 * built from `FIELDS` and writes each keystroke into a working copy of the stored workflow. Saving
 * trims that copy, checks it, stores it and answers with it; cancelling, by button, Escape or a
 * click beside the dialog, answers null and leaves the stored workflow alone.
 */
import { html } from 'lit-html';
import { say } from '../../../canvas/stage/say';
import { RUNNINGHUB_HOSTS } from '../../../providers/settings/runninghub-address';
import { openDialog } from '../../../shell/dialogs';
import {
  type RunningHubPanoramaWorkflow,
  readPanoramaRunningHubConfig,
  storePanoramaRunningHubConfig,
  type WorkflowField,
} from './workflow';

/** `isWide` takes a row of its own. */
const FIELDS: readonly { field: WorkflowField; label: string; placeholder: string; isWide?: true }[] = [
  { field: 'appId', label: 'AI App / 工作流 ID', placeholder: '例如 1900000000000000001', isWide: true },
  { field: 'baseURL', label: 'RunningHub 域名', placeholder: RUNNINGHUB_HOSTS.mainland, isWide: true },
  { field: 'imageNodeId', label: '全景图片节点 ID', placeholder: '例如 15' },
  { field: 'imageFieldName', label: '图片字段名', placeholder: 'image' },
  { field: 'maskNodeId', label: '遮罩节点 ID（可选）', placeholder: '例如 106' },
  { field: 'maskFieldName', label: '遮罩字段名', placeholder: 'image' },
  { field: 'promptNodeId', label: '提示词节点 ID（可选）', placeholder: '例如 20' },
  { field: 'promptFieldName', label: '提示词字段名', placeholder: 'text' },
];

/**
 * What a field name becomes when it is left blank. Node IDs have no such fallback, because an
 * empty one has a meaning: without a mask node, the sheet is sent with marks instead of a mask.
 */
const FIELD_NAMES = { imageFieldName: 'image', maskFieldName: 'image', promptFieldName: 'text' } as const;

/** Asks where the user's workflow takes what; null when that is cancelled. */
export function openPanoramaRunningHubConfig(): Promise<RunningHubPanoramaWorkflow | null> {
  // Each reading makes a new object, so the inputs can change this one without touching what is
  // stored.
  const workflow = readPanoramaRunningHubConfig();
  return new Promise((answer) => {
    // Both ways out pass through here, so the dialog is closed whenever the promise is answered.
    const settle = (saved: RunningHubPanoramaWorkflow | null) => {
      dialog.close();
      answer(saved);
    };
    const save = (event: Event) => {
      // Otherwise the browser would submit the form itself and leave the page.
      event.preventDefault();
      const entered = trimmed(workflow);
      // Checked after trimming, so an ID of nothing but spaces counts as missing. The dialog stays
      // open with what has been typed.
      if (!entered.appId || !entered.imageNodeId) {
        say('工作流 ID 和全景图片节点 ID 必填', true);
        return;
      }
      // Stored before the answer, because the repair that waits for it reads the workflow from the
      // store again.
      storePanoramaRunningHubConfig(entered);
      settle(entered);
    };
    const cancel = () => settle(null);
    const dialog = openDialog({
      level: 'top',
      width: 560,
      onBackdrop: cancel,
      onEscape: cancel,
      content: html`
        <h2>RunningHub 全景修复工作流</h2>
        <p>填写 RunningHub AI App / 工作流里实际使用的输入节点 ID。字段名以工作流 API 设置为准。</p>
        <form class="panorama-workflow" @submit=${save}>
          ${FIELDS.map(
            ({ field, label, placeholder, isWide }) => html`
              <label class=${isWide ? 'form-row wide' : 'form-row'}>
                <span>${label}</span>
                <input
                  class="field"
                  type="text"
                  name=${field}
                  placeholder=${placeholder}
                  .value=${workflow[field]}
                  @input=${({ target }: Event) => {
                    if (target instanceof HTMLInputElement) workflow[field] = target.value;
                  }}
                />
              </label>
            `,
          )}
          <footer>
            <button class="button" type="button" @click=${cancel}>取消</button>
            <button class="button primary" type="submit">保存配置</button>
          </footer>
        </form>
      `,
    });
    dialog.element.querySelector('input')?.focus();
  });
}

function trimmed(workflow: RunningHubPanoramaWorkflow): RunningHubPanoramaWorkflow {
  // A copy, so that a refused save does not alter the values being edited.
  const entered = { ...workflow };
  for (const { field } of FIELDS) entered[field] = entered[field].trim();
  // Has to follow the trimming: a name of two spaces is empty by now and becomes 'image' or
  // 'text'.
  for (const [field, name] of Object.entries(FIELD_NAMES)) entered[field as keyof typeof FIELD_NAMES] ||= name;
  return entered;
}
