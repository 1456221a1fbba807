/*
 * Asks for the service and the size of an enlargement, starts the run and shows how it goes. The
 * choices live in variables of one `openHdUpscale` call; handlers change them and then draw the
 * whole content again. A run outlives its dialog, so its closures compare their own dialog with
 * the shared one before they touch the screen.
 */
import './upscale-dialog.css';
import { html, nothing } from 'lit-html';
import { selectedPictures } from '../../canvas/editing/selection/selected-media';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { mediaNodeSizeForOutput } from '../../canvas/stage/media/outputs';
import { say } from '../../canvas/stage/say';
import { asRecord, failureText } from '../../contract/plain';
import type { ErrorNode } from '../../orders/failed/error-node';
import { loadConfigs } from '../../providers/engine-configs';
import { preferredUpscaleEngine } from '../../providers/registry/upscale-engine';
import { type Dialog, openDialog } from '../../shell/dialogs';
import { choiceOf, settingRow } from '../../shell/settings/setting-rows';
import type { UpscaleEngine } from './enlarged';
import { hdEdgePixels, hdScaleLabel, RESOLUTIONS, type Resolution } from './resolutions';
import { runHdUpscale } from './run-upscale';

const NAMES: Record<UpscaleEngine, string> = { topaz302: '302.AI Topaz', runninghub: 'RunningHub' };

const LABELS: Record<UpscaleEngine, string> = {
  topaz302: '302.AI · Topaz 图片增强',
  runninghub: 'RunningHub 高清放大',
};

/**
 * At most one dialog is open; null means none.
 */
let dialog: Dialog | null = null;

/** The pictures that can be enlarged now, in the order of their selection. */
export function hdUpscaleSources(): CanvasNode[] {
  return selectedPictures();
}

/** Asks by which service, and how large. `again` are cards of earlier tries, in whose places these pictures come. */
export function openHdUpscale(
  sources: readonly CanvasNode[] = hdUpscaleSources(),
  again: readonly ErrorNode[] = [],
): void {
  if (!sources.length) {
    say('先选中一张或多张图片再放大', true);
    return;
  }
  dialog?.close();
  let engineId: UpscaleEngine = preferredUpscaleEngine();
  const { enlarges } = asRecord(again[0]?.vdRecipe);
  // One run has one size, so the first card decides: with `4k` on the first and `1k` on the
  // second, the dialog offers `4k`. Without a known size in the recipe it is `2k`.
  let resolution = RESOLUTIONS.find((each) => each === enlarges) ?? '2k';
  let status = '';
  let isRunning = false;
  let hasFailed = false;

  // Looked up at each draw, because the answer changes with the chosen engine. A key of blanks
  // counts as none.
  const hasKey = () => !!loadConfigs()[engineId]?.apiKey?.trim();
  const state = () =>
    hasKey() ? `${NAMES[engineId]} 已配置` : `尚未配置 ${NAMES[engineId]} API Key，请先到“设置 > 引擎”填写`;
  /** Those that the service would only make smaller. */
  const large = () =>
    sources.filter((source) => {
      const { w, h } = mediaNodeSizeForOutput(source);
      // A picture of 3000×1500 counts at `1k`, as 1500 is at least 1024, but not at `2k`, which
      // asks for 2048.
      return Math.min(w, h) >= hdEdgePixels(resolution);
    }).length;
  const choose = (change: () => void) => {
    change();
    // An empty status lets the line show the key's state for the new choice instead of an earlier
    // failure.
    status = '';
    draw();
  };
  const content = () => html`
    <h2>高清放大</h2>
    <p>Topaz / RunningHub 独立放大通道</p>
    <div ?inert=${isRunning}>
      ${settingRow(
        '放大引擎',
        '',
        choiceOf('放大引擎', LABELS, engineId, (id) => choose(() => (engineId = id))),
      )}
      ${settingRow(
        '输出清晰度',
        '',
        choiceOf(
          '输出清晰度',
          Object.fromEntries(RESOLUTIONS.map((each) => [each, hdScaleLabel(each)])) as Record<Resolution, string>,
          resolution,
          (chosen) => choose(() => (resolution = chosen)),
        ),
      )}
    </div>
    <p id="hd-upscale-note">1×=短边1024 · 2×=短边2048 · 4×=短边4096；按原图比例输出，实际倍数随原图短边变化。将处理 ${sources.length} 张。</p>
    ${large() ? html`<p class="warning">其中 ${large()} 张的短边已有 ${hdEdgePixels(resolution)} 或更多，选这一档不会变大。</p>` : nothing}
    <p id="hd-upscale-status" class="status-line" role="status">${status || state()}</p>
    <footer>
      <button
        id="hd-upscale-cancel"
        class="button"
        type="button"
        title=${isRunning ? '放大会继续，结果仍会放到画布上' : ''}
        @click=${close}
      >${isRunning ? '关闭' : '取消'}</button>
      <button
        id="hd-upscale-run"
        class="button primary"
        type="button"
        title=${hasKey() ? '' : `请先在设置页配置 ${NAMES[engineId]} API Key`}
        ?disabled=${isRunning || !hasKey()}
        @click=${run}
      >${isRunning ? '放大中…' : hasFailed ? '重试' : '开始放大'}</button>
    </footer>
  `;
  const opened = openDialog({ width: 480, content: content(), onBackdrop: close, onEscape: close });
  opened.element.id = 'hd-upscale-mask';
  // Enter can then start the run at once. Without a key the button is disabled and takes no focus.
  opened.element.querySelector<HTMLElement>('.primary')?.focus();
  dialog = opened;

  function draw(): void {
    // Status texts still come from a run whose dialog was closed; they must not draw into that one
    // or into its successor.
    if (dialog === opened) opened.update(content());
  }

  async function run({ detail }: MouseEvent): Promise<void> {
    // The rest of a double click on what has opened the dialog.
    if (detail > 1) return;
    const tell = (text: string) => {
      status = text;
      draw();
    };
    // Set and drawn before the wait, so that the button is disabled and the settings are inert
    // while the run lasts.
    isRunning = true;
    draw();
    const fail = (reason: string) => {
      hasFailed = true;
      // Has to be reset before `tell`, which draws: the button then reads 重试 and can be pressed.
      isRunning = false;
      tell(`失败：${reason}`);
    };
    try {
      const { ending, message } = await runHdUpscale(sources, resolution, tell, { engineId, again });
      // A refusal leaves the dialog open with its reason. Any other ending closes it, even when
      // single pictures have failed, but not a dialog opened since.
      if (ending === 'refused') fail(message);
      else if (dialog === opened) close();
    } catch (failure) {
      fail(failureText(failure));
      // The status line is seen only while this dialog is open, so the failure is also said on the
      // canvas.
      say(`高清放大失败：${failureText(failure)}`, true);
    }
  }
}

/** What has begun goes on. */
function close(): void {
  dialog?.close();
  // From here on no run finds its own dialog in this variable, and its later texts are dropped.
  dialog = null;
}
