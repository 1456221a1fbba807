import type { EdgeRecord } from '../../contract/canvas-state';
import { failureText } from '../../contract/plain';
import { type Taken, withTaken } from '../stage/history/taken-places';
import { canConnect, resolvePort } from './core';

/** What the graph knows of a node. */
interface GraphNode {
  id: string;
  type: string;
}

/** What everyone may ask of a graph. */
export interface Graph {
  readonly nodes: ReadonlyMap<string, Readonly<GraphNode>>;
  /** In the order of drawing, hit testing and saving. */
  readonly edges: ReadonlyMap<string, Readonly<EdgeRecord>>;
  /** Ids of the edges that start at a node, by the node's id. */
  readonly outgoing: ReadonlyMap<string, ReadonlySet<string>>;
  /** Ids of the edges that end at a node, by the node's id. */
  readonly incoming: ReadonlyMap<string, ReadonlySet<string>>;
  /** How many edges end at an input port. */
  inputCount(nodeId: string, portId?: string): number;
  /** Whether an edge between the two would close a directed cycle. */
  wouldCreateCycle(fromId: string, toId: string): boolean;
  /** The edges that start or end at a node, in store order. */
  edgesFor(nodeId: string): EdgeRecord[];
  /** The edges as they are saved. */
  serialize(): EdgeRecord[];
}

/**
 * The authority on the edges of one canvas. Every edge passes the checks of `addEdge`, so each one
 * joins two known nodes on ports of the same type, none closes a cycle, and no two are the same.
 */
export class GraphStore implements Graph {
  readonly nodes = new Map<string, GraphNode>();
  readonly edges = new Map<string, EdgeRecord>();
  readonly outgoing = new Map<string, Set<string>>();
  readonly incoming = new Map<string, Set<string>>();
  /** Edges into each input port that has any, by node and port. */
  readonly inputCounts = new Map<string, number>();

  addNode(node: GraphNode | null | undefined): string {
    if (!node?.id) throw new Error('节点缺少 id');
    if (this.nodes.has(node.id)) throw new Error(`节点 id 重复：${node.id}`);
    this.nodes.set(node.id, { ...node });
    this.outgoing.set(node.id, new Set());
    this.incoming.set(node.id, new Set());
    return node.id;
  }

  /** Takes over the canvas's nodes. It follows every lasting change, so it walks the list once and copies nothing known. */
  syncNodes(records: Iterable<Partial<GraphNode>>): void {
    const present = new Set<string>();
    for (const { id, type } of records) {
      if (!id || !type) continue;
      present.add(id);
      const known = this.nodes.get(id);
      if (known) known.type = type;
      else this.addNode({ id, type });
    }
    if (present.size === this.nodes.size) return;
    for (const id of this.nodes.keys()) if (!present.has(id)) this.removeNode(id);
  }

  /** Removes a node with its edges; false when it is unknown. */
  removeNode(nodeId: string): boolean {
    if (!this.nodes.delete(nodeId)) return false;
    for (const edges of [this.outgoing, this.incoming]) {
      for (const edgeId of edges.get(nodeId) ?? []) this.removeEdge(edgeId);
    }
    this.outgoing.delete(nodeId);
    this.incoming.delete(nodeId);
    return true;
  }

  inputCount(nodeId: string, portId = ''): number {
    return this.inputCounts.get(inputKey(nodeId, portId)) ?? 0;
  }

  wouldCreateCycle(fromId: string, toId: string): boolean {
    // Most edges begin at a picture, which has no inputs: thousands come back without a search each.
    if (fromId !== toId && !this.incoming.get(fromId)?.size) return false;
    const visited = new Set<string>();
    const open = [toId];
    for (let id = open.pop(); id !== undefined; id = open.pop()) {
      if (id === fromId) return true;
      if (visited.has(id)) continue;
      visited.add(id);
      for (const edge of this.edgesOf(this.outgoing.get(id))) open.push(edge.to);
    }
    return false;
  }

