/*
 * Registers the mark tool with its editor, hands its cameras to generators as inputs, and lets a
 * generator's result be refined in a new mark node. After that, a pass over the canvas nodes first
 * brings each mark node up to date with its connected pictures. It then compares what the node
 * asks for with what it asked for on the previous pass. Only a real difference clears the text on
 * the card and puts a notice on the generators it feeds.
 */
import { fedBy } from '../../canvas/graph/connected';
import { followMutations } from '../../canvas/stage/after-mutation';
import { canvasNodes } from '../../canvas/stage/node-list';
import { workOn } from '../../canvas/stage/node-work/node-work';
import { redrawAround } from '../../canvas/stage/scene/redrawing-nodes';
import { showStatus } from '../../generation/generator/changes';
import { isGeneratorNode } from '../../generation/generator/generator-node';
import { registerGeneratorInputs } from '../../generation/inputs';
import { registerMarkTool } from '../../generation/results/continue-mark';
import { createToolNode } from '../create-tool';
import { registerTool, registerToolEditor } from '../tools';
import { camerasNow, isMarked, isMarkNode, type Marks, markCameraInstruction } from './cameras';
import { openMarkEditor } from './editor/open-mark-editor';
import { markTool } from './mark-tool';
import { markedImageDataURL } from './marked-picture';

/**
 * Without the kept marks, a change to those alone does not count as a new request.
 */
type Asked = Omit<Marks, 'vdMarksKept'>;

/** What each mark tool asked for when the canvas last changed. */
const told = new WeakMap<object, Asked>();

/** Generators change what the user has marked on their pictures. */
export function startMarking(): void {
  registerTool(markTool);
  registerToolEditor('mark', (card, source) => isMarkNode(card) && openMarkEditor(card, source));
  registerGeneratorInputs({
    markCameras: (mark) =>
      isMarkNode(mark)
        ? [...mark.vdMarkCameras, ...mark.vdMarksKept].map((camera) => ({
            sourceId: camera.sourceId,
            isMarked: isMarked(camera),
            isDrawn: camera.ops.length > 0,
            instruction: markCameraInstruction(camera, mark.vdMarkSharedPrompt),
            // Drawn only when a generator calls for it; a camera without strokes yields an empty
            // string.
            markedPicture: async () => (camera.ops.length > 0 ? markedImageDataURL(camera, mark) : ''),
          }))
        : [],
  });
  registerMarkTool(async (result, { label, subtitle, ...refining }) =>
    createToolNode('mark', result, { record: { label, subtitle, ...refining }, message: '' }),
  );
  followMutations('labels', tellGenerators);
}

/**
 * The pictures of a mark tool follow what is connected to it. A generator whose marks have changed says so until it runs. What
 * was said on the card no longer holds.
 */
function tellGenerators(): void {
  for (const mark of canvasNodes().filter(isMarkNode)) {
    const now = camerasNow(mark);
    if (now) redrawAround([mark], () => Object.assign(mark, now));
    const { vdMarkCameras, vdMarkSharedPrompt } = mark;
    // Has to be read before the next line overwrites it. A mark node met for the first time has no
    // earlier entry, so it is only recorded and its generators stay as they are.
    const before = told.get(mark);
    told.set(mark, { vdMarkCameras, vdMarkSharedPrompt });
    if (!before || asksForTheSame(before, mark)) continue;
    mark.vdModeText = '';
    for (const generator of fedBy(mark).filter(isGeneratorNode)) {
      if (!workOn(generator)) showStatus(generator, '标记已更新 · 点击生成渲染');
    }
  }
}

/** Whatever has been saved meanwhile. */
function asksForTheSame(before: Asked, now: Asked): boolean {
  // The lengths must match first, because `every` walks only the earlier cameras: one before and
  // two now would otherwise pass as the same.
  return (
    before.vdMarkSharedPrompt === now.vdMarkSharedPrompt &&
    before.vdMarkCameras.length === now.vdMarkCameras.length &&
    before.vdMarkCameras.every((camera, place) => {
      const { sourceId, ops, own, scope } = now.vdMarkCameras[place] ?? camera;
      // Compared by identity, so strokes replaced by an equal copy count as a change, while
      // strokes edited in place would not.
      return camera.sourceId === sourceId && camera.ops === ops && camera.own === own && camera.scope === scope;
    })
  );
}
