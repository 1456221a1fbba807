import type { ServiceFailure } from '../../contract/services';

/** Why a request has brought no answer, with a sentence for the user. */
export class NoAnswer extends Error {
  constructor(
    readonly failure: ServiceFailure,
    message: string,
  ) {
    super(message);
  }
}

/**
 * The network's failures that come before anything of a request has left, with what they mean. Any other can also come
 * when the server has long been at work: a connection that was reset may have been one that stood.
 */
const NEVER_SENT: Array<[RegExp, string]> = [
  [/ERR_(NAME_(NOT_RESOLVED|RESOLUTION_FAILED)|DNS_)/, '找不到服务器，请检查接口地址和网络'],
  [/ERR_(MANDATORY_)?PROXY_|ERR_TUNNEL_|ERR_SOCKS_/, '代理不可用，请检查代理设置'],
  [/ERR_CERT_|ERR_SSL_VERSION_OR_CIPHER/, '服务器的证书无效，请检查接口地址和网络'],
  [/ERR_INTERNET_DISCONNECTED|ERR_NETWORK_ACCESS_DENIED/, '这台电脑没有联网'],
  [/ERR_CONNECTION_(REFUSED|FAILED|TIMED_OUT)|ERR_ADDRESS_/, '连不上服务器，请检查接口地址、网络和代理'],
];

/** The failure of a request that had no answer yet, told by the name that the network has for it. */
export function networkFailure(failure: Error): NoAnswer {
  const [, reason] = NEVER_SENT.find(([names]) => names.test(failure.message)) ?? [];
  return reason ? new NoAnswer('unreachable', `网络连接失败：${reason}`) : connectionBroke(failure);
}

/** The failure of a request that has gone out. */
export function connectionBroke(failure: Error): NoAnswer {
  return new NoAnswer('broken', `连接中断，没有收到完整的回答（${failure.message.replace(/^net::/, '')}）`);
}
