import { NUMERAL, numberOf } from './numerals';

/** Which of the pictures at hand a request speaks of. Without any word of them, all are meant. */
export interface NamedPictures {
  /** By their numbers, from 1; the last one is -1. */
  numbers: number[];
  /** All but these. */
  but: number[];
  isSelected: boolean;
  /** Only the first or the last ones, though not how many: `前几张`. */
  isVague: boolean;
  /** A single one, though not which: `这张`. */
  isOne: boolean;
  /** How many there are to be; 0 when that is not said. */
  count: number;
  rooms: string[];
  butRooms: string[];
  /** How many are to be made, of each or in all; 0 when that is not said. */
  wanted: number;
  isEach: boolean;
}

const ONE_NUMBER = `第?(?:图)?(${NUMERAL})`;
const NO_PICTURE = '(?!\\s*(?:页|层|步|次|版|种|楼|天|套|遍|倍|k|下|起|样|共|[张个]?小时|分|秒|点))';
const LIST = `${ONE_NUMBER}(?:[张个幅号]?(?:[、和跟与]|[到至~-])${ONE_NUMBER})*`;
const NUMBERS = new RegExp(
  `(?<![\\d第])\\d+(?:、\\d+)+(?![\\dk])${NO_PICTURE}|(?:第|图片?|附件)${LIST}${NO_PICTURE}|(?<!\\d)${NUMERAL}号(?:图|照片)?`,
  'g',
);

/** A style that somebody has chosen is no selection: `客户选的奶油风`. */
export const SELECTED = /选中|选择?的(?![^，图张幅个渲]{1,6}[风色])/;
export const A_SINGLE_ONE = /[这那该此]一?[张个幅](?!人|月|星期)|它(?!们)/;

/** `把1-3张渲染` names pictures, `渲染1-3张` says how many. */
const SPAN = new RegExp(`(^|[把将给])(${NUMERAL}[到至~-]${NUMERAL}[张幅])`);

/**
 * What is not meant: `除了客厅`, `别放大第2张`, and the same with the word behind it, as in `客厅先不要`. A `别墅` is meant, and
 * so is what is not to be forgotten: `别漏了主卧`.
 */
const LEFT_OUT: readonly RegExp[] = [
  /(?:除了?|除去|不含|不包括|跳过|而?不是|而非|(?:不用|不要(?!改|变|换|破坏|影响|动.*的)|(?<![识特分区个类级性])别(?=[用再把给渲放提加做出]|动(?!.*的))|不(?=[渲放提加做出]))(?:用|再|把|给|渲染?|放大|提取|放进?|加进?|做|出|动)*)(.+?)(?:以外|之外|外|不渲|不要|不用|$)/,
  /^((?!保持|保留|.{1,6}的(?![图照相效渲那几全都先也就暂不别算晚以下跳除]|第?\d|$)).+?)(?:就|都|先|也|暂时?)?(?:(?:不渲|不放大|不提取|不要|不用|不做|不出|不放|不加|别渲|别放|别做)(?:[了吧啊呢哦染]|渲染|放大|提取|出图|进[去来])*$|不急|先放(?!大)|先等|晚点|以后|下次|别动(?=[了吧啊]?$)|(?<=[张幅号厅卧房室]都?)(?:保持)?不[动变]|除外|以外|之外|不算|跳过|算了)/,
];

/** An order for the rest: `客厅渲过了，把其他的渲一下`. */
const THE_REST = /其[他余]|剩下|(?<![识特分区个类级性])别的/;

/** What others are to look like is no picture to be made: `照着客厅的风格渲染主卧`. */
const MODEL = new RegExp(
  [
    '(?:照着?|按照?|依照|根据|参[考照]|沿用|用)[^，]{1,8}?的(?:风格|感觉|配色|色调|色彩|效果(?!图)|样子|材质|灯光)',
    '(?:和|跟|与|像)[^，渲成出]{1,6}?(?:一样|那样|那种|一致)',
  ].join('|'),
);

/** Where a picture is to stand in a book that has others, too: `第一张做封面`. */
const IN_BOOK = /封面|封底|首页|扉页|放(?:在|到)?(?:第一|最前|最后|开头|前面|后面)/;

/** How many there are, or are wanted; the smaller number of `2-3张`. */
const AMOUNTS = new RegExp(`(${NUMERAL})(?:[到至~-]${NUMERAL})?(个?版|[张套幅])`, 'g');

/** What stands before the number of pictures that are there already. */
const AT_HAND = /(?:这|那|选中的?|选择的?|所有的?|全部的?|全部|共|上面的?|以上|[把将对给用])$/;

export const ROOMS = [
  ...['客厅', '餐厅', '客餐厅', '主卧', '次卧', '卧室', '儿童房', '老人房', '客房', '书房', '厨房', '卫生间', '洗手间'],
  ...['浴室', '玄关', '阳台', '衣帽间', '茶室', '影音室', '门厅', '走廊', '楼梯', '地下室', '露台', '花园'],
];

/**
 * What parts of a request say of pictures: the one that `orders`, those `about` which ones are meant, and all from which some
 * can be left out.
 */
