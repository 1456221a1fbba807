/*
 * Turns a failure card into the short, full and status texts that describe it. The short text is
 * built first and then used whole within the full one, which adds the source and what the recipe
 * tells of engine and model.
 */
import { pictureName } from '../../canvas/kinds/image/image-node';
import { nodeById } from '../../canvas/stage/node-list';
import type { NodeDescription } from '../../canvas/stage/node-looks';
import { asRecord } from '../../contract/plain';
import { engineOf } from '../../providers/registry/engines';
import { aliasOf } from '../../providers/registry/model-names';
import type { ErrorNode } from './error-node';

export function describeFailure(card: ErrorNode): NodeDescription {
  const { vdBatchIndex: index, vdBatchTotal: total, vdError, vdRecipe, vdSourceId } = card;
  const place = total > 1 ? `第 ${index + 1}/${total} 张 · ` : '';
  // The reason and the advice are parted by a line break, which becomes a space here.
  const message = vdError.replace(/\s+/g, ' ').trim();
  const size = `${Math.round(card.width())}×${Math.round(card.height())}`;
  // Cut by code points, so that no surrogate pair is split.
  const short = `${place}生成失败 · ${size}${message && ` · ${[...message].slice(0, 48).join('')}`}`;
  const { engineId, model } = asRecord(vdRecipe);
  // An engine that the registry doesn't know is named by its id.
  const engine = engineId ? ` · ${engineOf(String(engineId))?.label ?? engineId}` : '';
  const source = pictureName(nodeById(vdSourceId) ?? {}) || '原图';
  return {
    short,
    full: `失败卡：${short} · 来源：${source}${engine}${model ? ` / ${aliasOf(String(model))}` : ''}`,
    status: '生成失败 · 右键可重试',
  };
}
