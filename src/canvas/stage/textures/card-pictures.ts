import Konva from 'konva';
import { isUpright } from '../../../contract/turned';
import { followMutations } from '../after-mutation';
import type { CanvasNode, NodeFields } from '../canvas-node';
import { cutToShape, turnedSize } from '../media/decoding/baking';
import { loadReduced } from '../media/decoding/decode-aside';
import { mediaOutputCacheKey, mediaOutputDataURL } from '../media/outputs';
import {
  isPicture,
  type MediaTransform,
  naturalSize,
  type Picture,
  pictureSize,
  placeholderPicture,
  type Size,
  UPRIGHT,
} from '../media/pictures';
import { mediaNodeSource, mediaNodeTransform } from '../media/sources';
import { presentNode } from '../merged-nodes';
import { picturesOf } from '../node-kinds';
import { canvasNodes } from '../node-list';
import { drawPicture, endWithPixels } from '../scene/card-drawing';
import { redrawNodes } from '../scene/redrawing-nodes';
import type { Box } from '../view/boxes';
import { showTexture } from './applying';
import { laidDown } from './laid-down';

/** A picture as it is seen: the name of a stored file, or an address, and how it is turned and mirrored where it is. */
export interface SeenPicture {
  src: string;
  turned?: MediaTransform;
}

/** What a card shows: a picture of its own, or that of a node, as the user sees it there. */
export interface PictureOnCard extends SeenPicture {
  /** While this node is on the canvas, or merged into a card, its picture is shown; afterwards, the one that stands beside. */
  nodeId?: string;
}

/** A place for a picture on a card, in the card's own units. */
export interface PicturePlace extends Box {
  /** Whether it fills the place, and loses what stands over on two sides, or is seen whole. */
  fit: 'cover' | 'contain';
  cornerRadius?: number;
  /** How wide for its height a picture is that this one is compared with: it is cut to that shape before it fills the place. */
  cutTo?(): number | undefined;
  /** Asked after every change of the canvas, and whenever the picture is to be sharper. */
  shows(): PictureOnCard | undefined;
  /** The node shows another picture, or has turned it. Who keeps this still shows it when that node has gone. */
  keep?(seen: SeenPicture): void;
  /** What is seen of the place, in the card's units, where something parts it. */
  seen?(): Box;
  /** For a picture that is not laid down flat. */
  inside?: InsideView;
}

/** A picture that is looked at from within, such as a panorama. */
interface InsideView {
  /** How many times longer all of it would be than its place. */
  times(): number;
  /** Draws what is seen of it, in the card's units. What would leave the place is cut off. */
  paint(pen: CanvasRenderingContext2D, picture: Picture, turned: MediaTransform): void;
}

export type CardPicture = Konva.Image &
  NodeFields & {
    readonly place: PicturePlace;
    /** What the place was to show as each of these came: one that stays for a while is still turned as it was. */
    readonly looks: WeakMap<Picture, Look>;
  };

/** What a place is to show. */
interface Look {
  nodeId: string;
  /** Differs for every other picture. */
  source: string;
  turned: MediaTransform;
}

const NONE: readonly CardPicture[] = [];

const onCards = new WeakMap<CanvasNode, CardPicture[]>();

/** What each was to show when the canvas last changed. */
const followed = new WeakMap<CardPicture, Look>();

/**
 * Puts a picture on a card. It is as sharp as it is seen, like the pictures of all nodes, and gives its memory back out of
 * sight; exports wait for it. Until it is there, nothing is drawn in its place.
 */
export function putPicture(card: Konva.Group & NodeFields, place: PicturePlace): CardPicture {
  const { x, y, width, height } = place;
  const image = new Konva.Image({ x, y, width, height, image: placeholderPicture(), listening: false });
  const picture: CardPicture = Object.assign(image, {
    vdId: '',
    vdType: '',
    vdLodQuality: 'placeholder' as const,
    place,
    looks: new WeakMap<Picture, Look>(),
    vdPictures: {
      picture: () => lookOf(picture).source,
      fullSize: () => originalSize(picture),
      element: () => elementOf(picture),
      showElement(_: CanvasNode, element: Picture) {
        if (!picture.looks.has(element)) picture.looks.set(element, lookOf(picture));
        picture.image(element);
      },
      read: (_: CanvasNode, pixels: number) => readHandedOn(picture, pixels),
    },
  });
  picture.sceneFunc((context) => draw(context._context, picture));
  card.add(picture);
  onCards.set(card, [...cardPictures(card), picture]);
  followed.set(picture, lookOf(picture));
  return picture;
}

