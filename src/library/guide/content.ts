/*
 * Holds what the guide says and how its nodes are joined, as plain data: cards that become
 * pictures, notes, nodes that work, and the edges between them. The keys of the three tables
 * together form `GuideKey`, by which the edges name both their ends and the layout finds a place
 * for each node. `satisfies` checks the shape of every member and still keeps the exact keys, so a
 * misspelt key in an edge does not compile. `guideLayout` names the keys one by one: a node added
 * here has no place until it is also put into a row there.
 */
import type { NodeRecord } from '../../contract/canvas-state';
import type { GuideCard } from './cards';

// A change here goes with a higher version in assets/guide-project/guide-version.json: without it, nobody who has opened
// the guide before gets to see it.

const INPUT = { structure: '#4a7ba6', plan: '#5b8a5f', sketch: '#7a6aa8' };
/**
 * The badge and the colour that result cards share. Spread into a card, it gives both at once:
 * `out-render` gets the badge 输出｜效果图 and the colour #b0763b, and adds only its own title and
 * lines. A field written after the spread would win over the shared one. `out-plan` and
 * `out-concept` have badges of their own and take just the colour, so a new badge here does not
 * reach them, while a new colour does. `INPUT` holds colours alone, because the badge of an input
 * card names the port or the kind of picture and differs from card to card.
 */
const OUTPUT = { badge: '输出｜效果图', color: '#b0763b' };

/** The pictures, by their keys. */
export const GUIDE_CARDS = {
  cover: {
    badge: '岚筑 VIRDA Studio',
    title: '新手使用说明书',
    lines: [
      '一　画布基础　　二　空间渲染',
      '三　多个机位　　四　出图之后',
      '五　更多节点　　六　开始自己的项目',
      '这里的每个节点都是真的，',
      '看到哪里，就在哪里动手试。',
    ],
  },
  'in-struct': {
    badge: '输入｜结构端口',
    color: INPUT.structure,
    title: '户型图 / 结构图',
    lines: ['这里换成你的现场照片、白模截图或线稿。', '它决定镜头角度、墙体和门窗。', '从右侧端口拖线，连到生成节点。'],
  },
  'out-render': {
    ...OUTPUT,
    title: '生成结果（示意）',
    lines: ['真正的效果图会出现在生成节点右侧，', '并自动连线，看得出它是从哪里来的。', '双击图片可以放大查看和对比。'],
  },
  'in-a': {
    badge: '输入｜结构端口 · 机位 1',
    color: INPUT.structure,
    title: '户型图 A',
    lines: ['第一个角度，例如从客厅看向餐厅。', '每张结构图就是一个机位。', '一个节点最多接 4 个机位。'],
  },
  'in-b': {
    badge: '输入｜结构端口 · 机位 2',
    color: INPUT.structure,
    title: '户型图 B',
    lines: ['第二个角度，例如从餐厅看向客厅。', '连到同一个生成节点，', '材质和风格就会保持一致。'],
  },
  'out-a': {
    ...OUTPUT,
    title: '机位 1 的结果',
    lines: ['每个机位出自己的图。', '想多要几个方案，就把每机位的数量调大。'],
  },
  'out-b': { ...OUTPUT, title: '机位 2 的结果', lines: ['某一张不满意，可以只重绘那一张，', '其他的保持不变。'] },
  'out-soft': {
    ...OUTPUT,
    title: '效果图',
    lines: ['把满意的效果图连到右边的软装节点，', '图里的家具和灯具就能列成清单。'],
  },
  'out-layout': {
    ...OUTPUT,
    title: '效果图',
    lines: ['把要给客户看的效果图连到版式节点。', '多选以后可以一次连过去。'],
  },
  'in-axis': {
    badge: '输入｜俯视轴测图',
    color: INPUT.plan,
    title: '正俯视轴测图',
    lines: ['从正上方看下去的轴测截图或户型图。', '墙线越清楚，彩平图越准。'],
  },
  'out-plan': {
    badge: '输出｜彩平图',
    color: OUTPUT.color,
    title: '彩色平面图（示意）',
    lines: ['带材质和家具的彩色平面，', '可以直接放进汇报文件。'],
  },
  'in-sketch': {
    badge: '输入｜草图 / 户型',
    color: INPUT.sketch,
    title: '手绘草图或户型图',
    lines: ['手绘、照片或户型图都可以。', '这一步只谈感觉，不要求准确。'],
  },
  'out-concept': {
    badge: '输出｜概念氛围图',
    color: OUTPUT.color,
    title: '概念氛围图（示意）',
    lines: ['先和客户确认方向，', '再用空间渲染出正式的图。'],
  },
} satisfies Record<string, GuideCard>;

