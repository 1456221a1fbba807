import { html, render } from 'lit-html';
import { avatar, changeAvatar, followAvatar, OFFICIAL_AVATARS, officialAvatarStrip } from '../avatars';
import { guarded } from '../guarded';
import { account } from '../session';
import { switchAccount } from '../start-screens/sign-in';
import { closeSettings } from './pages';
import { settingRow } from './setting-rows';

/** Where the page was shown last. */
let shownIn: HTMLElement | undefined;

/** The page shows the account's picture as soon as it has changed. */
export function startAccountPage(): void {
  followAvatar(() => {
    if (shownIn?.isConnected) render(template(), shownIn);
  });
}

/** Fills the settings page with the account's name and picture, and the ways to change them. */
export function renderAccountPage(body: HTMLElement): void {
  shownIn = body;
  render(template(), body);
  // The strip starts where the account's own portrait can be seen.
  body
    .querySelector('.official-avatar-option.on')
    ?.scrollIntoView({ behavior: 'instant', block: 'nearest', inline: 'center' });
}

function template() {
  const signedIn = account();
  return html`
    <div class="account-head">
      <img id="set-avatar-img" class="avatar" src=${avatar()} alt="" />
      <div>
        <h2>${signedIn?.name}</h2>
        <p>${signedIn?.email}</p>
      </div>
    </div>
    <div class="portraits">
      <h3>官方头像</h3>
      <p>统一黑白风格 · ${OFFICIAL_AVATARS.length} 款人物 · 所有人可用 · 左右滑动选择</p>
      ${officialAvatarStrip()}
    </div>
    ${settingRow(
      '自定义头像',
      '上传自己的图片作为头像',
      html`<button class="button" type="button" title="上传自定义头像" @click=${() => leaveFor(changeAvatar)}>上传自定义</button>`,
    )}
    ${settingRow(
      '切换账号',
      '退出当前账号，回到登录页',
      html`<button class="button" type="button" @click=${() => leaveFor(switchAccount)}>切换账号</button>`,
    )}
  `;
}

function leaveFor(run: () => Promise<void>): void {
  closeSettings();
  void guarded(run);
}
