import type { Clause, Look, Places } from './clause';
import { BY_TEXT } from './elsewhere';
import { names, type Request } from './read-request';
import { ROOMS } from './vocabulary';

/** A picture that a request can be about. */
export interface PictureAtHand {
  id: string;
  room: string;
  label?: string;
}

/** What a request has done, and with which pictures. */
export interface OrderFor<Picture> {
  request: Request;
  pictures: Picture[];
  /** How many results each of them is to have. */
  each: number;
  /** A room that was named, though nothing says which of the pictures show it; empty for none. */
  unknownRoom: string;
}

/** Why a request cannot become a plan. */
export interface Unclear {
  error: string;
  /** For the user. */
  text: string;
}

/** So many pictures a conversation can be about. */
export const MOST_PICTURES = 24;
/** What a generator makes of one picture in a run. */
const MOST_OF_EACH = 4;

const BY_HAND: Unclear = {
  error: '需要人工操作',
  text: '标记和局部重绘需要先指定区域，不能在未提供标记的情况下自动完成。请使用标记节点完成区域后再让我继续运行。',
};
export const NO_PICTURES: Unclear = {
  error: '没有图片上下文',
  text: '当前没有锁定图片。请先在画布选中图片，或从附件菜单添加。',
};
const UNEVEN: Unclear = {
  error: '要求不一致',
  text: '一次计划里，每张图片的风格、时段和张数都一样。请先说其中一部分，完成后再出其余的。',
};
const NO_TASK: Unclear = {
  error: '任务不明确',
  text: '要对图片做什么？可以说「渲染」「放大」「提取软装」或「做成方案册」。',
};

export function isUnclear(answer: object): answer is Unclear {
  return 'error' in answer;
}

/**
 * What a request orders for the pictures at hand. `selectedIds` are the pictures selected on the canvas, in their order, and
 * `plannedIds` those for which the same was planned before: `其他的也渲一下` is of the others. `numbered` are those whose numbers the
 * user sees.
 */
export function orderFor<Picture extends PictureAtHand>(
  request: Request,
  atHand: readonly Picture[],
  selectedIds: readonly string[],
  plannedIds: readonly string[] = [],
  numbered: readonly PictureAtHand[] = atHand,
): OrderFor<Picture> | Unclear {
  const { task, orders, parts, isHalf } = request;
  if (task === 'mark') return BY_HAND;
  // A book can be made of furnishing lists alone.
  if (task === 'run' || (task === 'layout' && !atHand.length))
    return { request, pictures: [], each: 1, unknownRoom: '' };
  const isDrawn = task === 'render' && !orders.some(({ signs }) => /渲/.test(signs));
  const rooms = isDrawn ? orders.flatMap(({ meant }) => meant.rooms) : [];
  // `画一张茶室的效果图`
  const undrawn = rooms.find((room) => !atHand.some((picture) => isIn(picture, room)));
  if (undrawn && (!atHand.length || tellRooms(atHand))) {
    return {
      error: '没有图片上下文',
      text: `我只能照着图片出图，附件中没有「${undrawn}」的图片。要凭文字出图，${BY_TEXT}`,
    };
  }
  if (!atHand.length) return NO_PICTURES;
  // Once it is said what is to be done with which ones, others are only spoken of.
  const isNamed = orders.some(({ signs, meant, count }) => names(meant) || /全/.test(signs) || count > 1);
  const isOne = orders.some(({ count }) => count === 1);
  // `客厅很好看，渲染厨房`
  const isRemark = ({ signs }: Clause) => /[过了未障人误]/.test(signs) && !/要/.test(signs);
  const about = parts.filter(
    (part) =>
      orders.includes(part) ||
      (isNamed ? !part.unheard && !isRemark(part) : !part.unheard || task === 'render' || isOne),
  );
  const pictures = picturesOf(about, request, atHand, { selectedIds, plannedIds });
  if (isUnclear(pictures)) return pictures;
  if (
    isHalf &&
    !parts.some(
      ({ signs, text }) => /[貌数再]/.test(signs) || (/房的?图|[号这]的图/.test(signs) && text.includes('效果图')),
    )
  )
    return NO_TASK;
  // `要傍晚，书房别傍晚`
  const isOtherwise = parts.some(({ meant, unwanted }) => names(meant) && unwanted.some((look) => request.looks[look]));
  if (isOtherwise || isTwofold(about, request.said)) return UNEVEN;
  const each = task === 'render' ? eachOf(about, pictures, atHand, numbered) : 1;
  if (typeof each !== 'number') return each;
  // `这几张客厅` says it with the room.
  const isTold = atHand.length === 1 || tellRooms(atHand) || about.some(({ signs }) => /[这号选果]/.test(signs));
  const texts = about.map(({ text }) => text);
  const isUnknown = (room: string) => !isTold || (!tellRooms(atHand) && isListed(room, texts));
  const unknownRoom = about.flatMap(({ meant }) => meant.rooms).find(isUnknown) ?? '';
  return { request, pictures, each, unknownRoom };
}

