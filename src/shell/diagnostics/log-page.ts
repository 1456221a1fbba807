/*
 * Draws the log page with lit-html from one view object, first with placeholder texts and then
 * again after each read of the diagnostics. The raw report is kept beside the view: the template
 * shows only the view, while the copy button builds its text from the report. A failed read ends
 * up as text in the boot log's box; a failed copy or a folder that does not open ends up as a
 * toast.
 */
import './diagnostics.css';
import { html, render } from 'lit-html';
import type { DiagnosticsReport } from '../../contract/diagnostics';
import { failureText } from '../../contract/plain';
import { request } from '../../desktop/seam';
import { toast } from '../toast';
import { type LogView, logView, reportText } from './report-text';

const READING: LogView = {
  version: '读取中',
  renderer: '读取中',
  runtime: '读取中',
  boot: '正在读取…',
  bootState: '最近记录',
  crash: '正在读取…',
};

/** Fills the settings page that shows, copies and finds the logs. */
export function renderLogPage(body: HTMLElement): void {
  body.classList.add('log-page');
  let report: DiagnosticsReport | null = null;
  let view = READING;

  // The copy handler is wrapped so that it reads the report at the moment of the click, not the
  // null from the first drawing.
  const draw = () => render(template(view, { refresh, copy: () => copy(report) }), body);
  const refresh = async () => {
    try {
      report = await request('diagnostics:read');
      view = logView(report);
    } catch (failure) {
      // Only the boot text gives way to the error. The other fields and the last report stay, so
      // copying still yields what was read before.
      view = { ...view, boot: `读取失败：${failureText(failure)}` };
    }
    draw();
    // The newest lines are the last ones.
    for (const box of body.querySelectorAll('pre')) box.scrollTop = box.scrollHeight;
  };
  draw();
  void refresh();
}

function template(view: LogView, { refresh, copy }: { refresh: () => void; copy: () => void }) {
  return html`
    <h2>日志</h2>
    <div class="actions">
      <button class="button" type="button" @click=${refresh}>刷新日志</button>
      <button class="button" type="button" @click=${copy}>复制诊断信息</button>
      <button class="button" type="button" @click=${openFolder}>打开日志目录</button>
    </div>
    <dl class="summary">
      <div><dt>版本</dt><dd>${view.version}</dd></div>
      <div><dt>渲染状态</dt><dd>${view.renderer}</dd></div>
      <div><dt>运行环境</dt><dd>${view.runtime}</dd></div>
    </dl>
    <section>
      <h3>启动日志 <small>${view.bootState}</small></h3>
      <pre tabindex="0" aria-label="启动日志">${view.boot}</pre>
    </section>
    <section>
      <h3>错误日志 <small>仅保存在本机</small></h3>
      <pre tabindex="0" aria-label="错误日志">${view.crash}</pre>
    </section>
    <p>复制前已自动隐藏 API Key、Authorization 和访问令牌。日志不会自动上传。</p>
  `;
}

async function copy(report: DiagnosticsReport | null): Promise<void> {
  try {
    await navigator.clipboard.writeText(reportText(report));
    toast('诊断信息已复制');
  } catch {
    toast('复制失败，请手动选择日志内容', true);
  }
}

async function openFolder(): Promise<void> {
  // A rejected request is given the shape of a refusal, so the one check below handles both, and
  // an empty message falls back to a fixed text.
  const answer = await request('diagnostics:openFolder').catch((failure) => ({
    ok: false as const,
    msg: failureText(failure),
  }));
  if (!answer.ok) toast(answer.msg || '无法打开日志目录', true);
}
