import { invalidatePersistentPanels } from '../../canvas/editing/panels/panels';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { mediaNodeSource } from '../../canvas/stage/media/sources';
import { failureText } from '../../contract/plain';
import type { ReferenceAppearance } from '../../providers/colours/appearance';
import { analyze } from '../../providers/colours/reference-analysis';
import type { GeneratorNode } from '../generator/generator-node';
import { readPicture } from '../sent-pictures';

/** What is known of the colours of a generator's style reference. */
interface StyleColours {
  /** Of this picture. */
  readonly of: string;
  found?: ReferenceAppearance;
  /** Why there are none. */
  problem?: string;
}

/** The longer side of what is looked at, in pixels. */
const EDGE = 768;

const known = new WeakMap<GeneratorNode, StyleColours>();

/**
 * The colours of the picture that a plan takes its look from. While they are being found, and where that has failed, there are
 * none; the panel is drawn anew when that changes. Each picture is looked at once.
 */
export function analyzePlanStyleReference(node: GeneratorNode, source: CanvasNode): StyleColours {
  const of = mediaNodeSource(source) || source.vdId;
  const present = known.get(node);
  if (present?.of === of) return present;
  const colours: StyleColours = { of };
  known.set(node, colours);
  void look(source)
    .then((found) => {
      colours.found = found;
    })
    .catch((failure) => {
      colours.problem = failureText(failure, '参考图分析失败');
    })
    .then(() => invalidatePersistentPanels([node]));
  return colours;
}

async function look(source: CanvasNode): Promise<ReferenceAppearance> {
  const picture = await readPicture(source, EDGE);
  if (!picture) throw new Error('参考图读取失败');
  const found = await analyze(picture);
  if (!found) throw new Error('参考图没有可分析的配色');
  return found;
}
