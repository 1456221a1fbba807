/*
 * Makes the card on which the user draws over connected pictures and says what is to change there.
 * The cameras on the node are the shared state: vdSourceId names the picture on show, and
 * shownCamera gives the camera from which strokes, request and result are read. Wires at the image
 * port rebuild the list, and the buttons change it by way of the drawing, the prompt menu and the
 * saving. read and write carry this state from and to the stored record, while cameras and
 * handedOn let others use it.
 */
import type { Piece } from '../../canvas/cards/pieces';
import { amount, filled } from '../../canvas/cards/record-fields';
import { sourcesAt } from '../../canvas/graph/connected';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { newCount, outcomeOf } from '../../canvas/stage/node-work/work-outcome';
import { say } from '../../canvas/stage/say';
import { redrawAround } from '../../canvas/stage/scene/redrawing-nodes';
import { takeTextures } from '../../canvas/stage/textures/taking-over';
import { isRecord } from '../../contract/plain';
import { canContinueMark } from '../../generation/results/continue-mark';
import { buttonRow, cardButton } from '../card/buttons';
import { MARGIN } from '../card/measures';
import { clearDrawing, dropLastStroke } from '../drawing/drawing';
import type { DrawOp } from '../drawing/shapes';
import { sourceOf } from '../tool-source';
import type { Drawing, Tool } from '../tools';
import {
  cameraRecord,
  camerasNow,
  isMarked,
  leftOn,
  type MarkedCamera,
  type MarkNode,
  type Marks,
  MOST_CAMERAS,
  shownCamera,
  storedMarks,
  withCameras,
  withoutCameras,
} from './cameras';
import { handedOnPicture } from './marked-picture';
import { showMarkPromptMenu } from './prompt-menu';
import { markPromptShortLabel } from './requests';
import { saveInlineMarkup } from './saving';

/**
 * The order is that of the buttons, and the first pen is the one lit while none has been chosen.
 */
export const MARK_PENS = [
  ['pen', '画笔'],
  ['rect', '矩形'],
  ['arrow', '箭头'],
] as const satisfies readonly (readonly [DrawOp['type'], string])[];

export const markDrawing: Drawing<Marks> = {
  pens: MARK_PENS.map(([pen]) => pen),
  // With no picture on show there are no strokes, which also turns 撤销 and 清空 off.
  read: (mark) => shownCamera(mark)?.ops ?? [],
  change: (mark, change, on) =>
    withCameras(mark, (camera) => ({ ...camera, ops: change(camera.ops, camera.sourceId) }), on),
  leftOn,
};

/** The user marks on up to four pictures of a room what is to change there, and says how. */
export const markTool: Tool<Marks> = {
  kind: 'mark',
  label: '标记',
  subtitle: '画笔、矩形、箭头',
  icon: 'mark',
  offered: { island: { section: 'edit' }, when: (source) => !canContinueMark(source) },
  layout: { top: 78, rows: 58, tail: 39 },
  read(record) {
    const marks = storedMarks(record);
    // The stored index counts only where the stored source is none of the cameras. With cameras 甲
    // and 乙, activeCamera 1 and a source that is neither, 乙 is shown; without a usable index it is
    // the first.
    const isShown = marks.vdMarkCameras.some(({ sourceId }) => sourceId === record.source);
    const active = marks.vdMarkCameras[amount(record.activeCamera) ?? 0];
    return { ...marks, ...(!isShown && active && { vdSourceId: active.sourceId }) };
  },
  write(mark) {
    // What belongs to the shown camera is also written on its own, beside the list. indexOf
    // compares by identity, so shownCamera has to give an element of this very list for
    // activeCamera to be right.
    const shown = shownCamera(mark);
    return {
      inlineOps: shown?.ops ?? [],
      markCameras: mark.vdMarkCameras.map(cameraRecord),
      sharedPrompt: mark.vdMarkSharedPrompt,
      activeCamera: shown ? mark.vdMarkCameras.indexOf(shown) : 0,
      ...(shown?.result && { result: shown.result }),
      ...(mark.vdMarksKept.length > 0 && { keptMarks: mark.vdMarksKept.map(cameraRecord) }),
    };
  },
  remapIds({ markCameras, keptMarks }, newId) {
    // Where ids are renewed, marks have to follow their pictures. Entries that are no records pass
    // through as they are, and the other fields of a camera are kept.
    const remapped = (cameras: unknown) =>
      Array.isArray(cameras) &&
      cameras.map((camera) => (isRecord(camera) ? { ...camera, sourceId: newId(camera.sourceId) } : camera));
    return filled({ markCameras: remapped(markCameras), keptMarks: remapped(keptMarks) });
  },
  detail(mark) {
    const { vdMarkCameras: cameras } = mark;
    // Pictures with words of their own still count as shared. Of three cameras, one plain, one
    // with an addition and one independent, the line says 共用 2 · 补充 1 · 独立 1.
    const own = cameras.filter(({ own, scope }) => own.mode !== 'none' && scope !== 'independent').length;
    const independent = cameras.filter(({ scope }) => scope === 'independent').length;
    return `共用 ${cameras.length - independent} · 补充 ${own} · 独立 ${independent}`;
  },
  face: (mark, y) => [...cameraTabs(mark), ...penButtons(mark, y), ...requestButtons(mark, y + 33)],
  footer: () => '共用要求自动应用；本机位补充优先',
  drawing: markDrawing,
  inputAdded(mark, { port }) {
    if (port === 'image') Object.assign(mark, camerasNow(mark));
  },
  inputRemoved(mark, { port }) {
    if (port !== 'image') return undefined;
    // Taken before the assignment below replaces these fields, so that putBack can restore the
    // marks along with the picture on show.
    const { vdMarkCameras, vdMarksKept, vdSourceId } = mark;
    Object.assign(mark, sourcesAt(mark, 'image').length ? camerasNow(mark) : withoutCameras(mark));
    return { putBack: (again) => Object.assign(again, { vdMarkCameras, vdMarksKept, vdSourceId }) };
  },
  cameras: ({ vdMarkCameras }) => vdMarkCameras.map(({ sourceId }) => sourceId),
  handedOn: handedOnPicture,
  // One marked picture is enough; the empty text stands for nothing to wait for.
  awaits: ({ vdMarkCameras }) => (vdMarkCameras.some(isMarked) ? '' : '请先在标记节点完成标记并保存'),
  step: async ({ vdId }) => outcomeOf({ ...newCount(), made: [vdId] }, '标记结果已确认'),
};