export function picturesNamed(
  { orders, about, all }: { orders: string; about: readonly string[]; all: readonly string[] },
  known: readonly string[],
) {
  const named: NamedPictures = {
    numbers: [],
    but: [],
    isSelected: false,
    isVague: false,
    isOne: false,
    count: 0,
    rooms: [],
    butRooms: [],
    wanted: 0,
    isEach: false,
  };
  const rooms = [...new Set([...known.filter(Boolean), ...ROOMS])].sort((one, other) => other.length - one.length);
  const namesAny = (words = '') => numbersIn(words).length > 0 || roomsIn(words, rooms).length > 0;
  const leftOut = (clause: string) =>
    LEFT_OUT.map((pattern) => pattern.exec(clause) ?? []).find(([, words]) => namesAny(words)) ?? [];
  const isOfRest = THE_REST.test(orders) && !namesAny(orders);
  for (const clause of all) {
    const words = isOfRest ? clause : (leftOut(clause)[1] ?? '');
    named.but.push(...numbersIn(words));
    named.butRooms.push(...roomsIn(words, rooms));
  }
  for (const clause of about) {
    if ((isOfRest && namesAny(clause)) || (clause !== orders && IN_BOOK.test(clause))) continue;
    const meant = clause.replace(leftOut(clause)[0] ?? '', '').replace(MODEL, '');
    readClause(meant.replace(SPAN, '$1第$2'), rooms, named);
  }
  return named;
}

/** Whether a part of a request says which pictures are not meant. */
export function leavesOut(clause: string): boolean {
  return LEFT_OUT.some((pattern) => namesSome(pattern.exec(clause)?.[1] ?? ''));
}

/** Whether a part of a request speaks of some of the pictures, and not of all. */
export function namesSome(clause: string): boolean {
  return numbersIn(clause).length > 0 || roomsIn(clause, ROOMS).length > 0;
}

function readClause(clause: string, rooms: readonly string[], named: NamedPictures): void {
  named.numbers.push(...numbersIn(clause));
  named.rooms.push(...roomsIn(clause, rooms));
  named.isSelected ||= SELECTED.test(clause);
  named.isVague ||= /(?:(?<![之以提目])前|头|最后|倒数|(?<![之以然随])后)面?[那这]?几[张幅个]/.test(clause);
  named.isOne ||= A_SINGLE_ONE.test(clause);
  named.isEach ||= /[每各]一?[张个]?|都再?[出来渲]/.test(clause);
  for (const { 1: numeral = '', index, 2: what } of clause.matchAll(AMOUNTS)) {
    const before = clause.slice(0, index);
    if (/(?:[第、每]|[前后头]面?|最后|倒数)$/.test(before)) continue;
    if (AT_HAND.test(before) && what === '张') named.count ||= numberOf(numeral);
    else {
      named.wanted ||= numberOf(numeral);
      // A version is one of everything.
      named.isEach ||= /[版套]/.test(what ?? '');
    }
  }
}

/** `一二四` are three numbers. */
const RUN_TOGETHER = /(?<=[一二三四五六七八九])(?=[一二三四五六七八九])/g;
/** There are fewer pictures than that. */
const MOST = 99;

/** `倒数第二张` is one, `前三张` and `最后两张` are several. */
const FROM_END = new RegExp(`倒数第(${NUMERAL})[张个幅]?`, 'g');
const AT_FRONT = new RegExp(`(?:(?<![之以提目])前|头)面?[那这]?(?:${NUMERAL}[到至~-])?(${NUMERAL})[张个幅]`, 'g');
const AT_END = new RegExp(`(?:最后|倒数|(?<![之以然随])后)面?[那这]?(${NUMERAL})[张个幅]|最后[那这]?[张幅]`, 'g');

/** `第1、3、5张`, `图2到4`, `3号` and those that are counted from either end. */
function numbersIn(text: string): number[] {
  const [single, front, end] = [FROM_END, AT_FRONT, AT_END].map((pattern) =>
    [...text.matchAll(pattern)].map(([, numeral = '1']) => Math.min(numberOf(numeral), MOST)),
  );
  return [
    ...(front ?? []).flatMap((count) => Array.from({ length: count }, (_, place) => place + 1)),
    ...listedIn(text.replace(FROM_END, '')),
    ...(single ?? []).map((number) => -number),
    ...(end ?? []).flatMap((count) => Array.from({ length: count }, (_, place) => place - count)),
  ];
}

function listedIn(text: string): number[] {
  return [...text.matchAll(NUMBERS)].flatMap(({ 0: match }) => {
    const found: number[] = [];
    let isRange = false;
    for (const [part] of match.replace(RUN_TOGETHER, '、').matchAll(new RegExp(`${NUMERAL}|[到至~-]`, 'g'))) {
      if (/[到至~-]/.test(part)) {
        isRange = true;
        continue;
      }
      const number = numberOf(part);
      const from = isRange ? (found.at(-1) ?? number) + 1 : number;
      if (number > MOST) found.push(number);
      else for (let each = from; each <= number; each += 1) found.push(each);
      isRange = false;
    }
    return found;
  });
}

/** Rooms whose pictures are meant, and not what a picture is to become: `改成书房`. */
function roomsIn(text: string, rooms: readonly string[]): string[] {
  const any = new RegExp(`(?<![成为像])(?:${rooms.map(escaped).join('|')})`, 'g');
  return [...text.matchAll(any)].map(([room]) => room);
}

function escaped(text: string): string {
  return text.replace(/[\\^$.*+?()[\]{}|/-]/g, '\\$&');
}
