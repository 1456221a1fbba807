/*
 * Draws the proxy settings and runs the two actions on them: applying the choice, and testing it
 * against one service abroad and one at home. State lives in the closure of `renderProxyPage`, and
 * `show` merges changes into the view and redraws the whole page. `change` replaces the choice
 * with a new object, so a task that has been waiting can tell by identity whether its result still
 * fits. A test applies the choice first and probes only if that succeeded.
 */
import './proxy-page.css';
import { html, render, type TemplateResult } from 'lit-html';
import settings from '../../contract/service-settings.json';
import { request } from '../../desktop/seam';
import { choiceOf, settingRow } from '../../shell/settings/setting-rows';
import { applyProxy, PROXY_MODES, type ProxyChoice, storedProxyChoice } from './proxy-choice';

const ABROAD = `国外（${new URL(settings.baseURLs.openai).host}）`;
const AT_HOME = '国内（火山方舟）';

interface View {
  /** How the last application of the choice has ended. */
  applied: string;
  /** What the last test has found. */
  found: TemplateResult | string;
  isTesting: boolean;
}

/** Fills the settings page that chooses how the engines are reached, and tries it out. */
export function renderProxyPage(body: HTMLElement): void {
  // `counts` is split off because it concerns this run and is no part of the choice that gets
  // applied.
  const { counts, ...stored } = storedProxyChoice();
  let choice: ProxyChoice = stored;
  const view: View = {
    applied: counts ? '' : '上次的选择尚未应用，点「应用」后在本次运行中生效',
    found: '',
    isTesting: false,
  };
  // Calls `template`, which is defined further down, so the first call has to wait until the end
  // of the function.
  const show = (changes: Partial<View>) => {
    Object.assign(view, changes);
    render(template(), body);
  };
  const change = (changes: Partial<ProxyChoice>) => {
    // Must make a new object, not alter the old one: `apply` and `test` compare references to
    // notice an edit.
    choice = { ...choice, ...changes };
    show({ applied: '点「应用」后生效', found: '' });
  };
  // How it ends says nothing of what has been chosen in the meantime.
  const apply = async () => {
    const applied = choice;
    const { ok, line } = await applyProxy(applied);
    // If the user edits the address while the request runs, the note that the choice still has to
    // be applied stays. The answer is returned regardless, as `test` needs it.
    if (choice === applied) show({ applied: line });
    return ok;
  };
  const test = async () => {
    const tested = choice;
    show({ isTesting: true, found: '正在按当前模式连接…' });
    // What is reached by another road says nothing about this one.
    const found = (await apply()) ? await probeBoth() : '';
    // The button is freed in either case, but findings are dropped once the choice has changed.
    // After a failed application they are empty, and the reason stands in `applied`.
    show({ isTesting: false, found: choice === tested ? found : '' });
  };

  const template = () => html`
    <div class="proxy-page">
      <h2>代理设置</h2>
      ${settingRow(
        '代理模式',
        '国内访问海外模型需代理；火山官方直连可设“直连”。',
        html`<div id="px-mode">${choiceOf('代理模式', PROXY_MODES, choice.mode, (mode) => change({ mode }))}</div>`,
      )}
      <div id="px-custom-row" class="form-row ${choice.mode === 'custom' ? '' : 'hidden'}">
        <label for="px-custom">自定义代理地址（HTTP/SOCKS5）</label>
        <input
          id="px-custom"
          class="field"
          placeholder="http://127.0.0.1:7890"
          autocomplete="off"
          spellcheck="false"
          .value=${choice.custom}
          @input=${({ target }: Event) => {
            if (target instanceof HTMLInputElement) change({ custom: target.value });
          }}
        />
      </div>
      <footer>
        <span id="px-result" class=${view.applied.startsWith('×') ? 'problem' : ''} role="status">${view.applied}</span>
        <button id="px-test" class="button" type="button" ?disabled=${view.isTesting} @click=${test}>
          ${view.isTesting ? '测试中…' : '测试连通性'}
        </button>
        <button id="px-apply" class="button primary" type="button" @click=${apply}>应用</button>
      </footer>
      <div id="px-test-result" role="status">${view.found}</div>
      <p>
        建议：海外模型（NanoBanana/GPT）走系统或自定义代理；豆包走火山直连不用代理。先用「测试连通性」确认能连上，再到「引擎」页测试连接。
      </p>
    </div>
  `;
  show({});
}

async function probeBoth(): Promise<TemplateResult> {
  // Both probes run at once, yet the line for abroad stays first, whichever answers sooner.
  const lines = await Promise.all([probe('openai', ABROAD), probe('volc', AT_HOME)]);
  return html`
    ${lines}
    <p>国外不通就换代理模式、或把代理端口填对后重测；国内也不通通常是本机网络问题。</p>
  `;
}

/**
 * Any HTTP status counts as reachable, since an answer proves the way is open. A 401 thus gets ✓
 * with a remark that this is normal without a key; × is for when no answer came.
 */
async function probe(engine: 'openai' | 'volc', label: string): Promise<TemplateResult> {
  const answer = await request('service:probe', engine);
  if (!answer.ok) return html`<div class="problem">× ${label} 不可达：${answer.msg}</div>`;
  const { status, milliseconds } = answer;
  const note = status === 401 || status === 403 ? '，未带密钥属正常' : '';
  return html`<div>✓ ${label} 可达（HTTP ${status} · ${milliseconds}ms${note}）</div>`;
}
