import { failureText } from '../../contract/plain';
import settings from '../../contract/service-settings.json';
import type { ServiceRequests } from '../../contract/services';
import { NoAnswer } from '../../shell/main/network/no-answer';
import { exchange } from './exchange';

const LIMIT = 12_000;

/** Whether a service can be reached from here. It is told nothing, and may refuse as it likes. */
export async function probe(engine: 'openai' | 'volc'): Promise<ServiceRequests['service:probe']['answer']> {
  const started = performance.now();
  try {
    const { status } = await exchange({
      url: `${settings.baseURLs[engine]}/models`,
      limit: LIMIT,
      admit: () => undefined,
    });
    return { ok: true, status, milliseconds: Math.round(performance.now() - started) };
  } catch (failure) {
    const isLate = failure instanceof NoAnswer && failure.failure === 'time-out';
    return { ok: false, msg: isLate ? '超时（多半是代理没生效或端口不对）' : failureText(failure, '连接失败') };
  }
}
