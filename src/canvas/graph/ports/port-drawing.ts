import Konva from 'konva';
import { followersOf } from '../../../contract/followers';
import { PORT_SCREEN_H, PORT_SCREEN_W, SELECT_BLUE } from '../../stage/constants';
import { nodesInHand } from '../../stage/scene/hand';
import { childrenInView, followVisibility } from '../../stage/scene/scene-runtime';
import { followSelection, selection } from '../../stage/selection';
import { followLostDrawing, followScreenRatio, layers, screenRatio } from '../../stage/stage';
import { cssVar } from '../../stage/theme-colors';
import { followView, type Point, rafSync } from '../../stage/view/view';
import { followConnections } from '../open-graph';
import { forgetPortPictures, PORT_PICTURE, type PortLook, portPicture } from './port-pictures';
import { type GraphPort, graphPortHasConnection, graphPorts, isPanel, type PortSide } from './ports';

/** The round ends of smaller ports cannot be seen. From so far away there are thousands, and each picture takes its time. */
const SQUARE = 0.25;

/** At more cards than these nobody sees that the ports come a frame later, which need not draw the cards, too. */
const MANY = 200;

/** Around a port on the frame of a selected card, which has the same colour, in pixels. */
const RING = 1.25;

/** The nodes at which the edge that the user draws can end, with the side of their ports. */
let offered: { nodes: ReadonlySet<GraphPort['node']>; side: PortSide } = { nodes: new Set(), side: 'in' };

const followers = followersOf('the looks of the ports');

/** `run` is called whenever a port may look different: those of panels stand on the page, and follow by themselves. */
export const followPorts = followers.follow;

/** Draws the ports of all cards in view, above everything else on the stage. */
export function startPorts(): void {
  followLostDrawing(forgetPortPictures);
  const sharpen = () => layers().port.getCanvas().setPixelRatio(screenRatio());
  sharpen();
  followScreenRatio(() => {
    sharpen();
    refreshGraphPorts();
  });
  layers().port.add(new Konva.Shape({ name: 'graph-ports', listening: false, sceneFunc: drawPorts }));
  followConnections(refreshGraphPorts);
  followSelection(drawSoon);
  followView('frame', () => {
    drawAlong();
    followers.tell();
  });
  // Thousands can come into view together: all is done once, by the frame.
  followVisibility(rafSync);
}

function refreshGraphPorts(): void {
  drawSoon();
  followers.tell();
}

function drawSoon(): void {
  const draw = () => void layers().port.batchDraw();
  if (comeLater()) requestAnimationFrame(draw);
  else draw();
}

/** In the frame that shows the cards elsewhere, or the ports would be seen beside them for a moment. */
function drawAlong(): void {
  const { port } = layers();
  if (nodesInHand().size || !comeLater()) port.draw();
  else port.batchDraw();
}

function comeLater(): boolean {
  return childrenInView(false).length > MANY;
}

export function portLook(node: GraphPort['node'], side: PortSide): PortLook {
  const isOffered = side === offered.side && offered.nodes.has(node);
  return { isConnected: graphPortHasConnection(node, side), isOffered };
}

/** Makes the ports on one side of these nodes shine, and no others. */
export function offerPorts(nodes: Iterable<GraphPort['node']> = [], side: PortSide = 'in'): void {
  offered = { nodes: new Set(nodes), side };
  refreshGraphPorts();
}

/** They are as large on the screen at every zoom. */
function drawPorts(context: Konva.Context): void {
  const pen = context._context;
  const ratio = context.canvas.getPixelRatio();
  // To whole pixels of the screen, which are fewer or more than the window's.
  const sharp = (length: number) => Math.round(length * ratio) / ratio;
  const { a: scale, e: left, f: top } = pen.getTransform();
  const { width, height } = pen.canvas;
  const part = { x: -left / scale, y: -top / scale, width: width / scale, height: height / scale };
  const [beside, above] = [(PORT_PICTURE.width - PORT_SCREEN_W) / 2, (PORT_PICTURE.height - PORT_SCREEN_H) / 2];
  // While an edge is drawn, only those at which it can end stand out.
  const framed = new Set(offered.nodes.size ? [] : selection());
  const ring = framed.size ? cssVar('--panel') : '';
  pen.save();
  pen.setTransform(ratio, 0, 0, ratio, 0, 0);
  pen.fillStyle = SELECT_BLUE;
  for (const { node, side, size, ...middle } of graphPorts(part)) {
    if (isPanel(node)) continue;
    const look = portLook(node, side);
    const at = { x: (left + middle.x * scale) / ratio, y: (top + middle.y * scale) / ratio };
    const x = sharp(at.x - (PORT_PICTURE.width / 2) * size);
    const y = sharp(at.y - (PORT_PICTURE.height / 2) * size);
    if (size < SQUARE && !look.isConnected && !look.isOffered) {
      const [width, height] = [Math.ceil(PORT_SCREEN_W * size * ratio) / ratio, sharp(PORT_SCREEN_H * size)];
      pen.fillRect(sharp(x + beside * size), sharp(y + above * size), width, height);
    } else {
      const centre = { x: x + (PORT_PICTURE.width / 2) * size, y: y + (PORT_PICTURE.height / 2) * size };
      if (framed.has(node)) drawRing(pen, centre, size, ring);
      const picture = portPicture(look, size);
      pen.drawImage(picture, x, y, picture.width / screenRatio(), picture.height / screenRatio());
    }
  }
  pen.restore();
}

function drawRing(pen: CanvasRenderingContext2D, { x, y }: Point, size: number, color: string): void {
  const [width, height] = [PORT_SCREEN_W * size + 2 * RING, PORT_SCREEN_H * size + 2 * RING];
  pen.beginPath();
  pen.roundRect(x - width / 2, y - height / 2, width, height, width / 2);
  pen.fillStyle = color;
  pen.fill();
  pen.fillStyle = SELECT_BLUE;
}
