import { isImageNode, pictureName, UNNAMED_PICTURE } from '../../../canvas/kinds/image/image-node';
import type { CanvasNode } from '../../../canvas/stage/canvas-node';
import { presentNode } from '../../../canvas/stage/merged-nodes';
import { picturesOf } from '../../../canvas/stage/node-kinds';
import { seenPicture } from '../../../canvas/stage/textures/card-pictures';
import { grouped } from '../../../contract/grouped';
import { asRecord, asText } from '../../../contract/plain';
import { DESIGN_MODE_CONCEPT, designModeOfNode } from '../../../generation/recipes/design-modes';
import { STYLE_PRESETS } from '../../../generation/recipes/style-presets';
import { storedContext } from '../../../generation/results/generation-context';
import { type Origin, originOf } from '../../../generation/results/origin';
import { isVariantNode } from '../../../generation/variants/variant-node';
import { UNNAMED_ROOM } from '../../../materials/store/store';
import { joined } from '../../../shell/texts';
import { isToolNode } from '../../../tools/tool-node';
import { withoutTools, wordsOfUser } from '../../plain-names';
import type { LayoutConfig, LayoutItem } from './layout-config';

/** What a picture is called that has no name of its own. */
const UNNAMED = '效果图';
const DROPPED = '拖入图片';

/** Photographs and drawings are often called by what a rendering does not show any more. */
const BEFORE_IT = /毛坯|白模|素模|线稿|草图|手绘|现场|现状|改造前|装修前/;

/** How free views of a concept begin. */
const CONCEPT = /^概念 · /;

/** What a node gives to a book; undefined when it shows no picture. A picture that nobody has put into a room is in none. */
export function layoutItemFromNode(node: CanvasNode | null | undefined): LayoutItem | undefined {
  const seen = seenPicture(node ?? undefined);
  if (!node || !(seen.src || picturesOf(node)?.handedOn?.(node))) return undefined;
  const origin = originOf(node);
  const { label, view } = calledBy(node, origin);
  const photograph = madeFrom(origin.photograph) || origin.photograph.vdId;
  const room = toldRoom(node.vdRoom);
  return { sourceNodeId: node.vdId, ...seen, label: label || UNNAMED, room, view, photograph, made: !!origin.made };
}

/**
 * What a picture was rendered, repainted or enlarged from, also where that has gone; empty for what the user has brought in, and
 * for views of a concept: those were often drawn from the plan of a whole flat.
 */
function madeFrom(node: CanvasNode): string {
  if (isVariantNode(node)) return node.vdSourceId;
  if (!isImageNode(node) || designModeOfNode(node) === DESIGN_MODE_CONCEPT) return '';
  const { vdGenerationContext, vdWorkedOnId, vdUpscale, vdSourceId } = node;
  return asText(asRecord(vdGenerationContext).sourceNodeId) || vdWorkedOnId || (vdUpscale ? vdSourceId : '');
}

/** A book with its pictures as they are on the canvas now: turned, renamed, with another result chosen. */
export function withCurrentItems(layout: LayoutConfig): LayoutConfig {
  const items = layout.items.map((item) => {
    const now = { ...item, ...layoutItemFromNode(presentNode(item.sourceNodeId)) };
    const room = toldRoom(now.room);
    // Whoever tidies up deletes what others were made from, and are called by. Earlier versions have noted neither.
    const { label, photograph } = item.photograph && !presentNode(now.photograph) ? item : now;
    return { ...now, room, photograph, label: room || now.label !== UNNAMED ? now.label : label };
  });
  return { ...layout, items };
}

/** A client reads of no room that nobody has named. */
function toldRoom(room = ''): string {
  return room.trim() === UNNAMED_ROOM ? '' : room;
}

/** What stands below a picture; empty where there is nothing to say that a client would understand. */
export function captionOf({ label, room }: Pick<LayoutItem, 'label' | 'room'>): string {
  const name = wordsOfUser(label);
  return !name || name === UNNAMED || name === DROPPED ? room.trim() : name;
}

/** The same with the room, for all pictures of a book: those that would be called alike are told apart by their views. */
export function captionsOf(items: readonly LayoutItem[]): ReadonlyMap<LayoutItem, string> {
  const called = items.map((item): [string, LayoutItem] => {
    const [caption, room] = [captionOf(item), item.room.trim()];
    return [caption.includes(room) ? caption : joined(room, caption), item];
  });
  const alike = grouped(called);
  const partsOf = ({ view = '' }: LayoutItem) => view.split(' · ');
  // A style is no room: it stands alone only where no picture says which one it shows.
  const hasRooms = called.some(([caption]) => caption);
  return new Map(
    called.map(([caption, item]) => {
      if (!caption && hasRooms) return [item, ''];
      // Styles that are compared have their names; a camera's number says nothing without its room.
      const others = (alike.get(caption) ?? []).filter(({ view }) => caption || view).map(partsOf);
      const own = partsOf(item).filter((part) => !others.every((parts) => parts.includes(part)));
      return [item, joined(caption, ...own.filter((part) => caption || !/^机位/.test(part)))];
    }),
  );
}

/**
 * What the user calls a picture, whatever was made of it since: tools and generators name these anew. A result that is in a room
 * is called by that, and any other by its photograph.
 */
function calledBy(node: CanvasNode, { way, photograph, made }: Origin): Pick<LayoutItem, 'label' | 'view'> {
  const style = isVariantNode(made) ? made.vdStyleName : made && storedContext(made)?.generatorName;
  let view: string | undefined;
  for (const each of way) {
    const given = pictureName(each).trim();
    const name = withoutTools(given);
    // Tools note what the picture was called then.
    const isNoted = !!each.vdToolKind && name !== given && each !== photograph;
    if (!name || name.startsWith(UNNAMED_PICTURE) || isToolNode(each) || isNoted) continue;
    if (!isOfView(name, style)) return { label: view && BEFORE_IT.test(name) ? '' : name, view };
    // What it began with is often a plan, and shows something else.
    if (CONCEPT.test(name)) return { label: view ? '' : '概念效果图', view: view ?? name.replace(CONCEPT, '') };
    view ??= name;
    if (toldRoom(node.vdRoom)) return { label: '', view };
  }
  return { label: toldRoom(photograph.vdRoom), view };
}

/** Whether a result is called by its style, and the camera that it shows: the designer's words, and none of the client's. */
function isOfView(name: string, style?: string | null): boolean {
  const [, called = name] = /^(?:.+ · )?(.+) · (?:机位 \d+|正稿)$/.exec(name) ?? [];
  return called === style || (called !== name && STYLE_PRESETS.some((preset) => preset.name === called));
}
