import { html, render } from 'lit-html';
import { ref } from 'lit-html/directives/ref.js';
import { appVersion } from '../app-version';
import { rereadAgreement } from '../start-screens/agreement';
import { settingRow } from './setting-rows';

type FillRow = (row: HTMLElement) => void;

const rows: FillRow[] = [];

/** Adds a row under the application's name. `fill` gets a new, empty one each time the page is shown. */
export function registerAboutRow(fill: FillRow): void {
  rows.push(fill);
}

/** Fills the settings page that tells what this application is and what has been agreed on. */
export function renderAboutPage(body: HTMLElement): void {
  render(
    html`
      <div class="about-head">
        <span class="mark-tile"><img src="icon-mark.svg" alt="" /></span>
        <div>
          <h2>岚筑 VIRDA Studio</h2>
          <p>Version ${appVersion()} · Beta</p>
        </div>
      </div>
      ${rows.map((fill) => html`<div ${ref((row) => row instanceof HTMLElement && fill(row))}></div>`)}
      ${settingRow('软件许可协议', '首次启动时已签署，可随时重阅', readButton('软件许可协议', '已签署版本 · 可重阅'))}
      ${settingRow(
        '隐私与数据',
        '项目、账号和 API Key 保存在本机；调用第三方模型时，仅向所选服务商发送必要图片与提示词',
        readButton('隐私与数据', '隐私与第三方服务说明见协议第二条和第五条'),
      )}
      <p class="about-note">封闭内测构建 · 本地优先<br />项目数据归用户所有，请定期备份工程文件</p>
    `,
    body,
  );
}

function readButton(what: string, hint: string) {
  return html`<button class="button" type="button" aria-label=${`查看${what}`} @click=${() => rereadAgreement(hint)}>查看</button>`;
}