function picturesOf<Picture extends PictureAtHand>(
  about: readonly Clause[],
  { orders, said }: Request,
  atHand: readonly Picture[],
  { selectedIds, plannedIds }: Record<'selectedIds' | 'plannedIds', readonly string[]>,
): Picture[] | Unclear {
  // `客厅渲过了，把其他的渲一下`
  const isOfNamed = orders.some(({ meant }) => names(meant));
  const isRest =
    orders.some(({ signs, meant }) => /余/.test(signs) && !names(meant)) ||
    // `其他的，渲染`
    (!isOfNamed && about.some(({ signs }) => /^余的?够?$/.test(signs)));
  if (isRest && isOfNamed) return UNEVEN;
  const isOfAll = orders.some(({ signs }) => /[余全]/.test(signs));
  const isDone = ({ mood, task, signs }: Clause) =>
    isOfAll && ((mood === 'told' && !!task) || /^[号房的图]+做?了$/.test(signs));
  // `全部渲染，厨房晚点`
  const isPutOff = ({ mood, task, signs, text }: Clause) =>
    mood === 'later' && (!task || task === orders[0]?.task) && !/[换貌]/.test(signs) && !/先[试看]/.test(text);
  // `厨房先不动，渲染`
  const isLeft = ({ signs, text }: Clause) => atHand.length > 1 && /留/.test(signs) && /[动碰]/.test(text);
  const but = joined(
    said.flatMap((part) => [
      part.out,
      ...(isRest || isDone(part) || isPutOff(part) ? [part.meant] : []),
      // `第二张可以，渲染吧` is of that one.
      ...(isOfAll || isLeft(part) ? [part.fine] : []),
    ]),
  );
  const wanted = joined(about.map((part) => part.meant));
  // `客厅改好了，渲染吧`
  const before = isOfAll ? 0 : said.findIndex((part) => orders.includes(part));
  const spokenOf = joined(
    said
      .slice(0, before)
      .flatMap((part) =>
        part.mood === 'refused' || isPutOff(part) ? [] : [part.meant, ...(isLeft(part) ? [] : [part.fine])],
      ),
  );
  const meant = isRest ? joined([]) : names(wanted) ? wanted : spokenOf;
  // `保留吊顶，其余渲成现代风` is of the rest of the room, and `另外一张` or `其他的也渲染` of other pictures.
  const isOfRoom =
    (atHand.length === 1 && !orders.some(({ signs, text }) => /余的?数/.test(signs) || text.includes('也'))) ||
    said.some(({ signs }) => /留/.test(signs));
  // `这张不错，其他的也渲染，书房不要`
  const isBeside = ({ signs, count }: Clause) => atHand.length > 1 && count === 1 && /^[^留]*[这果][^留]*$/.test(signs);
  const isOfUnknown = said.some(
    (part) => !orders.includes(part) && isBeside(part) && !names(part.meant) && !names(part.fine),
  );
  const isUntold = isRest && (isOfUnknown || (!names(but) && !isOfRoom));
  const planned = isUntold ? atHand.filter(({ id }) => plannedIds.includes(id)) : [];
  if (isUntold && (!planned.length || planned.length === atHand.length)) return unclear('不清楚剩下的是哪几张。');
  const isTold = but.rooms.length > 0 || tellRooms(atHand);
  const texts = about.map(({ text }) => text);
  const problem = problemWith({ meant, but, isTold }, atHand, texts);
  if (problem) return problem;
  const selected = selectedIds.flatMap((id) => atHand.find((picture) => picture.id === id) ?? []);
  const isSelected = about.some(({ signs }) => /选/.test(signs));
  if (isSelected && selectedIds.length && !selected.length) {
    return { error: '图片不明确', text: '选中的图片不在附件中。请先点击“已锁定”解除，再选中图片后发送。' };
  }
  const isNamed = meant.numbers.length > 0 || (meant.rooms.length > 0 && isTold);
  const named = isSelected && selected.length ? selected : isNamed ? pickNamed(meant, atHand, texts) : [...atHand];
  const left = [...pick(but, atHand), ...planned];
  const rest = (all: readonly Picture[]) => all.filter((picture) => !left.includes(picture));
  const count = Math.max(...(isRest ? orders : about).map((part) => part.count));
  const pictures = rest(named);
  if (!pictures.length) return unclear('按你的说法没有剩下图片。');
  // `这四张` can be those before one of them is left out.
  if (!count || count === pictures.length || count === named.length || meant.numbers.length) return pictures;
  // A number that differs from how many there are must be that of the selected ones.
  const chosen = selected.filter((picture) => named.includes(picture));
  if (chosen.length === count && left.every((picture) => chosen.includes(picture))) return rest(chosen);
  // `四张都要，主卧出两张`
  if (count === atHand.length && about.some((part) => part.count === count && !names(part.meant))) return UNEVEN;
  if (count === atHand.length) return unclear(`你提到的是 ${count} 张，其中只有 ${pictures.length} 张符合你的说法。`);
  const most = count > MOST_PICTURES ? `一次最多 ${MOST_PICTURES} 张。` : '';
  return {
    error: '图片数量不明确',
    text: `当前附件中有 ${atHand.length} 张图片，但你提到的是 ${count} 张。${most}请重新在画布选中需要的 ${count} 张，或调整附件区后再发送。`,
  };
}

