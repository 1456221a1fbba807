import { afterMutation } from '../../canvas/engine/after-mutation';
import { mediaNodeSizeForOutput, mediaOutputDataURL } from '../../canvas/engine/media/outputs';
import type { CanvasNode } from '../../canvas/engine/node-kinds';
import { type ProjectScope, requireProject } from '../../canvas/engine/project-scope';
import { say } from '../../canvas/engine/say';
import { fastVisualNodeRect } from '../../canvas/engine/view/boxes';
import { findFreeNodePlacement } from '../../canvas/engine/view/free-place';
import { addToCapture, beginCreationCapture, commitCreationCapture } from '../../canvas/nodes/history/creation';
import { addImage, type ImageFields, type StoredPicture } from '../../canvas/nodes/image/add-image';
import { isImageNode } from '../../canvas/nodes/image/image-node';
import { select } from '../../canvas/nodes/selection/selection';
import { failureText, isRecord } from '../../contract/plain';
import { upscale } from '../../providers/requests/upscale';
import { lasting } from '../../shell/lasting-work';
import { orderPicture, type Placed } from '../orders/orders';
import { type PendingVisual, startPendingVisual } from '../pending/pending-visuals';
import { hdEdgePixels, hdScaleLabel, type Resolution } from './resolutions';

export type UpscaleEngine = 'topaz302' | 'runninghub';

interface Options {
  engineId: UpscaleEngine;
  /** Asked before each picture. */
  shouldStop?: () => boolean;
}

export interface UpscaleOutcome {
  made: number;
  failed: number;
}

const CHANNELS: Record<UpscaleEngine, string> = { topaz302: 'Topaz via 302.AI', runninghub: 'RunningHub' };

const GAP = 60;
/** Between a picture and its sharpened twin. */
const TWIN = 40;

/** Has pictures enlarged, one after another; each comes beside its source, in the project in which this was begun. */
export async function runHdUpscale(
  sources: readonly CanvasNode[],
  resolution: Resolution,
  status: (text: string) => void,
  { engineId, shouldStop = () => false }: Options,
): Promise<UpscaleOutcome> {
  const scope = requireProject();
  const outcome: UpscaleOutcome = { made: 0, failed: 0 };
  if (!scope) return outcome;
  const work = {
    scope,
    get running() {
      return Math.max(1, sources.length - outcome.made - outcome.failed);
    },
  };
  await lasting(work, carryOut());
  return outcome;

  async function carryOut(): Promise<void> {
    const capture = beginCreationCapture();
    const places = sources.map((source, index) => placeFor(source, index, sources.length));
    let first: Placed | undefined;
    for (const [index, source] of sources.entries()) {
      const place = places[index];
      if (!scope || !place) continue;
      if (shouldStop()) {
        for (const each of places) each.cancel();
        break;
      }
      place.activate();
      status(`正在放大 ${index + 1}/${sources.length} · ${labelOf(source)}（短边 ${hdEdgePixels(resolution)}）`);
      try {
        for (const added of await enlarge(scope, source, place, { engineId, resolution })) {
          addToCapture(capture, { vdId: added.id });
          first ??= added;
          outcome.made += 1;
        }
        place.stop();
      } catch (failure) {
        outcome.failed += 1;
        say(`第 ${index + 1} 张放大失败：${failureText(failure)}`, true);
        await place.fail(failure).catch((reason) => say(failureText(reason), true));
      }
    }
    status(`完成 ${outcome.made} 张${outcome.failed ? ` · 失败 ${outcome.failed} 张` : ''}`);
    commitCreationCapture(capture, '高清放大');
    if (!outcome.made) return;
    if (scope?.isOpen()) afterMutation(`高清放大完成 ${outcome.made} 张`);
    if (first?.node) select(first.node);
  }
}

export function labelOf(source: CanvasNode): string {
  return source.vdLabel || '图片';
}

function placeFor(source: CanvasNode, index: number, total: number): PendingVisual {
  const { x, y, width, height } = fastVisualNodeRect(source);
  const size = { width: Math.max(180, width || 320), height: Math.max(120, height || 180) };
  const placement = findFreeNodePlacement({ x: x + width + GAP, y }, size.width, size.height);
  return startPendingVisual(source, index, total, index === 0, { verb: '放大中', ...size, placement });
}

interface Wanted {
  engineId: UpscaleEngine;
  resolution: Resolution;
}

/** The enlarged picture, and the sharpened one that a service may send along. */
async function enlarge(
  scope: ProjectScope,
  source: CanvasNode,
  place: PendingVisual,
  wanted: Wanted,
): Promise<Placed[]> {
  const imageDataURL = (await mediaOutputDataURL(source).catch(() => '')) || (await mediaOutputDataURL(source, 2048));
  if (!imageDataURL) throw new Error('来源图片读取失败');
  const describe = (twin: number) => (stored?: StoredPicture) => describeEnlarged(source, place, wanted, twin, stored);
  let twins: string[] = [];
  const { width, height } = fastVisualNodeRect(source);
  const made = await orderPicture(scope, { describe: describe(0), card: { width, height } }, async (delivery) => {
    const answer = await upscale(wanted.engineId, { imageDataURL, resolution: wanted.resolution, delivery });
    if (!answer.ok) throw new Error(answer.message || '放大服务没有返回图片');
    const [first, ...others] = 'urls' in answer ? answer.urls : [answer.dataURL];
    if (!first) throw new Error('放大服务没有返回图片');
    twins = others;
    return first;
  });
  const all: Placed[] = [made];
  for (const [index, address] of twins.entries()) all.push(await addImage(scope, address, describe(index + 1)));
  return all;
}

function describeEnlarged(
  source: CanvasNode,
  place: PendingVisual,
  { engineId, resolution }: Wanted,
  twin: number,
  stored?: StoredPicture,
): ImageFields {
  const { x, y } = place.position();
  const edge = hdEdgePixels(resolution);
  const before = isImageNode(source) ? source.vdUpscale : null;
  const { w: inputWidth, h: inputHeight } = mediaNodeSizeForOutput(source);
  const step = {
    provider: engineId,
    channel: CHANNELS[engineId],
    resolution,
    targetShortEdge: edge,
    inputWidth,
    inputHeight,
    sharpened: twin > 0,
    createdAt: new Date().toISOString(),
  };
  const { id: nodeId = '', w: outputWidth = 0, h: outputHeight = 0 } = stored ?? {};
  const actualScale = inputWidth && inputHeight ? (outputWidth / inputWidth + outputHeight / inputHeight) / 2 : 0;
  const chain = isRecord(before) && Array.isArray(before.chain) ? before.chain : [];
  return {
    label: `高清放大 ${hdScaleLabel(resolution)} · 短边${edge} · ${labelOf(source)}${twin ? ' · 锐化版' : ''}`,
    x: Math.round(x + twin * TWIN),
    y: Math.round(y + twin * TWIN),
    room: source.vdRoom ?? '',
    source: source.vdId,
    toolKind: 'upscale',
    upscale: {
      version: 1,
      ...step,
      requestedScale: hdScaleLabel(resolution),
      variant: twin ? 'sharpened' : 'standard',
      sourceNodeId: source.vdId,
      sourceLabel: labelOf(source),
      sourceUpscaleId: before ? source.vdId : '',
      chain: [...chain, { ...step, outputWidth, outputHeight, actualScale, nodeId }].slice(-8),
    },
    edge: { from: source.vdId, port: 'source', role: 'flow' },
  };
}