  /** Stores an edge and answers its id; null when the same edge is there already. Throws what speaks against it. */
  addEdge(edge: Partial<EdgeRecord> | null | undefined): string | null {
    if (!edge?.from || !edge.to) throw new Error('连线缺少起点或终点');
    const { from, to } = edge;
    if (from === to) throw new Error('不能连接节点自身');
    const source = this.nodes.get(from);
    const target = this.nodes.get(to);
    if (!source || !target) throw new Error('连线引用了不存在的节点');
    const input = resolvePort(target.type, edge.port, 'in');
    if (!input || !canConnect(source.type, target.type, input.id)) throw new Error('端口类型不兼容');
    if (this.inputCount(to, input.id) >= (input.max ?? 1)) throw new Error('输入端口已满');
    if (this.wouldCreateCycle(from, to)) throw new Error('连接会形成循环');
    if (this.hasEdge(from, to, input.id)) return null;

    // A given id can name another edge in a damaged file; both edges are kept.
    const id = edge.id && !this.edges.has(edge.id) ? edge.id : this.newEdgeId();
    this.edges.set(id, { id, from, to, port: input.id, role: edge.role || 'flow' });
    this.outgoing.get(from)?.add(id);
    this.incoming.get(to)?.add(id);
    this.inputCounts.set(inputKey(to, input.id), this.inputCount(to, input.id) + 1);
    return id;
  }

  /** Removes an edge; false when it is unknown. */
  removeEdge(edgeId: string): boolean {
    const edge = this.edges.get(edgeId);
    if (!edge) return false;
    this.edges.delete(edgeId);
    this.outgoing.get(edge.from)?.delete(edgeId);
    this.incoming.get(edge.to)?.delete(edgeId);
    const count = this.inputCount(edge.to, edge.port) - 1;
    if (count > 0) this.inputCounts.set(inputKey(edge.to, edge.port), count);
    else this.inputCounts.delete(inputKey(edge.to, edge.port));
    return true;
  }

  /** Brings edges that were away back into their places in the order of all, and of those at their ends. */
  putInPlace(returned: readonly Taken<EdgeRecord>[]): void {
    const back = returned.filter(({ item }) => this.edges.has(item.id));
    const staying = this.edges.size - back.length;
    if (back.every(({ place }) => place >= staying)) return;
    const moved = new Set(back.map(({ item }) => item.id));
    const order = withTaken(
      [...this.edges.keys()].filter((id) => !moved.has(id)),
      back.map(({ item, place }) => ({ item: item.id, place })),
    );
    const edges = new Map(this.edges);
    const ends = new Set(back.flatMap(({ item }) => [this.outgoing.get(item.from), this.incoming.get(item.to)]));
    this.edges.clear();
    for (const ids of ends) ids?.clear();
    for (const id of order) {
      const edge = edges.get(id);
      if (!edge) continue;
      this.edges.set(id, edge);
      for (const ids of [this.outgoing.get(edge.from), this.incoming.get(edge.to)]) if (ends.has(ids)) ids?.add(id);
    }
  }

  edgesFor(nodeId: string): EdgeRecord[] {
    return [...this.edges.values()].filter((edge) => edge.from === nodeId || edge.to === nodeId);
  }

  serialize(): EdgeRecord[] {
    return Array.from(this.edges.values(), ({ id, from, to, port, role }) => ({ id, from, to, port, role }));
  }

  /** Replaces all edges; a refused one is skipped. */
  load(edges: Iterable<EdgeRecord>): void {
    this.edges.clear();
    this.inputCounts.clear();
    for (const ids of [...this.outgoing.values(), ...this.incoming.values()]) ids.clear();
    for (const edge of edges) {
      try {
        this.addEdge(edge);
      } catch (refusal) {
        console.warn('[graph] 跳过非法连线', edge, failureText(refusal));
      }
    }
  }

  stats(): { nodes: number; edges: number } {
    return { nodes: this.nodes.size, edges: this.edges.size };
  }

  private hasEdge(from: string, to: string, port: string): boolean {
    // One picture can feed thousands of nodes, or thousands of pictures one node: the other end has few edges then.
    const [few] = [this.outgoing.get(from), this.incoming.get(to)].sort((a, b) => (a?.size ?? 0) - (b?.size ?? 0));
    return [...this.edgesOf(few)].some((edge) => edge.from === from && edge.to === to && edge.port === port);
  }

  private *edgesOf(ids: Iterable<string> = []): Iterable<EdgeRecord> {
    for (const id of ids) {
      const edge = this.edges.get(id);
      if (edge) yield edge;
    }
  }

  private newEdgeId(): string {
    const time = Date.now().toString(36);
    let number = this.edges.size;
    while (this.edges.has(`edge-${number}-${time}`)) number++;
    return `edge-${number}-${time}`;
  }
}

function inputKey(nodeId: string, portId: string): string {
  return `${nodeId}|${portId}`;
}