interface Named {
  meant: Places;
  but: Places;
  /** It is known what belongs to which room, or matters. Otherwise a room's name tells no pictures apart. */
  isTold: boolean;
}

/** Why it is not clear which pictures are named. */
function problemWith(
  { meant, but, isTold }: Named,
  atHand: readonly PictureAtHand[],
  texts: readonly string[],
): Unclear | null {
  const missing = [...meant.numbers, ...but.numbers].find((number) => Math.abs(number) > atHand.length || !number);
  if (missing === 0) return unclear('不清楚是哪几张。');
  if (missing) {
    const which = `${missing < 0 ? '倒数' : ''}第 ${Math.abs(missing)} 张`;
    return unclear(`附件中只有 ${atHand.length} 张图片，没有${which}。`);
  }
  if (!isTold) return null;
  const unknown = [...meant.rooms, ...but.rooms].find((room) => !atHand.some((picture) => isIn(picture, room)));
  if (unknown) return unclear(`附件中没有标为「${unknown}」的图片。`);
  // `厨房第一张` can be the first of all, or that of the room.
  const other = meant.numbers.length ? besides(meant, atHand).find((room) => !isListed(room, texts)) : '';
  return other ? unclear(`你提到的编号里没有「${other}」的图片。`) : null;
}

/** `两张夜景，再来一张黄昏` wants two things, unless the one is said to take the place of the other. */
function isTwofold(about: readonly Clause[], said: readonly Clause[]): boolean {
  return about.some((part, place) => {
    const before = about[place - 1];
    if (
      !before ||
      said.slice(said.indexOf(before) + 1, said.indexOf(part) + 1).some(({ signs }) => /误|换|^不/.test(signs))
    )
      return false;
    const isOther = ([look, meaning]: [string, string]) => (before.looks[look as Look] ?? meaning) !== meaning;
    const isOtherAmount = before.wanted > 0 && part.wanted > 0 && before.wanted !== part.wanted;
    return isOtherAmount || Object.entries(part.looks).some(isOther);
  });
}