/** The pictures that were put on a card, in their order. One that is destroyed is there no more. */
export function cardPictures(card: CanvasNode): readonly CardPicture[] {
  return onCards.get(card)?.filter(({ parent }) => parent) ?? NONE;
}

/** Nodes, and all pictures on their cards. */
export function withCardPictures(nodes: readonly CanvasNode[]): CanvasNode[] {
  return nodes.flatMap((node) => [node, ...cardPictures(node)]);
}

/**
 * Leads from a picture as it is stored, 1 wide and 1 high, to where its card shows it, in the card's units; its inverse leads
 * from a press on the card to the same spot of the picture, however that is turned. Undefined while it is not there.
 */
export function pictureTransform(picture: CardPicture): Konva.Transform | undefined {
  const element = elementOf(picture);
  if (!element || element._vdCanvasPlaceholder) return undefined;
  const turned = turnedOf(picture, element);
  const size = pictureSize(element);
  return laidDown(placeBox(picture), size, turned, scaleIn(picture, turnedSize(size, turned.rotation)));
}

function turnedOf(picture: CardPicture, element: Picture): MediaTransform {
  const [then, now] = [picture.looks.get(element), lookOf(picture)];
  return then && then.source !== now.source ? then.turned : now.turned;
}

/** How many times longer the whole picture is than its place, as far as its size is known: what stands over counts, too. */
export function overhang(picture: CardPicture): number {
  const { inside } = picture.place;
  if (inside) return inside.times();
  const element = elementOf(picture);
  const size = element && !element._vdCanvasPlaceholder ? naturalSize(element) : originalSize(picture);
  if (!size.width || !size.height) return 1;
  const seen = turnedSize(size, lookOf(picture).turned.rotation);
  const place = placeBox(picture);
  return (scaleIn(picture, seen) * Math.max(seen.width, seen.height)) / Math.max(place.width, place.height);
}

/** Pictures on cards follow their nodes before anything is saved. */
export function startCardPictures(): void {
  followMutations('pictures', () => {
    for (const card of canvasNodes()) for (const picture of cardPictures(card)) follow(picture, card);
  });
}

function follow(picture: CardPicture, card: CanvasNode): void {
  const { shows, keep } = picture.place;
  const shown = shows();
  const node = presentNode(shown?.nodeId);
  const src = mediaNodeSource(node);
  if (shown && src && (src !== shown.src || !areSame(mediaNodeTransform(node), shown.turned)))
    keep?.(seenPicture(node));

  const [before, now] = [followed.get(picture), lookOf(picture)];
  followed.set(picture, now);
  if (before?.source !== now.source) {
    // Until the new one is there, the earlier one stays, unless it is a matter of another node. What is on its way is not wanted.
    const kept = before?.nodeId === now.nodeId && now.source ? elementOf(picture) : undefined;
    showTexture(picture, kept ?? placeholderPicture(), 'placeholder');
  } else if (!areSame(before.turned, now.turned) && card.getStage()) {
    redrawNodes([card]);
  }
}

/** What a node shows now, for whoever shows it, too. */
export function seenPicture(node: CanvasNode | undefined): SeenPicture {
  const turned = mediaNodeTransform(node);
  return { src: mediaNodeSource(node), turned: isUpright(turned) ? undefined : turned };
}

function lookOf({ place }: CardPicture): Look {
  const shown = place.shows();
  const nodeId = shown?.nodeId ?? '';
  const node = presentNode(nodeId);
  if (node && handsOn(node)) return { nodeId, source: `made ${nodeId} ${mediaOutputCacheKey(node)}`, turned: UPRIGHT };
  const { src = '', turned = UPRIGHT } = node && mediaNodeSource(node) ? seenPicture(node) : (shown ?? {});
  return { nodeId, source: src, turned };
}

function handsOn(node: CanvasNode): boolean {
  return !!picturesOf(node)?.handedOn?.(node);
}

