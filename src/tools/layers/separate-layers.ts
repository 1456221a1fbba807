import { addToCapture, beginCreationCapture, commitCreationCapture } from '../../canvas/editing/history/creation';
import { askCanvasText } from '../../canvas/editing/writing/ask-canvas-text';
import type { ImageFields } from '../../canvas/kinds/image/add-image';
import { cardWidth } from '../../canvas/kinds/image/image-node';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { NODE_CARD_H } from '../../canvas/stage/constants';
import { mediaNodeSizeForOutput, mediaOutputDataURL } from '../../canvas/stage/media/outputs';
import type { CanvasNode } from '../../canvas/stage/node-kinds';
import { say } from '../../canvas/stage/say';
import { fastVisualNodeRect } from '../../canvas/stage/view/boxes';
import { findFreeNodePlacement } from '../../canvas/stage/view/free-place';
import type { Point } from '../../canvas/stage/view/view';
import { beginNodeWork, type OngoingWork, refuseIfBusy } from '../../canvas/stage/work/node-work';
import { newCount, outcomeOf, refused, type WorkOutcome } from '../../canvas/stage/work/work-outcome';
import type { ImageSize } from '../../contract/image-header';
import { failureText } from '../../contract/plain';
import { placeBeside, placeErrorCard } from '../../orders/failed/error-cards';
import { registerAnswer } from '../../orders/kept-answers';
import { addCost } from '../../orders/log/generation-log';
import type { OrderedPictures, Placed } from '../../orders/order';
import { orderPictures } from '../../orders/orders';
import { startPendingVisual } from '../../orders/pending/pending-visuals';
import type { Step } from '../../orders/steps';
import { Undelivered } from '../../orders/undelivered';
import { loadConfigs } from '../../providers/engine-configs';
import { type FoundLayers, layersIn } from '../../providers/requests/layer-answer';
import { decomposeLayers } from '../../providers/requests/layers';
import { lasting } from '../../shell/lasting-work';
import { gridSize, layerOffset } from './layer-grid';

const SEPARATING = { busy: '正在分离这张图片的图层' };

/** Between the picture and its first layer. */
const GAP = 60;

/** So many layers are expected when their place is chosen. */
const USUAL_LAYERS = 6;

/** What the layers of a picture are, as orders on the disk say it. */
interface ToLayers extends Step {
  step: 'layers';
  source: { id: string; room: string };
  /** Where the first one belongs. */
  at: Point;
  /** How wide a card is whose size the service has not told. */
  width: number;
}

export function startLayerAnswers(): void {
  registerAnswer<FoundLayers, ToLayers>('layers', {
    read: (reply, delivery) => layersIn(reply, { delivery }),
    describe({ images, missing }, plan) {
      const sizes: (ImageSize | null)[] = [];
      for (const { place, size } of images) sizes[place] = size;
      return {
        missing,
        pictures: images.map(({ place, dataURL, name, background }) => ({
          place,
          address: dataURL,
          describe: () => describeLayer(plan, background ? '背景' : name, layerOffset(place, sizes, plan.width)),
        })),
      };
    },
  });
}

function describeLayer({ source, at }: ToLayers, label: string, offset: Point): ImageFields {
  return {
    label,
    x: Math.round(at.x + offset.x),
    y: Math.round(at.y + offset.y),
    room: source.room,
    source: source.id,
    toolKind: 'layers',
    edge: { from: source.id, port: 'source', role: 'flow' },
  };
}

interface Again {
  /** What was to be separated. */
  prompt: string;
  begun(): void;
}

/** Has a service take a picture apart, and puts its layers beside it. The user is asked what to separate, except `again`. */
export async function runLayerSeparation(node: CanvasNode, again?: Again): Promise<WorkOutcome> {
  const refusal = refuseIfBusy(node);
  if (refusal) return refusal;
  const prompt = again?.prompt ?? (await askForLayers());
  if (!prompt) return refused('已取消图像分层');
  const work = beginNodeWork(node, SEPARATING);
  if ('ending' in work) return work;
  again?.begun();
  say('正在调用 Seedream 图层分解…');
  try {
    return await lasting({ scope: work.scope, running: 1 }, separate(work, node, prompt));
  } finally {
    work.end();
  }
}

function askForLayers(): Promise<string> {
  return askCanvasText('图像分层', '自动分离主要元素', '描述需要拆出的背景、家具、软装、灯具或装饰元素');
}

async function separate({ scope, signal }: OngoingWork, node: CanvasNode, prompt: string): Promise<WorkOutcome> {
  const capture = beginCreationCapture();
  const { w, h } = mediaNodeSizeForOutput(node);
  const box = fastVisualNodeRect(node);
  const card = { width: w ? cardWidth(w, h) : Math.round(box.width), height: NODE_CARD_H };
  const room = gridSize(USUAL_LAYERS, card.width);
  const placement = findFreeNodePlacement({ x: box.x + box.width + GAP, y: box.y }, room.width, room.height);
  // Who is asked first: it is in the log, also when the application ends before the answer.
  const engineId = ['dazevi', 'volc'].find((engine) => loadConfigs()[engine]?.apiKey);
  const recipe = { layers: prompt, engineId };
  const place = startPendingVisual(node, 0, 1, true, { scope, verb: '分层中', ...card, placement, recipe });
  const plan: ToLayers = {
    step: 'layers',
    source: { id: node.vdId, room: node.vdRoom ?? '' },
    at: place.position(),
    width: card.width,
  };
  const count = newCount();
  const ordered: OrderedPictures = {
    pictures: plan,
    image: describeLayer(plan, '图层', { x: 0, y: 0 }),
    card,
    recipe,
    at: place.position,
    take(added: Placed) {
      // The first one has taken its place.
      place.stop();
      if (added.node) addToCapture(capture, added.node);
      count.made.push(added.id);
    },
  };
  let by = { engineId: '', model: '' };
  try {
    const picture = mediaOutputDataURL(node, 2048);
    const { failure } = await orderPictures(scope, ordered, async (delivery) => {
      const imageDataURL = await picture;
      if (!imageDataURL) throw new Error('没有读取到源图片');
      const found = await decomposeLayers({ imageDataURL, prompt, resolution: '2K', signal, delivery });
      by = found;
      return found;
    });
    place.stop();
    if (failure) {
      say(`还有图层没有送到画布：${failureText(failure)}`, true);
      const box = () => placeBeside(scope, { ...place.position(), ...card });
      await placeErrorCard(scope, { box, failure, sourceId: node.vdId, recipe });
    }
  } catch (failure) {
    if (signal.aborted && !count.made.length) {
      place.cancel();
      return outcomeOf(count, '已取消图像分层', true);
    }
    if (failure instanceof Undelivered) count.waiting.push(failure.order);
    else count.failed += 1;
    say(`图层分离失败：${failureText(failure).replace(/^图层分离失败：/, '')}`, true);
    await place.fail(failure);
  }
  const { length } = count.made;
  const message = `图层分解完成：${length} 个图层${by.model ? ` · ${by.model}` : ''}`;
  if (length) {
    if (by.engineId) addCost(by.engineId, length, by.model);
    commitCreationCapture(capture, '图像分层');
    if (scope.isOpen()) afterMutation(message);
    else say(`「${scope.project.name}」${message}`);
  }
  return outcomeOf(count, length ? message : '图层分离失败');
}