/** Shows another of the connected pictures, with its marks. */
function switchMarkCamera(mark: MarkNode, index: number): void {
  const camera = mark.vdMarkCameras[index];
  if (!camera) {
    say('这个机位还没有连接图片', true);
    return;
  }
  redrawAround([mark], () => {
    mark.vdSourceId = camera.sourceId;
  });
  afterMutation(undefined, [mark]);
  // Asked only now that vdSourceId has changed, so that the textures come from the picture newly
  // on show.
  const source = sourceOf(mark);
  if (source) takeTextures([source], [mark]);
}

function cameraTabs(mark: MarkNode): Piece[] {
  const { vdMarkCameras: cameras } = mark;
  // Places without a picture get a faint tab, too; pressing one ends in the message of
  // switchMarkCamera.
  const tabs = Array.from({ length: MOST_CAMERAS }, (_, place) => {
    const camera = cameras[place];
    return {
      text: camera ? `机位 ${place + 1}${signOf(camera)}` : `+ 机位 ${place + 1}`,
      isOn: !!camera && camera.sourceId === mark.vdSourceId,
      isFaint: !camera,
      press: () => switchMarkCamera(mark, place),
    };
  });
  const count = `已连接 ${cameras.length}/${MOST_CAMERAS}`;
  return [
    ...buttonRow({ x: MARGIN, y: 50, width: 68, height: 20, gap: 6 }, tabs),
    { x: 310, y: 55, width: 108, height: 13, text: count, tone: 'faint', align: 'right' },
  ];
}

/** Whether a picture has a request of its own. */
function signOf({ own, scope }: MarkedCamera): string {
  // Comes first because an independent picture is labelled so even if it has no words of its own.
  if (scope === 'independent') return ' · 独';
  return own.mode === 'none' ? '' : ' · 补';
}

function penButtons(mark: MarkNode, y: number): Piece[] {
  const isEmpty = markDrawing.read(mark).length === 0;
  const pens = MARK_PENS.map(([pen, text]) => ({
    text,
    isOn: pen === (mark.vdInlineTool || MARK_PENS[0][0]),
    press: () =>
      redrawAround([mark], () => {
        mark.vdInlineTool = pen;
      }),
  }));
  return buttonRow({ x: MARGIN, y, width: 61, height: 25, gap: 8 }, [
    ...pens,
    { text: '撤销', isOff: isEmpty, press: () => dropLastStroke(mark, markDrawing) },
    { text: '清空', isOff: isEmpty, press: () => clearDrawing(mark, markDrawing) },
    { text: '保存', isMain: true, press: () => saveInlineMarkup(mark) },
  ]);
}

function requestButtons(mark: MarkNode, y: number): Piece[] {
  const [shared, camera] = [mark.vdMarkSharedPrompt, shownCamera(mark)];
  const own = `${camera?.scope === 'independent' ? '独立' : '本机位'} · ${camera ? markPromptShortLabel(camera.own) : '无'}`;
  // The buttons are 25 high, so the menu opens 4 below them, in coordinates of the card.
  const below = (x: number) => ({ x, y: y + 29 });
  return [
    ...cardButton({
      x: MARGIN,
      y,
      width: 216,
      height: 25,
      text: `共用 · ${markPromptShortLabel(shared)}`,
      press: () => showMarkPromptMenu(mark, below(MARGIN), 'shared'),
    }),
    ...cardButton({
      x: 236,
      y,
      width: 182,
      height: 25,
      text: own,
      isOff: !camera,
      press: () => showMarkPromptMenu(mark, below(236), 'local'),
    }),
  ];
}
