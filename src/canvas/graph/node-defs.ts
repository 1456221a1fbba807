/*
 * Tells which ports each stored kind of node has, what type of thing passes through them and how
 * many edges an input takes. The small functions at the end build frozen records, and the tables
 * are put together from them when the module loads. `GraphStore.addEdge` finds the input here by
 * way of the core functions and refuses an edge once its `max` is reached. The order of inputs
 * matters: an edge that names no port lands on the first, which is `structure` for a generator.
 */
import { type InputPort, type NodeDef, PORT, type Port, type PortType } from '../stage/port-types';

const { MEDIA, PARAMS, MATERIAL, LIGHT, SOFT, PAGES, PROMPT } = PORT;

/** The ports of a collapsed group card, which stands in for its members at either end of an edge. */
export const COLLAPSED_PORTS: ReadonlyArray<readonly [id: string, type: PortType]> = Object.freeze([
  ['source', MEDIA],
  ['structure', MEDIA],
  ['style', MEDIA],
  ['image', MEDIA],
  ['reference', MEDIA],
  ['images', MEDIA],
  ['a', MEDIA],
  ['b', MEDIA],
  ['media', MEDIA],
  ['params', PARAMS],
  ['material', MATERIAL],
  ['light', LIGHT],
  ['soft', SOFT],
  ['prompt', PROMPT],
]);

/** The node kinds of stored projects with their ports. Any other kind brings its own: `graph.ports` of its record. */
export const NODE_DEFS: Readonly<Record<string, NodeDef>> = Object.freeze({
  image: define('图片', [optional('source', MEDIA)], [output('out', MEDIA)]),
  variant: define('生成结果', [], [output('out', MEDIA)]),
  generator: define(
    '图片生成',
    [
      required('structure', MEDIA, 5),
      optional('prompt', PROMPT),
      optional('style', MEDIA),
      optional('params', PARAMS),
      optional('material', MATERIAL),
      optional('light', LIGHT),
    ],
    [output('result', MEDIA)],
  ),
  param: define('参数控制', [], [output('params', PARAMS)]),
  material: define('空间材质', [optional('reference', MEDIA, 4)], [output('material', MATERIAL)]),
  light: define('光影参数', [], [output('light', LIGHT)]),
  tool: define(
    '图像编辑',
    [
      required('image', MEDIA, 4),
      optional('reference', MEDIA),
      optional('params', PARAMS),
      optional('material', MATERIAL),
    ],
    [output('result', MEDIA), output('prompt', PROMPT)],
  ),
  video: define('视频生成', [required('images', MEDIA, 8), optional('params', PARAMS)], [output('video', MEDIA)]),
  panorama: define('360° 全景预览', [required('image', MEDIA)], [output('preview', MEDIA)]),
  soft: define('软装集合', [required('image', MEDIA, 8)], [output('soft', SOFT)]),
  softplant: define(
    '软装植入',
    [required('source', MEDIA), optional('product', MEDIA, 8), optional('params', PARAMS)],
    [output('result', MEDIA)],
  ),
  layout: define(
    '版式输出',
    [optional('media', MEDIA, Infinity), optional('soft', SOFT, Infinity)],
    [output('pages', PAGES)],
  ),
  collapsed: define(
    'Collapsed group',
    COLLAPSED_PORTS.map(([id, type]) => ({ id, type, max: Infinity })),
    COLLAPSED_PORTS.map(([id, type]) => output(id, type)),
  ),
  compare: define('图像对比', [required('a', MEDIA), required('b', MEDIA)], []),
  note: define('便签', [], []),
  error: define('失败结果', [], []),
});

/**
 * Freezing reaches one level deep, so the two lists are frozen along with the record that holds
 * them.
 */
function define(title: string, inputs: InputPort[], outputs: Port[]): NodeDef {
  return Object.freeze({ title, inputs: Object.freeze(inputs), outputs: Object.freeze(outputs) });
}

/**
 * `addEdge` itself does not look at `required`; it reads `max`, so with 5 the sixth edge is
 * refused.
 */
function required(id: string, type: PortType, max = 1): InputPort {
  return Object.freeze({ id, type, required: true, max });
}

/**
 * Without a `max` the input takes a single edge. `Infinity` keeps it open, as no count reaches it.
 */
function optional(id: string, type: PortType, max = 1): InputPort {
  return Object.freeze({ id, type, required: false, max });
}

/**
 * An output has no `max`: edges are counted where they end, so one node can feed any number of
 * others.
 */
function output(id: string, type: PortType): Port {
  return Object.freeze({ id, type });
}
