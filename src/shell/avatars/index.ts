import './avatars.css';
import { $ } from '../page-elements';
import { followAvatar, startAccountAvatar } from './account-avatar';

export { avatar, followAvatar } from './account-avatar';
export { changeAvatar } from './change-avatar';
export { OFFICIAL_AVATARS } from './official-avatars';
export { officialAvatarStrip } from './strip';

/** The button on the canvas shows the account's picture; whoever else shows it follows with `followAvatar`. */
export function startAvatars(): void {
  followAvatar((address) => {
    const image = $('tb-avatar-img');
    if (image instanceof HTMLImageElement) image.src = address;
  });
  startAccountAvatar();
}
