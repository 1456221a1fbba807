import type { ServiceFailure } from '../../../contract/services';

/** Why a request has brought no answer, with a sentence for the user. */
export class NoAnswer extends Error {
  constructor(
    readonly failure: ServiceFailure,
    message: string,
  ) {
    super(message);
  }
}

const NO_WAY = '连不上服务器，请检查接口地址、网络和代理';

/** The network's failures that only come before anything of a request has left, with what they mean. */
const NEVER_SENT: Array<[RegExp, string]> = [
  [/ERR_(NAME_(NOT_RESOLVED|RESOLUTION_FAILED)|DNS_)/, '找不到服务器，请检查接口地址和网络'],
  [/ERR_(MANDATORY_)?PROXY_|ERR_TUNNEL_|ERR_SOCKS_/, '代理不可用，请检查代理设置'],
  [/ERR_CERT_DATE/, '服务器的证书过期，或这台电脑的日期不对，请检查系统时间'],
  [/ERR_CERT_|ERR_SSL_VERSION_OR_CIPHER/, '服务器的证书无效，请检查接口地址和网络'],
  [/ERR_CONNECTION_(REFUSED|FAILED|TIMED_OUT)/, NO_WAY],
];

/** Those that mean the same as long as nothing has left. They also come when the server has long been at work. */
const NOT_YET_SENT: Array<[RegExp, string]> = [
  [/ERR_INTERNET_DISCONNECTED|ERR_NETWORK_ACCESS_DENIED/, '这台电脑没有联网'],
  [/^/, NO_WAY],
];

/** The failure of a request that had no answer yet, told by the name that the network has for it. */
export function networkFailure(failure: Error, hasLeft: boolean): NoAnswer {
  const known = hasLeft ? NEVER_SENT : [...NEVER_SENT, ...NOT_YET_SENT];
  const [, reason] = known.find(([names]) => names.test(failure.message)) ?? [];
  return reason ? new NoAnswer('unreachable', `网络连接失败：${reason}`) : connectionBroke(failure);
}

/** The failure of a request that has gone out. */
export function connectionBroke(failure: Error): NoAnswer {
  return new NoAnswer('broken', `连接中断，没有收到完整的回答（${failure.message.replace(/^net::/, '')}）`);
}