/** Of a node that hands on another picture than its own. */
function readHandedOn({ place }: CardPicture, pixels: number): Promise<Picture> | undefined {
  const node = presentNode(place.shows()?.nodeId);
  if (!node || !handsOn(node)) return undefined;
  const output = mediaOutputDataURL(node, Number.isFinite(pixels) ? pixels : 0);
  return output.then(async (address) => {
    const { picture, full } = await loadReduced(address, pixels);
    // It was made no larger than this: nobody knows how much more there is.
    if (Math.max(full.width, full.height) >= pixels) picture._vdNaturalWidth = picture._vdNaturalHeight = undefined;
    return picture;
  });
}

/** Nothing is read for it: no picture on a card is sharper than a thumbnail unless its node knows that there is more. */
function originalSize({ place }: CardPicture): Size {
  const node = presentNode(place.shows()?.nodeId);
  const size = node && !handsOn(node) ? picturesOf(node)?.fullSize?.(node) : undefined;
  return size ?? { width: 0, height: 0 };
}

function elementOf(picture: CardPicture): Picture | undefined {
  const element = picture.image();
  return isPicture(element) ? element : undefined;
}

function placeBox(picture: CardPicture): Box {
  return { ...picture.position(), ...picture.size() };
}

/** How wide a picture on a card is for its height, as the user sees it; undefined while nobody knows. */
export function shapeOnCard(picture: CardPicture): number | undefined {
  const element = elementOf(picture);
  const isThere = element && !element._vdCanvasPlaceholder;
  const size = isThere ? pictureSize(element) : originalSize(picture);
  if (!size.width || !size.height) return undefined;
  const seen = turnedSize(size, isThere ? turnedOf(picture, element).rotation : lookOf(picture).turned.rotation);
  return seen.width / seen.height;
}

function scaleIn(picture: CardPicture, whole: Size): number {
  const seen = cutToShape(whole, picture.place.cutTo?.());
  const scales = [picture.width() / seen.width, picture.height() / seen.height];
  return picture.place.fit === 'cover' ? Math.max(...scales) : Math.min(...scales);
}

function areSame(one: MediaTransform = UPRIGHT, other: MediaTransform = UPRIGHT): boolean {
  return one.rotation === other.rotation && one.flipX === other.flipX && one.flipY === other.flipY;
}

function draw(pen: CanvasRenderingContext2D, picture: CardPicture): void {
  const element = elementOf(picture);
  if (!element || element === placeholderPicture()) return;
  const box = placeBox(picture);
  const seen = picture.place.seen?.() ?? box;
  pen.save();
  endWithPixels(pen, box);
  pen.translate(-box.x, -box.y);
  const frame = frameOf(picture, element);
  pen.beginPath();
  pen.roundRect(frame.x, frame.y, frame.width, frame.height, picture.place.cornerRadius ?? 0);
  pen.clip();
  pen.beginPath();
  pen.rect(seen.x, seen.y, seen.width, seen.height);
  pen.clip();
  const transform = pictureTransform(picture);
  if (transform && picture.place.inside) {
    picture.place.inside.paint(pen, element, turnedOf(picture, element));
  } else if (transform) {
    const [a, b, c, d, e, f] = transform.getMatrix() as [number, number, number, number, number, number];
    pen.transform(a, b, c, d, e, f);
    const now = pen.getTransform();
    drawPicture(pen, element, { x: 0, y: 0, width: 1, height: 1 }, Math.hypot(now.a, now.b));
  } else {
    drawSign(pen, element, box, seen);
  }
  pen.restore();
}

/** What has the round corners: the place, or the picture where it leaves room beside itself. */
function frameOf(picture: CardPicture, element: Picture): Box {
  const box = placeBox(picture);
  const { fit, cornerRadius, inside } = picture.place;
  if (fit === 'cover' || !cornerRadius || inside || element._vdCanvasPlaceholder) return box;
  const size = turnedSize(pictureSize(element), turnedOf(picture, element).rotation);
  const scale = scaleIn(picture, size);
  const [width, height] = [size.width * scale, size.height * scale];
  return { x: box.x + (box.width - width) / 2, y: box.y + (box.height - height) / 2, width, height };
}

/** Why there is no picture stands in the middle of what is seen of its place. */
function drawSign(pen: CanvasRenderingContext2D, sign: Picture, box: Box, seen: Box): void {
  const { width, height } = pictureSize(sign);
  const scale = box.height / height;
  const [x, y] = [seen.x + (seen.width - width * scale) / 2, seen.y + (seen.height - height * scale) / 2];
  pen.drawImage(sign, x, y, width * scale, height * scale);
}