/** The notes, by their keys. */
export const GUIDE_NOTES = {
  'n-how': {
    title: '怎么读这份说明书',
    text: [
      '【顺序】从上往下一共六个板块。按住空格往上拖动，就到下一块；滚动滚轮可以缩小、放大。',
      '【动手】这里的节点都能用。试坏了也没关系，按 Ctrl+Z 退回来。',
      '【出图】生成节点按张计费，按钮上写着会出几张，按下去才开始。',
      '【恢复】想要一份全新的，就按 Ctrl+A 全选、按 Delete 删除，再从首页打开。',
    ],
  },
  'n-canvas': {
    title: '画布怎么动',
    text: [
      '【缩放】滚动滚轮。',
      '【移动】按住空格拖动，或按住鼠标中键拖动。',
      '【看全】没有选中任何东西时按 Shift+F，整张画布都在眼前；选中以后按，就只看选中的。',
      '【整理】选中几个连着的节点，点左侧工具栏的“自动整理节点”，就按先后关系排好；什么都不选，就整理整张画布。',
    ],
  },
  'n-select': {
    title: '选中与整理',
    text: [
      '【单选】点一下。',
      '【多选】按住 Ctrl 再点，或在空白处拖出一个框。',
      '【全选】Ctrl+A。',
      '【合并】选中几张图片或生成节点后按 Q，收成一张卡片；选中这张卡片再按 Q，原样展开。便签不会收进去。',
      '【对齐】多选后按 ↑ 或 ←。',
    ],
  },
  'n-edit': {
    title: '右键、删除与撤销',
    text: [
      '【右键】点在节点上，是这个节点能做的事；点在空白处，可以新建节点。',
      '【删除】选中后按 Delete。',
      '【复制】Ctrl+D，或按住 Alt 拖动。',
      '【撤销】Ctrl+Z；【重做】Ctrl+Y。',
      '【快捷键】按 ? 看全部。',
    ],
  },
  'n-render': {
    title: '空间渲染 · 核心出图节点',
    text: [
      '把一张空间照片、白模或线稿变成效果图，房间的结构和镜头保持不变。',
      '① 把结构图连到生成节点。',
      '② 在节点上选风格、模型和每机位的数量。第一次建议只出 1 张。',
      '③ 按节点下方的生成按钮。',
      '第一次使用前，先在“设置”里填好引擎的密钥。',
    ],
  },
  'n-conn3': {
    title: '连线 · 三种方式',
    text: [
      '① 从图片右侧的端口拖线，松在另一个节点左侧的端口上。',
      '② 把图片直接拖进生成节点的图片框里。',
      '③ 从端口拖线，松在空白处，在菜单里新建节点，线就已经连好。',
      '【断开】把鼠标停在线上，点旁边的 ×；或按住 Alt，用右键划过连线。',
    ],
  },
  'n-multi': {
    title: '多机位 · 一个节点出多个角度',
    text: [
      '同一个空间的几个角度，连到同一个生成节点，一次出齐。',
      '① 每张结构图是一个机位，最多 4 个。',
      '② 风格参考只接一张，所有机位共用。',
      '③ 出图数量 = 机位数 × 每机位张数，按钮上写着总数。',
    ],
  },
  'n-soft': {
    title: '可能性 A · 软装提取与选品',
    text: [
      '① 把效果图连到软装节点。',
      '② 双击节点，提取图中的家具、灯具和摆件。',
      '③ 给每一件配上真实商品，再导出清单。',
    ],
  },
  'n-layout': {
    title: '可能性 B · 版式输出',
    text: [
      '① 把要汇报的效果图连到版式节点。',
      '② 双击节点，选版式、调顺序、改文字。',
      '③ 导出 PDF、图片或网页，交给客户。',
    ],
  },
  'n-plan': {
    title: '平面表现 · 彩平图',
    text: ['把正俯视的轴测图或户型图，变成带材质和家具的彩色平面图。', '墙体、门窗和家具的位置以你的图为准。'],
  },
  'n-concept': {
    title: '概念效果图 · 前期氛围',
    text: [
      '项目刚开始，只有草图和想法时用它。',
      '它不锁定结构，出来的是氛围和方向；方向定了，再用空间渲染出正式的图。',
    ],
  },
  'n-next': {
    title: '下一步 · 开始你自己的项目',
    text: [
      '① 关掉这个标签，点左上角的“项目”，新建自己的项目。',
      '② 在头像菜单里点“快速上手”，一步一步出第一张图。',
      '③ 调好的配方和工作流存进“资产库”，下个项目直接用。',
    ],
  },
  'n-about': {
    title: '关于这份说明书',
    text: [
      '这份说明书本身就是一个普通项目，可以随便改。',
      '【再打开】首页右下角的书本图标。',
      '【更新】应用带来新版说明书时，会自动换成新的内容；你改过的那一份会另外保留。',
      '【快捷键】随时按 ? 查看。',
    ],
  },
} satisfies Record<string, { title: string; text: readonly string[] }>;

