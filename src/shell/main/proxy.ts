import { session } from 'electron';
import type { Outcome } from '../../contract/outcome';
import { failureText } from '../../contract/plain';

/**
 * What is reached directly even with a proxy of the user's own: local names, and the services in China that the
 * engines call. They are slow or closed when called from abroad.
 */
export const PROXY_BYPASS_RULES = [
  '<local>',
  '*.cn',
  '*.volces.com',
  '*.aliyuncs.com',
  '*.aliyun.com',
  '*.tencentcloudapi.com',
  '*.myqcloud.com',
  '*.hunyuan.cloud.tencent.com',
  '*.baidubce.com',
  '*.bcebos.com',
].join(',');

const SYSTEM = '(系统默认)';

/** One proxy of a rule list: an optional scheme, a host that is not a bare number, an optional port. */
const PROXY = /^(?:(?:https?|socks[45]?):\/\/)?(?!\d+(?::|$))(?:\[[\da-f:.]+\]|[\w.-]+)(?::(\d{1,5}))?$/i;

/**
 * Sends the traffic of the page and of the main process through the user's own proxy, directly, or as the system
 * says, until the application ends. After a failure the former setting stays.
 */
export async function setProxy(mode: string, custom = ''): Promise<Outcome<{ rules: string; bypass: string }>> {
  const bypass = mode === 'custom' ? PROXY_BYPASS_RULES : '';
  try {
    if (mode === 'direct') {
      await session.defaultSession.setProxy({ mode: 'direct' });
      return { ok: true, rules: 'direct://', bypass };
    }
    if (mode !== 'custom' || custom === '') {
      await session.defaultSession.setProxy({ mode: 'system' });
      return { ok: true, rules: SYSTEM, bypass };
    }
    // The platform leaves out what it does not understand, and would then go on without a proxy.
    if (!isProxyList(custom)) {
      const reason = custom.includes('@') ? '不支持用户名和密码' : '格式不对';
      return { ok: false, msg: `代理地址无效（${reason}），请按 http://127.0.0.1:7890 的格式填写` };
    }
    await session.defaultSession.setProxy({ mode: 'fixed_servers', proxyRules: custom, proxyBypassRules: bypass });
    return { ok: true, rules: custom, bypass };
  } catch (failure) {
    return { ok: false, msg: failureText(failure) };
  }
}

/** Whether a text is written as the platform reads it: `http=one:80;https=two:80,direct://`, or just one proxy. */
function isProxyList(text: string): boolean {
  return text
    .split(';')
    .flatMap((list) => list.replace(/^\s*(?:https?|ftp|socks)=/i, '').split(','))
    .map((proxy) => proxy.trim())
    .every(isProxy);
}

function isProxy(text: string): boolean {
  if (text === 'direct://') return true;
  const [whole, port = 80] = PROXY.exec(text) ?? [];
  return whole !== undefined && Number(port) <= 65_535;
}
