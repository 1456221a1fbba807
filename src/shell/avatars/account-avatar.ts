import { followersOf } from '../../contract/followers';
import { failureText } from '../../contract/plain';
import { request } from '../../desktop/seam';
import { logBoot } from '../boot-log';
import { onEnter } from '../entering';
import { account } from '../session';

/** What an account without a picture of its own shows. */
const DEFAULT_AVATAR = 'avatar-default.png';

const followers = followersOf<[address: string]>('the avatar');
let shown = DEFAULT_AVATAR;

/** The address of the signed-in account's picture, as an image shows it. */
export function avatar(): string {
  return shown;
}

/** `run` is called after every change of the picture; signing in as somebody else is one. */
export const followAvatar = followers.follow;

/** Makes a picture the signed-in account's own; false when it could not be stored, and nothing has changed. */
export async function storeAvatar(dataURL: string, official?: true): Promise<boolean> {
  const owner = account();
  if (!owner) return false;
  try {
    if (!(await request('account:saveAvatar', { accountId: owner.id, dataURL, official }))) return false;
  } catch (failure) {
    logBoot(`ERROR: 头像保存失败：${failureText(failure)}`);
    return false;
  }
  if (account() === owner) showAvatar(dataURL);
  return true;
}

/** Shows each account its own picture from the moment it enters. */
export function startAccountAvatar(): void {
  onEnter(({ id }) => void refreshAvatar(id));
}

async function refreshAvatar(accountId: string): Promise<void> {
  const profile = await request('account:profile', accountId).catch((failure: unknown) => {
    logBoot(`ERROR: 头像读取失败：${failureText(failure)}`);
    return null;
  });
  if (account()?.id === accountId) showAvatar(profile?.avatar || DEFAULT_AVATAR);
}

function showAvatar(address: string): void {
  shown = address;
  followers.tell(address);
}
