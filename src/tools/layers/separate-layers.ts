import { addToCapture, beginCreationCapture } from '../../canvas/editing/history/creation';
import { setSelection } from '../../canvas/editing/selection/selection';
import { isUntouchedSince, selectionMoment } from '../../canvas/editing/selection/untouched';
import { askCanvasText } from '../../canvas/editing/writing/ask-canvas-text';
import { cardWidth } from '../../canvas/kinds/image/image-node';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { NODE_CARD_H } from '../../canvas/stage/constants';
import { mediaNodeSizeForOutput, mediaOutputDataURL } from '../../canvas/stage/media/outputs';
import type { Size } from '../../canvas/stage/media/pictures';
import type { CanvasNode } from '../../canvas/stage/node-kinds';
import { beginNodeWork, type OngoingWork, refuseIfBusy } from '../../canvas/stage/node-work/node-work';
import { newCount, outcomeOf, refuse, refused, type WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import { say } from '../../canvas/stage/say';
import { fastVisualNodeRect } from '../../canvas/stage/view/boxes';
import { freePlaceAt } from '../../canvas/stage/view/free-place';
import type { Point } from '../../canvas/stage/view/view';
import { failureText } from '../../contract/plain';
import { hasKey } from '../../generation/controls/ask-for-key';
import { placeBeside, placeErrorCard } from '../../orders/failed/error-cards';
import type { OrderedPictures, Placed } from '../../orders/order';
import { orderPictures } from '../../orders/orders';
import { type PendingVisual, startPendingVisual } from '../../orders/pending/pending-visuals';
import { Undelivered } from '../../orders/undelivered';
import { commitRunStep } from '../../orders/undone/run-step';
import { cancelIfDeleted } from '../../orders/unwanted';
import { PROVIDERS } from '../../providers/registry/engines';
import type { PaidWaiting } from '../../providers/requests/answers';
import type { FoundLayers } from '../../providers/requests/layer-answer';
import { decomposeLayers } from '../../providers/requests/layers';
import { lasting } from '../../shell/lasting-work';
import { joined } from '../../shell/texts';
import { describeLayer, type ToLayers } from './layer-answers';
import { gridSize, layerGrid } from './layer-grid';

const SEPARATING = { busy: '正在分离这张图片的图层' };

/** Between the picture and its first layer. */
const GAP = 60;

interface Again {
  /** What was to be separated. */
  prompt: string;
  begun(): void;
}

/** Has a service take a picture apart, and puts its layers beside it. The user is asked what to separate, except `again`. */
export async function runLayerSeparation(node: CanvasNode, again?: Again): Promise<WorkOutcome> {
  const refusal = refuseIfBusy(node);
  if (refusal) return refusal;
  // Who is asked first: it is in the log, also when the application ends before the answer.
  const engineId = ['dazevi', 'volc'].find(hasKey);
  if (!engineId) return refuse(`请先在 设置 → 引擎 配置${PROVIDERS.dazevi.baseURL ? 'dov或火山' : '火山'}的 API Key`);
  const prompt = again?.prompt ?? (await askWhatToSeparate());
  if (!prompt) return refused('已取消图像分层');
  const work = beginNodeWork(node, SEPARATING);
  if ('ending' in work) return work;
  again?.begun();
  say('正在调用 Seedream 图层分解…');
  try {
    return await lasting({ scope: work.scope, running: 1 }, separate(work, node, { layers: prompt, engineId }));
  } finally {
    work.end();
  }
}

function askWhatToSeparate(): Promise<string> {
  const cost = '服务按分出的图层逐张计费，一张图最多 17 层。Enter 开始分层。';
  return askCanvasText('图像分层', '自动分离主要元素', '描述需要拆出的背景、家具、软装、灯具或装饰元素', cost);
}

/** What a card keeps of a separation that has failed. */
interface LayerRecipe {
  /** What was to be separated. */
  layers: string;
  engineId: string;
}

async function separate(work: OngoingWork, node: CanvasNode, recipe: LayerRecipe): Promise<WorkOutcome> {
  const { scope, signal } = work;
  const [capture, begun] = [beginCreationCapture(), selectionMoment()];
  const count = newCount();
  const layers: CanvasNode[] = [];
  const take = ({ id, node }: Placed) => {
    if (node) {
      addToCapture(capture, node);
      layers.push(node);
    }
    count.made.push(id);
  };
  const { layers: prompt, engineId } = recipe;
  const { place, card } = placeFor(work, node, recipe);
  let by = { engineId, model: '' };
  try {
    const ask = async (delivery: string) => {
      const found = await askForLayers(work, { node, prompt, signal, delivery });
      by = found;
      return found;
    };
    const { failure } = await order(work, { node, card, place, recipe, cost: { engineId }, take, ask });
    if (failure) {
      say(`还有图层没有送到画布：${failureText(failure)}`, true);
      const box = () => placeBeside(scope, { ...place.position(), ...card });
      await placeErrorCard(scope, { box, failure, sourceId: node.vdId, recipe });
    }
  } catch (failure) {
    if (signal.aborted) {
      place.cancel();
      return outcomeOf(count, '已取消图像分层', true);
    }
    if (failure instanceof Undelivered) count.waiting.push(failure.order);
    else count.failed += 1;
    const message = `图层分离失败：${failureText(failure).replace(/^图层分离失败：/, '')}`;
    say(message, true);
    await place.fail(failure);
    return outcomeOf(count, message);
  }
  const { length } = count.made;
  const message = joined(`图层分解完成：${length} 个图层`, by.model);
  commitRunStep(capture, '图像分层');
  if (scope.isOpen()) {
    afterMutation(message);
    // In a full canvas they can lie out of sight.
    if (isUntouchedSince(begun)) setSelection(layers, true);
  } else say(`「${scope.project.name}」${message}`);
  return outcomeOf(count, message);
}

/** Shows beside the picture that its layers are on their way. */
function placeFor({ scope }: OngoingWork, node: CanvasNode, recipe: object): { place: PendingVisual; card: Size } {
  const { w, h } = mediaNodeSizeForOutput(node);
  const { x, y, width } = fastVisualNodeRect(node);
  const card = { width: w ? cardWidth(w, h) : Math.round(width), height: NODE_CARD_H };
  const placement = freePlaceAt({ x: x + width + GAP, y, ...card });
  return { place: startPendingVisual(node, 0, 1, true, { scope, verb: '分层中', ...card, placement, recipe }), card };
}

async function askForLayers(work: OngoingWork, { node, ...asked }: { node: CanvasNode; prompt: string } & PaidWaiting) {
  const imageDataURL = await mediaOutputDataURL(node, 2048);
  if (!imageDataURL) throw new Error('没有读取到源图片');
  cancelIfDeleted(work);
  return decomposeLayers({ ...asked, imageDataURL, resolution: '2K' });
}

interface LayerOrder extends Pick<OrderedPictures, 'card' | 'recipe' | 'cost' | 'take'> {
  node: CanvasNode;
  place: PendingVisual;
  ask(delivery: string): Promise<FoundLayers>;
}

async function order({ scope }: OngoingWork, { node, place, ask, ...ordered }: LayerOrder) {
  const source = { id: node.vdId, room: node.vdRoom ?? '' };
  const { width } = ordered.card;
  const pictures: ToLayers = { step: 'layers', source, at: place.position(), width };
  let corner: Point | undefined;
  const at = () => corner ?? place.position();
  const image = describeLayer(pictures, '图层');
  try {
    return await orderPictures(scope, { ...ordered, pictures, image, at }, async (delivery) => {
      const found = await ask(delivery);
      place.stop();
      // Only now is it known how much room they take.
      if (scope.isOpen()) corner = freePlaceAt({ ...at(), ...gridSize(layerGrid(found.images, width)) });
      return found;
    });
  } finally {
    place.stop();
  }
}