/** How many results each picture is to have: in one plan they are as many, and all alike. */
function eachOf(
  about: readonly Clause[],
  pictures: readonly PictureAtHand[],
  atHand: readonly PictureAtHand[],
  numbered: readonly PictureAtHand[],
): number | Unclear {
  const wishes = about.map(({ signs, text, meant, wanted, looks }) => {
    const own = pick(meant, atHand).length || (/余/.test(signs) ? pictures.length : 0);
    const isEach = /[各全].*数/.test(signs) || /\d*[个]?[版套]/.test(text);
    const each = wanted > 0 && !isEach ? wanted / (own || pictures.length) : wanted;
    return {
      own,
      each,
      isOfAll: /全/.test(signs) && !own,
      isAlike: /[也都]|一样|同样/.test(text),
      look: JSON.stringify(looks),
    };
  });
  const special = wishes.filter(({ own, each, look }) => own && (each || look !== '{}'));
  const isUneven = special.some(({ each, look }) => each !== special[0]?.each || look !== special[0]?.look);
  const first = wishes.findIndex(({ own }) => own);
  const isOfSome =
    special.length > 0 &&
    (wishes.slice(0, first).some(({ isOfAll }) => isOfAll) ||
      (Math.max(...special.map(({ own }) => own)) < pictures.length &&
        special.length < 2 &&
        !wishes.some(({ isAlike }) => isAlike)));
  if (isUneven || isOfSome || about.some(({ isSeveral }) => isSeveral)) return UNEVEN;
  const each = wishes.findLast((wish) => wish.each)?.each || 1;
  if (each < 0) return { error: '张数不明确', text: '要出几张？请说一个数字，例如「每张出 2 张」。' };
  if (!Number.isInteger(each)) {
    const places = pictures.map(({ id }) => numbered.findIndex((each) => each.id === id) + 1);
    const isNumbered = places.length < numbered.length && places.every(Boolean);
    const which = isNumbered ? `第 ${places.join('、')} 张` : ` ${pictures.length} 张图片`;
    const text = `要从${which}里的哪一张出图？请说明是第几张；要都出，可以说「每张出一张」。`;
    return { error: '图片不明确', text };
  }
  const text = `每张图片一次最多出 ${MOST_OF_EACH} 张，你提到的是 ${each} 张。要出几张？`;
  return each <= MOST_OF_EACH ? each : { error: '张数不明确', text };
}

function joined(all: readonly Places[]): Places {
  return { numbers: all.flatMap(({ numbers }) => numbers), rooms: all.flatMap(({ rooms }) => rooms) };
}

/** By their numbers, as they were named, then by rooms, each once. */
function pick<Picture extends PictureAtHand>({ numbers, rooms }: Places, atHand: readonly Picture[]): Picture[] {
  const numbered = numbers.flatMap((number) => atHand.at(number < 0 ? number : number - 1) ?? []);
  return [...new Set([...numbered, ...atHand.filter((picture) => rooms.some((room) => isIn(picture, room)))])];
}

/** The rooms of which none of the numbered pictures is. */
function besides({ numbers, rooms }: Places, atHand: readonly PictureAtHand[]): string[] {
  const numbered = pick({ numbers, rooms: [] }, atHand);
  return rooms.filter((room) => !numbered.some((each) => isIn(each, room)));
}

/** `第一张和厨房` names a room beside the numbers. */
function isListed(room: string, texts: readonly string[]): boolean {
  const ands = ['和', '跟', '与', '、', '以及', '还有'];
  return texts.some((text) => ands.some((and) => text.includes(and + room) || text.includes(room + and)));
}

export function pickNamed<Picture extends PictureAtHand>(
  meant: Places,
  atHand: readonly Picture[],
  texts: readonly string[],
): Picture[] {
  if (!meant.numbers.length) return pick(meant, atHand);
  const named = pick({ ...meant, rooms: besides(meant, atHand) }, atHand);
  // `前三张里的厨房`
  const isAmong = meant.rooms.length > 0 && texts.some((text) => /[张个幅图][里中当]/.test(text));
  return isAmong ? named.filter((each) => meant.rooms.some((room) => isIn(each, room))) : named;
}

function unclear(what: string): Unclear {
  return { error: '图片不明确', text: `${what}请说明是第几张，或在画布选中需要的图片后再发送。` };
}

/** Whether it is known of any picture what room it shows. */
export function tellRooms(atHand: readonly PictureAtHand[]): boolean {
  return atHand.some((picture) => picture.room || ROOMS.some((room) => isIn(picture, room)));
}

export function isInAny(picture: PictureAtHand | null, rooms: readonly string[]): boolean {
  return !!picture && rooms.some((room) => isIn(picture, room));
}

export function isIn({ room, label = '' }: PictureAtHand, name: string): boolean {
  return `${room} ${label}`.toLowerCase().includes(name) || (name === '卧室' && room.endsWith('卧'));
}
