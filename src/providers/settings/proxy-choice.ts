import { asRecord, parseJSON } from '../../contract/plain';
import { request } from '../../desktop/seam';
import { remember, remembered } from '../../shell/remember';
import { typedAddress } from './typed-address';

const PROXY = 'vd_proxy';
const USUAL_ADDRESS = 'http://127.0.0.1:7890';

export const PROXY_MODES = { system: '系统代理', custom: '自定义', direct: '直连' };

export interface ProxyChoice {
  mode: keyof typeof PROXY_MODES;
  /** The user's own proxy, kept whatever the mode. */
  custom: string;
}

/** Each run begins with the system's proxy. The user's choice counts from when it is applied. */
let isApplied = false;

/** The stored choice, and whether it counts in this run. */
export function storedProxyChoice(): ProxyChoice & { counts: boolean } {
  const stored = parseJSON(remembered(PROXY));
  const { mode, custom } = asRecord(stored);
  const chosen = mode === 'custom' || mode === 'direct' ? mode : 'system';
  return {
    mode: chosen,
    custom: typeof custom === 'string' && custom ? custom : USUAL_ADDRESS,
    counts: isApplied || chosen === 'system',
  };
}

/** Stores a choice and sends all traffic its way; answers in a line for the user how that ended. */
export async function applyProxy({ mode, custom }: ProxyChoice): Promise<{ ok: boolean; line: string }> {
  // Whoever copies a proxy's address like that of a page has a slash behind it.
  const choice = { mode, custom: typedAddress(custom).replace(/(?<=[\w\]])\/+$/, '') };
  // Without one, the system's proxy would be taken in its place.
  if (mode === 'custom' && !choice.custom) return { ok: false, line: `× 请填写代理地址，例如 ${USUAL_ADDRESS}` };
  // An address with a password in it is refused, and the password is not to lie on the disk.
  remember(PROXY, JSON.stringify({ ...choice, custom: choice.custom.replace(/[^/]*@/g, '') }));
  const answer = await request('proxy:set', choice);
  isApplied = answer.ok;
  if (!answer.ok) return { ok: false, line: `× ${answer.msg}` };
  return { ok: true, line: `✓ 已应用 ${answer.rules}${answer.bypass ? '（国内域名自动直连）' : ''}` };
}
