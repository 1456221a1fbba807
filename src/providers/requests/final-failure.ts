import { advised, EngineError, type EngineFailure, MAY_BE_BILLED, NO_SUCH_WAY, OF_THE_ACCOUNT } from '../engine-error';
import type { PreparedImageRequest } from './prepared-request';

/** They say that there was nothing to ask, and nothing of the service. */
const WEAK: EngineFailure[] = ['settings', 'address'];
/** The address or the model's name can be wrong. */
const ABOUT_THE_ADDRESS: EngineFailure[] = ['unreachable', 'address', 'model'];
/** They come without a word of the service. */
const WITHOUT_ANSWER: EngineFailure[] = ['settings', 'unreachable', 'time-out', 'broken'];

/** Whether any server has answered one of the attempts. */
export function hasAnswered(failures: EngineError[]): boolean {
  return failures.some(({ failure }) => !WITHOUT_ANSWER.includes(failure));
}

interface Ended {
  /** The time that the call had. */
  seconds: number;
  /** There were several ways to ask, and each has led nowhere. */
  hasTriedAll: boolean;
}

/** What a call fails with after all its attempts: the reason, and what the user can do. The reason alone is its cause. */
export function finalFailure(
  failures: EngineError[],
  { imageDataURL, maskDataURL }: PreparedImageRequest,
  ended: Ended,
): EngineError {
  const reason = tellingFailure(failures);
  if (!imageDataURL) return advised(reason, withoutSource(reason, ended.seconds));
  const advice = adviceFor(reason, { ...ended, hasMask: !!maskDataURL, isReached: hasAnswered(failures) });
  const what = maskDataURL ? '局部重绘' : '参考图生成';
  return advised(reason, `${what}失败：${reason.message}${advice && `。${advice}`}`);
}

function tellingFailure(failures: EngineError[]): EngineError {
  const lastBut = (weak: EngineFailure[]) => failures.findLast(({ failure }) => !weak.includes(failure));
  return lastBut([...WEAK, 'unable']) ?? lastBut(WEAK) ?? failures.at(-1) ?? new EngineError('service', '未知错误');
}

function withoutSource({ failure, message, mayBeBilled }: EngineError, seconds: number): string {
  if (mayBeBilled) {
    const reason = failure === 'time-out' ? `生成请求超过 ${seconds} 秒，上游没有返回结果` : message;
    return `${reason}：请求很可能已在服务端执行${MAY_BE_BILLED}`;
  }
  const isSettings = ABOUT_THE_ADDRESS.includes(failure);
  return isSettings ? `连接失败：${message}——检查 Base URL 与模型名` : `生成失败：${message}`;
}

function adviceFor(
  { failure, mayBeBilled }: EngineError,
  { seconds, hasTriedAll, hasMask, isReached }: Ended & { hasMask: boolean; isReached: boolean },
): string {
  if (mayBeBilled) {
    const late = failure === 'time-out' ? `上游没有在 ${seconds} 秒内返回结果——` : '';
    return `${late}请求很可能已送达并在服务端执行${MAY_BE_BILLED}`;
  }
  if (failure === 'busy') return '服务正忙，没有开始生成。请稍后重试，也可以减少并发。';
  if (OF_THE_ACCOUNT.includes(failure)) return '这次请求没有开始生成。';
  if (hasTriedAll && ['unfit', ...NO_SUCH_WAY].includes(failure)) {
    return hasMask
      ? '请确认当前模型支持 images/edits 的 mask 参数（GPT Image 系列通常支持）。'
      : '已尝试 chat 多模态、images/edits 和带图 images 通道；该引擎可能不支持图生图，请换用豆包 Seedream / RunningHub 或支持参考图的模型。';
  }
  if (failure !== 'unreachable' && failure !== 'time-out') return '';
  return isReached
    ? `连接是通的（部分通道收到过响应），但 ${seconds} 秒内上游没完成任务——多半是服务端排队、拥挤或参考图过大。可稍后重试、减少并发，或换更快的模型（如 gemini-3.1-flash-image）。`
    : `所有通道在 ${seconds} 秒内都没有收到任何响应——这通常不是模型问题，而是这台电脑连不上引擎接口（网络、代理或 DNS 被墙）。请到「设置 → 引擎」点「测试连接」验证；海外模型（NanoBanana / GPT）需要配置代理，豆包走火山直连不用代理。`;
}
