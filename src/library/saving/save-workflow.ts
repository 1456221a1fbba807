/*
 * Saves the selected nodes as a workflow entry, together with copies of the picture files that
 * they name. The graph is captured first, then the user names the entry, the preview is made, and
 * only then are files copied, inside `keepAsset`, so that they can be released if the save fails.
 */
import { captureWorkflowTemplate } from '../../canvas/kinds/groups/workflow-template';
import { requireProject } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { clonePlain, failureText } from '../../contract/plain';
import { getRecipeSnapshot } from '../../generation/recipes/current-recipe';
import { captureAssetPreview } from '../previews/asset-preview';
import { captureWorkflowCompositePreview } from '../previews/selection-preview';
import { copyCarried, filesNamedIn } from '../store/workflow-pictures';
import { askForPlace, keepAsset } from './keep';

/** Keeps the selected nodes as a workflow, with all pictures that they show. Answers whether they are kept. */
export async function saveCurrentWorkflow(): Promise<boolean> {
  const captured = captureWorkflowTemplate();
  if (!captured?.nodes.length) {
    say('先选中需要保存为工作流的节点', true);
    return false;
  }
  const project = requireProject()?.project;
  if (!project) return false;
  try {
    // The clone keeps the graph as it was when the save began, through the dialog and the copying.
    const [graph, recipe] = [clonePlain(captured), getRecipeSnapshot()];
    const place = await askForPlace('workflow', `节点工作流 · ${graph.nodes.length} 个节点`, graph);
    if (!place) return false;
    const { name } = place.details;
    const preview =
      (await captureWorkflowCompositePreview()) || (await captureAssetPreview({ kind: 'workflow', graph, name }));
    const names = filesNamedIn(graph);
    if (names.length > 0) say(`正在保存工作流和 ${names.length} 张图片…`);
    let missing = 0;
    await keepAsset(place, async (stored) => {
      // `stored` is passed on so that each copied file is reported. With 5 names and 4 pictures
      // copied, `missing` is 1; the entry is stored nonetheless, and the user hears of the gap
      // afterwards.
      const pictures = await copyCarried(project.path, names, stored);
      missing = names.length - pictures.length;
      return { preview, recipe: { ...recipe }, graph, pictures };
    });
    say(`${place.existing ? '已覆盖' : '已保存'}工作流资产：${name}`);
    if (missing > 0) say(`${missing} 张图片的文件已不在项目里，没有一起保存`, true);
    return true;
  } catch (failure) {
    say(`保存工作流失败：${failureText(failure)}`, true);
    return false;
  }
}
