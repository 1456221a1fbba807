import { fedBy } from '../../canvas/graph/connected';
import { followMutations } from '../../canvas/stage/after-mutation';
import { canvasNodes } from '../../canvas/stage/node-list';
import { workOn } from '../../canvas/stage/work/node-work';
import { showStatus } from '../../generation/generator/changes';
import { isGeneratorNode } from '../../generation/generator/generator-node';
import { registerGeneratorInputs } from '../../generation/inputs';
import { registerMarkTool } from '../../generation/results/continue-mark';
import { createToolNode } from '../create-tool';
import { registerTool } from '../tools';
import { isMarked, isMarkNode, type Marks, markCameraInstruction } from './cameras';
import { markTool } from './mark-tool';
import { markedImageDataURL } from './marked-picture';

/** What each mark tool asked for when the canvas last changed. */
const told = new WeakMap<object, Omit<Marks, 'vdMarksKept'>>();

/** Generators change what the user has marked on their pictures. */
export function startMarking(): void {
  registerTool(markTool);
  registerGeneratorInputs({
    markCameras: (mark) =>
      isMarkNode(mark)
        ? mark.vdMarkCameras.map((camera) => ({
            sourceId: camera.sourceId,
            isMarked: isMarked(camera),
            instruction: markCameraInstruction(camera, mark.vdMarkSharedPrompt),
            markedPicture: async () => (camera.ops.length > 0 ? markedImageDataURL(camera, mark) : ''),
          }))
        : [],
  });
  registerMarkTool(async (result, { label, subtitle, ...refining }) =>
    createToolNode('mark', result, { record: { label, subtitle, ...refining }, message: '' }),
  );
  followMutations('labels', tellGenerators);
}

/** A generator whose marks have changed says so until it runs. */
function tellGenerators(): void {
  for (const mark of canvasNodes().filter(isMarkNode)) {
    const { vdMarkCameras, vdMarkSharedPrompt } = mark;
    const before = told.get(mark);
    told.set(mark, { vdMarkCameras, vdMarkSharedPrompt });
    if (!before || (before.vdMarkCameras === vdMarkCameras && before.vdMarkSharedPrompt === vdMarkSharedPrompt))
      continue;
    for (const generator of fedBy(mark).filter(isGeneratorNode)) {
      if (!workOn(generator)) showStatus(generator, '标记已更新 · 点击生成渲染');
    }
  }
}
