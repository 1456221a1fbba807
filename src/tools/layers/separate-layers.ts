import { askCanvasText } from '../../canvas/editing/writing/ask-canvas-text';
import { cardWidth } from '../../canvas/kinds/image/image-node';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { NODE_CARD_H } from '../../canvas/stage/constants';
import { mediaNodeSizeForOutput, mediaOutputDataURL } from '../../canvas/stage/media/outputs';
import { refuseIfBusy } from '../../canvas/stage/node-work/node-work';
import { refuse, refused, type WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import { say } from '../../canvas/stage/say';
import { selection } from '../../canvas/stage/selection';
import { fastVisualNodeRect, sharedBox } from '../../canvas/stage/view/boxes';
import { bringIntoView } from '../../canvas/stage/view/fitting';
import { freePlaceAt } from '../../canvas/stage/view/free-place';
import { seenWorld } from '../../canvas/stage/view/on-screen';
import { asRecord } from '../../contract/plain';
import { hasKey } from '../../generation/controls/ask-for-key';
import type { ErrorNode } from '../../orders/failed/error-node';
import { missingPictures } from '../../orders/retrying/asked-again';
import { runOrders } from '../../orders/runs/run-orders';
import { failureWords, missingWords } from '../../orders/runs/tally';
import { PROVIDERS } from '../../providers/registry/engines';
import type { FoundLayers } from '../../providers/requests/layer-answer';
import { decomposeLayers } from '../../providers/requests/layers';
import { joined } from '../../shell/texts';
import type { ToLayers } from './layer-answers';
import { gridSize, layerGrid } from './layer-grid';

/** Between the picture and its first layer. */
const GAP = 60;

/** What a card keeps of a separation that has failed: what was to be separated. */
interface LayerRecipe {
  layers: string;
  engineId: string;
}

/** An earlier try, by the card in whose place the layers come. */
interface Again {
  card: ErrorNode;
  prompt: string;
}

/** Has a service take a picture apart, and puts its layers beside it. The user is asked what to separate, except `again`. */
export async function runLayerSeparation(node: CanvasNode, again?: Again): Promise<WorkOutcome> {
  const refusal = refuseIfBusy(node);
  if (refusal) return refusal;
  // Who is asked first: it is in the log, also when the application ends before the answer.
  const engineId = ['dazevi', 'volc'].find(hasKey);
  if (!engineId) return refuse(`请先在 设置 → 引擎 配置${PROVIDERS.dazevi.baseURL ? 'dov或火山' : '火山'}的 API Key`);
  // It is about what the user sees now.
  const picture = mediaOutputDataURL(node, 2048).catch(() => '');
  const prompt = again?.prompt ?? (await askWhatToSeparate());
  if (!prompt) return refused('已取消图像分层');
  say('正在调用 Seedream 图层分解…');
  const { w, h } = mediaNodeSizeForOutput(node);
  const { x, y, width } = fastVisualNodeRect(node);
  const size = { width: w ? cardWidth(w, h) : Math.round(width), height: NODE_CARD_H };
  const at = freePlaceAt({ x: x + width + GAP, y, ...size });
  const recipe: LayerRecipe = { layers: prompt, engineId };
  const source = { id: node.vdId, room: node.vdRoom ?? '' };
  const pictures: ToLayers = { step: 'layers', source, at, width: size.width };
  let by = '';
  const outcome = await runOrders({
    node,
    job: { busy: '正在分离这张图片的图层' },
    step: '图像分层',
    count: 1,
    selects: 'all',
    tasks: [
      {
        size,
        at: again?.card.position() ?? at,
        verb: '分层中',
        recipe,
        again: missingPictures(
          ({ vdSourceId, vdRecipe }) => vdSourceId === node.vdId && asRecord(vdRecipe).layers === prompt,
        ),
        async prepare() {
          const imageDataURL = await picture;
          if (!imageDataURL) throw new Error('没有读取到源图片');
          return {
            engineId,
            pictures,
            async request(waiting) {
              const found = await decomposeLayers({ ...waiting, prompt, imageDataURL, resolution: '2K' });
              by = found.model;
              return found;
            },
            room: (answer) => gridSize(layerGrid((answer as FoundLayers).images, size.width)),
          };
        },
        describe: () => ({ label: '图层', room: source.room, source: source.id }),
      },
    ],
    words: {
      ended(tally, isCancelled) {
        const { length } = tally.made;
        if (isCancelled) return joined('已取消图像分层', ...missingWords(tally));
        return length ? joined(`图层分解完成：${length} 个图层`, by) : failureWords(tally, '图层分离失败');
      },
      failed: '图层分离失败',
    },
  });
  showLayers(node, outcome);
  return outcome;
}

/** Where the picture has others around it, its layers can lie out of sight: whoever still looks at it is led there. */
function showLayers(picture: CanvasNode, { ids }: WorkOutcome): void {
  const layers = selection().filter(({ vdId }) => ids.includes(vdId));
  const isWaiting = picture.getStage() && sharedBox(fastVisualNodeRect(picture), seenWorld());
  if (layers.length > 0 && isWaiting) bringIntoView([picture, ...layers]);
}

function askWhatToSeparate(): Promise<string> {
  const cost = '服务按分出的图层逐张计费，一张图最多 17 层。Enter 开始分层。';
  return askCanvasText('图像分层', '自动分离主要元素', '描述需要拆出的背景、家具、软装、灯具或装饰元素', cost);
}
