import './panels.css';
import '../controls/controls.css';
import { isControlIn } from '../../cards/controls';
import { followConnections } from '../../graph/open-graph';
import { followPorts } from '../../graph/ports/port-drawing';
import { followMutations } from '../../stage/after-mutation';
import type { CanvasNode } from '../../stage/canvas-node';
import { followClear } from '../../stage/clearing';
import { MULTI_GLOW_THRESHOLD } from '../../stage/constants';
import { hintKeysBeside } from '../../stage/input/key-hints';
import { nodeKind } from '../../stage/node-kinds';
import { canvasNodes, type NodeEntry, nodes } from '../../stage/node-list';
import { followNodeWork } from '../../stage/node-work/node-work';
import { seenRect } from '../../stage/scene/hand';
import { followVisibility, isCulled } from '../../stage/scene/scene-runtime';
import { followSelection, selection } from '../../stage/selection';
import { mount, wrap } from '../../stage/stage';
import { panelsWorld } from '../../stage/view/panels-world';
import { followView, rafSync, zoom } from '../../stage/view/view';
import { fitDensity } from './density';
import { bringDetailsBack, showByDistance, simplifyFromAfar } from './from-afar';
import { layOverOneAnother } from './levels';
import { leaveOutFarPanels, nearView, refreshShownMarks } from './near-view';
import { type OpenPanel, persistentNodePanels } from './open-panels';
import { takePanelSize } from './panel-node';
import { newPorts, refreshMarks } from './ports';
import { bindKeys, bindPresses } from './presses';
import { renderPanel } from './rendering';

/** How long after something has moved the strip of keys is looked after, in milliseconds. */
const HINTS_AFTER = 160;

/** The nodes whose panels may show something else by now, by their ids. */
const changed = new Set<string>();

/** Selected nodes far from the view, whose panels are made or drawn anew as soon as it comes near. */
let putOff: CanvasNode[] = [];

const layer = document.createElement('div');
let hintsTimer: number | undefined;

/** Shows each node whose kind has a panel as that panel, wherever it is and whatever becomes of it. */
export function startPanels(): void {
  layer.className = 'node-panels';
  panelsWorld().append(layer);
  followMutations('overlays', (_message, seenOn) => invalidatePersistentPanels(seenOn));
  followConnections(invalidatePersistentPanels);
  followNodeWork((work) => {
    const node = work.node();
    if (node) invalidatePersistentPanels([node]);
  });
  followView('frame', showPanels);
  for (const moment of ['preview', 'settled'] as const) {
    followView(moment, () => {
      leaveOutFarPanels(persistentNodePanels.values());
      if (putOff.some(nearView())) rafSync();
    });
  }
  for (const moment of ['frame', 'settled'] as const) followView(moment, clearHintsSoon);
  // The strip moves with the canvas's edge, and glides aside for a drawer.
  new ResizeObserver(clearHintsSoon).observe(mount());
  wrap().addEventListener('transitionend', ({ propertyName }) => propertyName === 'left' && clearHintsSoon());
  for (const follow of [followVisibility, followClear]) follow(rafSync);
  followPorts(() => refreshShownMarks(persistentNodePanels.values()));
  followZoom(() => refreshShownMarks(persistentNodePanels.values()));
  followView('settled', () => showByDistance([...persistentNodePanels.values()]));
  followSelection(() => {
    markSelected();
    // What is selected comes to the front.
    layOverOneAnother(persistentNodePanels.values());
    // What is pressed on a selected picture comes and goes with it.
    clearHintsSoon();
  });
}

/** While the user drags or a run goes on, every frame asks for it. */
function clearHintsSoon(): void {
  if (hintsTimer !== undefined) return;
  hintsTimer = window.setTimeout(() => {
    hintsTimer = undefined;
    // The places of pictures that are being made lie over it, too.
    hintKeysBeside([...layer.children, ...panelsWorld().children], isControlIn);
  }, HINTS_AFTER);
}

/** Only the zoom changes what is drawn on panels, and a pan nothing but where their common layer is. */
function followZoom(run: () => void): void {
  let scale = zoom();
  followView('preview', () => {
    if (scale !== zoom()) run();
    scale = zoom();
  });
}

/** Something has changed that these nodes' panels show. A change that ends with `afterMutation` need not say so. */
export function invalidatePersistentPanels(of: Iterable<CanvasNode> = canvasNodes()): void {
  for (const node of of) {
    if (!nodeKind(node.vdType)?.panel) continue;
    changed.add(node.vdId);
    takePanelSize(node);
  }
  rafSync();
}

/** What has never been in view has no panel yet, and out of view nothing is drawn anew. */
function showPanels(): void {
  const shown = nodes.filter(({ type }) => nodeKind(type)?.panel);
  closeAllBut(shown);
  const drawn: OpenPanel[] = [];
  const selected = new Set(selection());
  const isNear = nearView();
  putOff = [];
  for (const { id, sceneNode: node } of shown) {
    const known = persistentNodePanels.get(id);
    // Selected nodes are never culled, and all can be selected.
    const isFar = selected.has(node) && !isNear(node);
    if (isFar && (changed.has(id) || !known)) putOff.push(node);
    const isDrawn = !isFar && !isCulled(node) && (changed.has(id) || !known);
    if (!known && !isDrawn) continue;
    const panel = known ?? openPanel(node);
    panel.node = node;
    if (isDrawn) {
      changed.delete(id);
      bringDetailsBack(panel);
      renderPanel(panel);
      drawn.push(panel);
    }
    place(panel);
  }
  layOverOneAnother(persistentNodePanels.values());
  leaveOutFarPanels(persistentNodePanels.values());
  if (!drawn.length) return;
  fitDensity(drawn);
  simplifyFromAfar(drawn);
  drawn.forEach(refreshMarks);
  markSelected();
}

function closeAllBut(shown: readonly NodeEntry[]): void {
  const ids = new Set(shown.map(({ id }) => id));
  for (const [id, { element }] of persistentNodePanels) {
    if (ids.has(id)) continue;
    element.remove();
    persistentNodePanels.delete(id);
  }
}

function openPanel(node: CanvasNode): OpenPanel {
  const element = document.createElement('section');
  element.id = `vd-node-panel-${node.vdId}`;
  element.className = 'vd-node-panel';
  element.dataset.nodeId = node.vdId;
  const ports = newPorts(node);
  element.append(...ports);
  const panel = { node, element, ports };
  bindPresses(panel);
  bindKeys(panel);
  element.addEventListener('focusin', () => {
    // The next press may be a Tab, to the panel beside this one.
    leaveOutFarPanels(persistentNodePanels.values());
    // What has been set up elsewhere meanwhile, such as an engine, is offered as soon as the user works here.
    invalidatePersistentPanels([panel.node]);
  });
  persistentNodePanels.set(node.vdId, panel);
  layer.append(element);
  return panel;
}

function place(panel: OpenPanel): void {
  const { x, y } = seenRect(panel.node);
  const at = `translate(${x}px, ${y}px)`;
  if (panel.place === at) return;
  panel.place = at;
  panel.element.style.transform = at;
}

function markSelected(): void {
  const selected = new Set(selection());
  layer.classList.toggle('many-selected', selected.size > MULTI_GLOW_THRESHOLD);
  for (const { node, element, ports } of persistentNodePanels.values()) {
    // One word for both would have the browser look for ports in each panel.
    element.classList.toggle('selected-panel', selected.has(node));
    for (const port of ports) port.classList.toggle('on-selected', selected.has(node));
  }
}
