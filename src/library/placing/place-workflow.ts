import { number } from '../../canvas/cards/record-fields';
import { instantiateTemplate } from '../../canvas/editing/copies/templates';
import { storeImage } from '../../canvas/kinds/image/store-image';
import { arriving } from '../../canvas/stage/arrivals';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { type ProjectScope, requireProject } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { unionOf } from '../../canvas/stage/view/boxes';
import { bringIntoView } from '../../canvas/stage/view/fitting';
import { groupPlace } from '../../canvas/stage/view/free-place';
import { centerWorld, type Point } from '../../canvas/stage/view/view';
import type { NodeRecord } from '../../contract/canvas-state';
import { ASSET_PICTURES, type Asset } from '../../contract/library';
import { request } from '../../desktop/seam';
import { filesNamedIn, withNames } from '../store/workflow-pictures';
import { withMaterials } from './brought-materials';

/** Without a place of its own, a workflow begins so far left of and above the middle of the view. */
const FROM_CENTRE = 80;

/** About as large as the largest panels: their records name no size. */
const PANEL = { width: 430, height: 560 };

/**
 * Puts a workflow of the library on the canvas, with its corner at a world point, or near the middle of the view where it
 * covers nothing. Its pictures become files of the project first. Fails with the reason, and places nothing then.
 */
export async function placeWorkflow({ graph, pictures = [] }: Asset, at?: Point): Promise<CanvasNode[]> {
  const scope = requireProject();
  if (!scope) return [];
  if (!graph?.nodes.length) throw new Error('工作流模板为空');
  return arriving(scope, place(scope, { graph, pictures }, at));
}

async function place(
  scope: ProjectScope,
  { graph, pictures }: Required<Pick<Asset, 'graph' | 'pictures'>>,
  at: Point | undefined,
): Promise<CanvasNode[]> {
  await scope.loaded;
  const { names: present } = await request('img:list', { projectPath: scope.project.path });
  const wanted = filesNamedIn(graph).filter((name) => !present.includes(name));
  if (wanted.length > 0) say(`正在放置工作流和 ${wanted.length} 张图片…`);
  const names = new Map<string, string>();
  for (const name of wanted) {
    const file = pictures.find((picture) => picture.name === name)?.file;
    if (!file || !scope.isOpen()) continue;
    const address = `${ASSET_PICTURES}/${file}`;
    const stored = await storeImage(scope.project, address);
    if (stored.ok) names.set(name, stored.name);
    // With a sound picture, it is the project that takes none now.
    else if (await isSound(address)) throw new Error(stored.msg);
  }
  if (!scope.isOpen()) return [];
  const { placed, moved, ...materials } = withMaterials(withNames(graph, names));
  const made = await instantiateTemplate(placed, at ?? freeCorner(graph.nodes), materials);
  if (scope.isOpen()) bringIntoView(made);
  for (const [room, other] of moved) say(`「${room}」已有其他材质，工作流带来的材质放在「${other}」`);
  const missing = wanted.length - names.size;
  if (missing > 0) say(`${missing} 张图片没有随这个工作流保存，请在原项目中重新保存`, true);
  return made;
}

function isSound(address: string): Promise<boolean> {
  const picture = new Image();
  picture.src = address;
  return picture.decode().then(
    () => true,
    () => false,
  );
}

function freeCorner(records: readonly NodeRecord[]): Point {
  const boxes = records.map(({ x, y, w, h, vdW, vdH, sx, sy }) => ({
    x: number(x) ?? 0,
    y: number(y) ?? 0,
    width: (number(w) || number(vdW) || PANEL.width) * Math.abs(number(sx) || 1),
    height: (number(h) || number(vdH) || PANEL.height) * Math.abs(number(sy) || 1),
  }));
  const [x, y] = centerWorld();
  return groupPlace({ ...PANEL, ...unionOf(boxes), x: x - FROM_CENTRE, y: y - FROM_CENTRE });
}