/**
 * One set of names for cards, notes and nodes. A key must stand in one table only: the union would
 * merge two equal ones without an error, and the map of places, which goes by key, would keep one
 * place for both. The prefixes `in-`, `out-`, `n-` and `gen-` help to keep them apart. Renaming a
 * key makes the compiler point to the edges and the layout that use it, but not to `gc-out-layout`
 * in `layout1`, which is a plain string. The edge from `out-layout` to `layout1` and that string
 * have to change together; the test beside this compares them.
 */
export type GuideKey = keyof typeof GUIDE_CARDS | keyof typeof GUIDE_NOTES | keyof typeof GUIDE_NODES;

/** The nodes that work. Who tries one out buys no more than one picture for each camera. */
export const GUIDE_NODES = {
  'gen-core': { type: 'generator', params: { batch: 1 } },
  'gen-multi': { type: 'generator', params: { batch: 1 } },
  soft1: { type: 'soft', soft: {} },
  layout1: { type: 'layout', layout: { items: [{ sourceNodeId: 'gc-out-layout' }] } },
  'gen-plan': { type: 'generator', params: { designMode: 'plan', batch: 1 } },
  'gen-concept': { type: 'generator', params: { designMode: 'concept', batch: 1 } },
} satisfies Record<string, Omit<NodeRecord, 'id'>>;

/** What feeds what, and at which input. Pictures take what they were made by at their only one. */
export const GUIDE_EDGES: readonly (readonly [from: GuideKey, to: GuideKey, port: string])[] = [
  ['in-struct', 'gen-core', 'structure'],
  ['gen-core', 'out-render', 'source'],
  ['in-a', 'gen-multi', 'structure'],
  ['in-b', 'gen-multi', 'structure'],
  ['gen-multi', 'out-a', 'source'],
  ['gen-multi', 'out-b', 'source'],
  ['out-soft', 'soft1', 'image'],
  ['out-layout', 'layout1', 'media'],
  ['in-axis', 'gen-plan', 'structure'],
  ['gen-plan', 'out-plan', 'source'],
  ['in-sketch', 'gen-concept', 'structure'],
  ['gen-concept', 'out-concept', 'source'],
];
