import { addToCapture, beginCreationCapture, commitCreationCapture } from '../../../canvas/editing/history/creation';
import { select } from '../../../canvas/editing/selection/selection';
import { isUntouchedSince, selectionMoment } from '../../../canvas/editing/selection/untouched';
import { addImage } from '../../../canvas/kinds/image/add-image';
import { cardWidth, pictureName } from '../../../canvas/kinds/image/image-node';
import { afterMutation } from '../../../canvas/stage/after-mutation';
import type { CanvasNode } from '../../../canvas/stage/canvas-node';
import { NODE_CARD_H } from '../../../canvas/stage/constants';
import { isTooLarge } from '../../../canvas/stage/media/decoding/decode-aside';
import { presentNode } from '../../../canvas/stage/merged-nodes';
import type { ProjectScope } from '../../../canvas/stage/project-scope';
import { say } from '../../../canvas/stage/say';
import { findFreeNodePlacement } from '../../../canvas/stage/view/free-place';
import { centerWorld, type Point } from '../../../canvas/stage/view/view';
import { lasting } from '../../../shell/lasting-work';
import { absolute } from '../../../shell/workers/job-worker';
import { jobsAside } from '../../../shell/workers/jobs-aside';
import type { DrawOp } from '../../drawing/shapes';
import type { MarkJobs } from './mark-worker';

const aside = jobsAside<MarkJobs>(() => new Worker(new URL('./mark-worker.ts', import.meta.url), { type: 'module' }));

/** A picture that the user has marked. */
interface Marked {
  scope: ProjectScope;
  source: CanvasNode;
  /** Answers its original, as it was marked. */
  read(): Promise<string>;
  /** How high its place is on its card; 0 without one. */
  previewHeight: number;
}

/**
 * Puts the picture with marks onto the canvas as a new one, with all its pixels. Their points are parts of the picture
 * as it is seen. Fails with the reason.
 */
export async function addMarkedCopy(marked: Marked, ops: readonly DrawOp[]): Promise<void> {
  const { scope, source, read, previewHeight } = marked;
  const label = `标记图 · ${pictureName(source) || '图片'}`;
  const [capture, pressed] = [beginCreationCapture(), selectionMoment()];
  const { node } = await lasting(
    { scope, job: '标记保存', running: 1 },
    (async () => {
      const original = await read();
      if (!original) throw new Error('图片解码失败');
      const job = { address: absolute(original), ops, previewHeight };
      const file = await aside('mark', job).catch((cause) => {
        throw isTooLarge(cause) ? cause : new Error('图片解码失败', { cause });
      });
      return addImage(scope, new File([file], 'marked.png', { type: file.type }), ({ w, h }) => ({
        label,
        toolKind: 'mark',
        workedOn: source.vdId,
        room: (presentNode(source.vdId) ?? source).vdRoom ?? '',
        ...(scope.isOpen() && freeMiddle(cardWidth(w, h))),
      }));
    })(),
  );
  const message = `已保存「${label}」到画布`;
  if (!node) {
    say(`「${scope.project.name}」${message}`);
    return;
  }
  addToCapture(capture, node);
  commitCreationCapture(capture, '保存标记图');
  afterMutation(message);
  if (isUntouchedSince(pressed)) select(node);
}

/** In the middle of the view, or near it, where other nodes are not covered. */
function freeMiddle(width: number): Point {
  const [x, y] = centerWorld();
  const corner = { x: Math.round(x - width / 2), y: Math.round(y - NODE_CARD_H / 2) };
  return findFreeNodePlacement(corner, width, NODE_CARD_H);
}
