/*
 * Stores a picture in the open project, works out a daylight from its colours and writes both to a
 * light node as its window view. The exported entry checks its input and hands the slow part,
 * together with the project scope, to the arrivals. That part stores first, because the analysis
 * reads the stored file by its address. Only then does it look the node up again and change it in
 * a single call.
 */
import { storeImage } from '../../canvas/kinds/image/store-image';
import { arriving } from '../../canvas/stage/arrivals';
import type { NewPicture } from '../../canvas/stage/media/new-pictures';
import { pictureAddress } from '../../canvas/stage/media/pictures';
import { nodeById } from '../../canvas/stage/node-list';
import { type ProjectScope, projectScope } from '../../canvas/stage/project-scope';
import { clamp } from '../../contract/numbers';
import { answered } from '../../contract/outcome';
import type { ReferenceAppearance } from '../../providers/colours/appearance';
import { analyze } from '../../providers/colours/reference-analysis';
import { absolute } from '../../shell/workers/job-worker';
import { changeLight } from './edits';
import { isLightNode, type LightNode } from './light-node';
import type { LightSettings, WindowPicture } from './light-settings';

/**
 * Makes a picture of the user's own the view out of the windows, and lights the room as it suggests. Null when another
 * project has been opened meanwhile.
 */
export async function applyLightExteriorDataURL(
  node: LightNode | null | undefined,
  picture: NewPicture,
  label = '',
  message = '窗外外景已更新',
): Promise<WindowPicture | null> {
  if (!isLightNode(node) || !picture) throw new Error('外景图片不可用');
  const scope = projectScope();
  if (!scope) throw new Error('请先打开项目');
  return arriving(scope, bring(scope, node.vdId, { picture, name: label || '自定义外景', message }));
}

async function bring(
  scope: ProjectScope,
  id: string,
  { picture, name, message }: { picture: NewPicture; name: string; message: string },
): Promise<WindowPicture | null> {
  const { project } = scope;
  const stored = answered(await storeImage(project, picture));
  const { name: src, w = 0, h = 0 } = stored;
  // A picture that can't be analysed still becomes the view; the intensity, temperature and
  // softness of the room then stay as they are.
  const look = await analyze(absolute(pictureAddress(project.path, src))).catch(() => null);
  // Storing and analysing take time, so the node is looked up again by its id: it may be gone, or
  // another project open, and then nothing is changed.
  const node = nodeById(id);
  if (!scope.isOpen() || !isLightNode(node)) return null;
  const linkedLight = look ? lightLike(look) : {};
  const exterior = { src, name, w, h, at: Date.now(), linkedLight, analysis: look && inShort(look) };
  changeLight(
    node,
    { ...linkedLight, exteriorPreset: 'custom', exteriorName: name, exteriorPrompt: '', exterior },
    message,
  );
  return exterior;
}

/** The daylight that comes in from what looks like this. */
export function lightLike({
  average,
  cooling,
  tone,
}: Pick<ReferenceAppearance, 'average' | 'cooling' | 'tone'>): Partial<LightSettings> {
  // Cooling is asked before tone. A grey of luminance 64 gives 18 + 42.24, so an intensity of 60;
  // black is raised to 28, and from a luminance of about 91 upwards it stays at 78.
  return {
    intensity: clamp(Math.round(18 + 0.66 * luminance(average)), 28, 78),
    temperature: cooling ? 5800 : tone === '偏暖' ? 4100 : 5000,
    softness: cooling ? 64 : 54,
    presetId: 'custom',
    name: '外景联动光影',
  };
}

/** From 0 to 255. */
function luminance(colour: string): number {
  // Needs six hex digits after a #: in #a08060, places 1, 3 and 5 give 160, 128 and 96.
  const channel = (place: number) => Number.parseInt(colour.slice(place, place + 2), 16);
  return 0.2126 * channel(1) + 0.7152 * channel(3) + 0.0722 * channel(5);
}

function inShort({ summary, average, tone, cooling, shadows, midtones, highlights }: ReferenceAppearance) {
  return { summary, average, tone, cooling, shadows, midtones, highlights };
}
