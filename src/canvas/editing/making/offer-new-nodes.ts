import Konva from 'konva';
import { roomWorkedIn } from '../../graph/connected';
import { graphPortForConnection } from '../../graph/connection-rules';
import type { CanvasNode } from '../../stage/canvas-node';
import { registerCanvasMenu, registerNodeMenu } from '../../stage/menu/menu-offers';
import type { NodeCreation } from '../../stage/node-creation';
import { type NodeKind, nodeKinds } from '../../stage/node-kinds';
import { requireProject } from '../../stage/project-scope';
import { selection } from '../../stage/selection';
import { currentRoom } from '../../stage/state-sections';
import {
  type AddNodeEntry,
  connectMade,
  registerDownstreamNodes,
  registerUpstreamNodes,
} from '../connecting/add-node-menus';
import { activeMediaNode } from '../selection/selected-media';
import { makeNode } from './make-node';

type Creatable = NodeKind & { create: NodeCreation };
type NewNode = Partial<Parameters<typeof makeNode>[1]>;

/** The menus of the canvas, of nodes, and those at the loose ends of edges offer each kind that says how it is made. */
export function offerNewNodes(): void {
  registerCanvasMenu((at) =>
    creatable().map((kind) => {
      const run = () => make(kind, { at, from: selectedFor(kind).filter((source) => takes(kind, source)) });
      const { aim, icon, before, after } = kind.create;
      const label = `${kind.create.label}节点${aim ? `（${aim}）` : ''}`;
      return { section: 'create', id: kind.type, label, icon, before, after, run };
    }),
  );
  registerNodeMenu('all', (node) =>
    creatable()
      .filter(({ create: { besides } }) => besides?.includes(node.vdType))
      .map((kind) => {
        const { icon, before, after } = kind.create;
        const label = labelOf(kind, node);
        const run = () => make(kind, { beside: node, from: meantWith(kind, node) });
        return { section: 'next', id: kind.type, label: `新建${label}节点`, icon, before, after, run };
      }),
  );
  // The new node's port is where the edge was let go.
  registerDownstreamNodes((source, { x, y }) =>
    creatable()
      .filter((kind) => takes(kind, source) && suits(kind, source))
      .map((kind) => {
        // As from the node's own menu: what stands there is made for all that is selected.
        const from = kind.create.besides ? meantWith(kind, source) : [source];
        return entry(kind, { beside: source, from, at: ({ height }) => ({ x, y: y - height / 2 }) });
      }),
  );
  registerUpstreamNodes((target, { x, y }) =>
    creatable()
      .filter((kind) => feeds(kind, target) && suits(kind, target))
      .map((kind) =>
        entry(kind, {
          record: { room: roomWorkedIn(target) },
          at: ({ width, height }) => ({ x: x - width, y: y - height / 2 }),
          made(node) {
            connectMade(`${kind.create.label}节点已创建`, node, target);
            return undefined;
          },
        }),
      ),
  );
}

function entry(kind: Creatable, wanted: NewNode): AddNodeEntry {
  const { icon, section = 'nodes', before, after } = kind.create;
  const label = labelOf(kind, wanted.from?.[0]);
  return { section, id: kind.type, label, icon, before, after, run: () => make(kind, wanted) };
}

/** The selected nodes that a new node gets. */
function selectedFor({ create }: Creatable): CanvasNode[] {
  if (create.isMadeAlone) return [];
  if (create.takesSeveral) return selection().filter((node) => create.suits?.(node) ?? true);
  const only = activeMediaNode();
  return only ? [only] : [];
}

/** What a new node gets that is made from a node's own menu: when that is one of several selected nodes, all are meant. */
function meantWith(kind: Creatable, node: CanvasNode): CanvasNode[] {
  const selected = selection();
  const meant = kind.create.takesSeveral && selected.includes(node) ? selected : [node];
  return meant.filter((each) => suits(kind, each) && takes(kind, each));
}

/** Makes a node as the user has chosen it in a menu. */
async function make(kind: Creatable, wanted: NewNode): Promise<void> {
  const node = await create(kind, wanted);
  const { isOpened } = kind.create;
  if (node && (isOpened === 'fed' ? wanted.from?.length : isOpened)) await kind.open?.(node);
}

/** Makes a node as the menus do, without opening it. Null where there is none of this kind to be made, and where the user has decided otherwise. */
export async function makeOffered(type: string, wanted: NewNode): Promise<CanvasNode | null> {
  const kind = creatable().find((each) => each.type === type);
  return kind ? create(kind, wanted) : null;
}

async function create(kind: Creatable, wanted: NewNode): Promise<CanvasNode | null> {
  const scope = requireProject();
  await scope?.loaded;
  if (!scope?.isOpen()) return null;
  const { record } = kind.create;
  const { from = [] } = wanted;
  const label = labelOf(kind, from[0]);
  const room = String(wanted.record?.room || from[0]?.vdRoom || currentRoom());
  const own = record ? await record(from, room) : {};
  if (!own || !scope.isOpen()) return null;
  return makeNode(kind, {
    message: `已创建${label}节点`,
    ...wanted,
    record: { label, ...wanted.record, ...own },
    step: `创建${label}节点`,
  });
}

function labelOf({ create }: Creatable, source: CanvasNode | undefined): string {
  return (source && create.labelFor?.(source)) ?? create.label;
}

function creatable(): Creatable[] {
  return nodeKinds().filter((kind): kind is Creatable => !!kind.create);
}

function suits({ create }: Creatable, other: CanvasNode): boolean {
  return create.suits?.(other) ?? true;
}

function takes(kind: NodeKind, source: CanvasNode): boolean {
  return graphPortForConnection(source, blank(kind)) !== null;
}

function feeds(kind: NodeKind, target: CanvasNode): boolean {
  return graphPortForConnection(blank(kind), target) !== null;
}

/** Stands for a node that is still to be made, when the rules of connections are asked. */
function blank({ type }: NodeKind): CanvasNode {
  return Object.assign(new Konva.Group(), { vdId: '', vdType: type });
}
