import { bakedSize } from '../../canvas/stage/media/decoding/baking';
import { isPictureMissing } from '../../canvas/stage/media/decoding/decode-aside';
import { readShownPicture, type ShownPicture } from '../../canvas/stage/media/outputs';
import { pictureAddress, UPRIGHT } from '../../canvas/stage/media/pictures';
import type { ProjectScope } from '../../canvas/stage/project-scope';
import { registerFinish } from '../../orders/finishing';
import type { Step } from '../../orders/order-steps';
import { EngineError } from '../../providers/engine-error';
import { readImageSize } from '../../providers/pictures/upload';
import type { GenerateOptions } from '../../providers/requests/generate-options';
import { nearestShape } from '../../providers/requests/nearest-shape';
import { REF_UPLOAD_MAX_SIDE } from '../../providers/requests/small-pictures';
import { absolute } from '../../shell/workers/job-worker';
import type { EditEngine } from './edit-engines';
import { type Frame, frameAround } from './frame';
import { inEditWorker } from './in-edit-worker';

/** An area of a picture that is to be repainted. */
export interface MaskedArea {
  /** As the user sees it (`shownPicture`). */
  picture: ShownPicture;
  /**
   * A picture of the same shape, at any size: opaque where everything stays as it is, transparent where it is repainted.
   */
  maskDataURL: string;
  /** How soft the outline of the area is, in pixels of the picture. */
  feather: number;
}

/** The last step of an order: only the area is taken from what an engine has made. */
interface PasteArea extends MaskedArea, Step {
  step: 'paste-area';
  /** What was sent. */
  frame: Frame;
}

/** What an order for a part of a picture consists of, beside the words. */
interface PreparedEdit {
  asked: Omit<GenerateOptions, 'prompt'>;
  finish: PasteArea;
}

/**
 * Makes ready what an engine needs to repaint an area: the picture and its mask, or a copy with the area in red, in a shape in
 * which the answer lies on the picture. Fails with the reason.
 */
export async function prepareMaskedEdit(
  scope: ProjectScope,
  area: MaskedArea,
  { engineId, model, route }: EditEngine,
  wanted: Pick<GenerateOptions, 'size' | 'aspect'> = {},
): Promise<PreparedEdit> {
  const { picture, maskDataURL: mask } = area;
  const address = await readOriginalOf(scope, picture);
  const full = address && (await readImageSize(address));
  if (!full) throw new Error('这张图没有可用于重绘的图像数据');
  const seen = bakedSize({ width: full.w, height: full.h }, { ...picture, maxEdge: 0 });
  const { size, aspect, ratio } = nearestShape(engineId, model, { w: seen.width, h: seen.height }, wanted);
  const frame = frameAround(seen, ratio || seen.width / seen.height, REF_UPLOAD_MAX_SIDE);
  const sent = await inEditWorker('frame', { address, turned: picture, mask, frame, hasMask: route === 'mask' });
  if (!sent) throw new Error('没有要重绘的区域');
  return {
    asked: {
      imageDataURL: sent.picture,
      maskDataURL: sent.mask,
      inpaintOverlayDataURL: sent.marked,
      size,
      aspect,
      model,
      sourceSize: { w: frame.width, h: frame.height },
    },
    finish: { step: 'paste-area', ...area, frame },
  };
}

/** What engines repaint comes back with the rest of the picture, whenever that is. */
export function startMaskedEdits(): void {
  registerFinish<PasteArea>(
    'paste-area',
    async ({ picture, maskDataURL: mask, frame, feather }, { scope, address }) => {
      const made = absolute(address);
      if (!(await readImageSize(made))) throw new EngineError('no-picture', '服务返回的图片无法打开', true);
      const original = absolute(pictureAddress(scope.project.path, picture.source));
      const job = { address: original, turned: picture, mask, frame, made, feather };
      const file = await inEditWorker('composite', job).catch((failure) => {
        throw isPictureMissing(failure) ? new Error('原图读取失败，暂时不能把重绘的部分放回去') : failure;
      });
      return new File([file], 'inpaint.png', { type: file.type });
    },
  );
}

/** As it is stored: it is turned where it is drawn, so that none of its pixels is written anew. */
function readOriginalOf(scope: ProjectScope, { source }: ShownPicture): Promise<string> {
  return readShownPicture(scope, { source, ...UPRIGHT });
}
