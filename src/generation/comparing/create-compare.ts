/*
 * Makes the comparison card for two given pictures, or leads to the one that exists for them. Both
 * pictures are read before anything is made, so a failure leaves no card behind. As that reading
 * takes time, the project and the existing cards are looked at again after it. Null means that no
 * card came of it.
 */
import { makeNode } from '../../canvas/editing/making/make-node';
import { select } from '../../canvas/editing/selection/selection';
import { pictureName } from '../../canvas/kinds/image/image-node';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { getSourcePreviewImage } from '../../canvas/stage/media/runtimes';
import { mediaNodeSource } from '../../canvas/stage/media/sources';
import { canvasNodes } from '../../canvas/stage/node-list';
import { requireProject } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { fastVisualNodeRect } from '../../canvas/stage/view/boxes';
import { focusCanvasNode } from '../../canvas/stage/view/fitting';
import { failureText } from '../../contract/plain';
import { compareKind } from './compare-kind';
import { type CompareNode, isCompareNode } from './compare-node';

/**
 * Free space between the generated picture and the new card, in the units of the canvas.
 */
const GAP = 50;

/** Puts two pictures into one card, to look at one through the other; the card that has them already is shown instead. */
export async function createCompareNode(reference?: CanvasNode, generated?: CanvasNode): Promise<CompareNode | null> {
  const scope = reference && generated && requireProject();
  if (!reference || !generated) say('请先选中两张图片', true);
  if (!scope) return null;
  // The files are noted in the card beside the ids, so that it can still show a picture whose node
  // has been deleted.
  const [refSrc, genSrc] = [mediaNodeSource(reference), mediaNodeSource(generated)];
  if (!refSrc || !genSrc) {
    say('选中的图片没有可用内容，无法对比', true);
    return null;
  }
  const [refId, genId] = [reference.vdId, generated.vdId];
  const present = showPresent(refId, genId);
  if (present) return present;
  const { showing } = scope;
  try {
    // The loaded images are not used here: this is the test that both can be read.
    await Promise.all([refSrc, genSrc].map((src) => getSourcePreviewImage(src)));
  } catch (failure) {
    say(`对比节点创建失败：${failureText(failure, '图片无法读取')}`, true);
    return null;
  }
  // The project was left during the reading, and the card must not land in another one.
  if (showing.aborted) return null;
  // Of a double click, the first one has made it meanwhile.
  const made = showPresent(refId, genId);
  if (made) return made;
  const { x, y, width } = fastVisualNodeRect(generated);
  const [refLabel, genLabel] = [pictureName(reference) || '参考图', pictureName(generated) || '生成图'];
  // No split is given, so the line starts in the middle.
  const card = makeNode(compareKind, {
    record: { refSrc, genSrc, refLabel, genLabel, room: reference.vdRoom || generated.vdRoom, refId, genId },
    prefix: 'cmp',
    near: { x: x + width + GAP, y },
    message: `已生成对比节点：${refLabel} → ${genLabel}`,
    step: '创建对比节点',
  });
  focusCanvasNode(card);
  return card;
}

/** Brings the card into view that compares these two already, if there is one. */
function showPresent(refId: string, genId: string): CompareNode | undefined {
  // The order counts: the same two pictures the other way round are another comparison and get
  // their own card.
  const present = canvasNodes()
    .filter(isCompareNode)
    .find(({ vdCompare }) => vdCompare.refId === refId && vdCompare.genId === genId);
  if (!present) return undefined;
  select(present);
  focusCanvasNode(present);
  say('已定位到已有对比节点');
  return present;
}
