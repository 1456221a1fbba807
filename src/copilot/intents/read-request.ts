import { type Clause, clausesOf } from './clauses';
import { NUMERAL } from './numerals';
import {
  mayOrder,
  mentionsTask,
  type Order,
  onlyDescribes,
  orderBefore,
  ordersIn,
  refusedIn,
  type Task,
} from './orders';
import { leavesOut, namesSome } from './pictures-named';
import { isKept, type Wishes, wishesIn } from './wishes';

/** What a request orders. */
export interface Request extends Order {
  /** The part that orders. */
  clause: string;
  /** All parts that are meant, and those that refuse something. */
  meant: string[];
  refused: string[];
  /** Those that say which pictures are meant. */
  about: string[];
  wishes: Wishes;
  /** What has to stay as it is. */
  keep: string[];
  /** What else is to be changed in the pictures, which no recipe can say. */
  changes: string[];
  /** What else is ordered, to be done afterwards. */
  next: Task[];
}

/** Then what was ordered before is not meant any more. What follows in the same breath is. */
const TAKEN_BACK =
  /^(?:还是)?(?:算了|(?:不用了?|不要了?|别了|先不(?:要|了)?|停下?|停止|取消)(?:吧|啊)?$|等等(?!再)|等一?下(?!再)|先别|别急|(?:打|说|发|点)错|开玩笑)/;
const NEVER_MIND = /^(?:还是)?(?:算了|等等|等一?下|别急)(?:吧|了|啊)?/;
/** What has to come first: what is said next is for later. */
const CONDITION = /^(?:等(?!等|一?下|会)|如果|要是|假如|万一|一旦|若是?)(?!.*(?:可以|方便|有空|行)的话$)/;
/** What has to come first, said afterwards: `等我改完材质`. */
const FIRST = /^等(?!等).*(?:[完好定]|确认|再说).{0,6}$/;
/** A shorter piece before a blank is no part of its own, unless it orders something. */
const SHORTEST = 5;
/** Words that can stand between two orders; who writes more of them tells a story. */
const MOST_JOINTS = 4;
const ASKED_AFTER = /怎么样|如何|好不好|合适|可以|行吗|好吗|多少|多久|要钱|贵/;
/** `图7不要` is of the pictures, and not of what they show. */
const CHANGE = /^(?!(?:[图第]?\d+张?不要|不要[\d、]+)$).*(?:换|改|[加用放摆](?!班|$)|去掉|变|涂|刷|要)/;

/** What a request orders; null when it only tells, asks or refuses, so that nothing may be bought for it. */
export function readRequest(text: string): Request | null {
  const all = clausesOf(text).flatMap(apart);
  const from = all.findLastIndex(({ text: clause }) => TAKEN_BACK.test(clause));
  const parts = all.slice(Math.max(0, from)).map(({ text: said, isQuestion }) => {
    const clause = said.replace(NEVER_MIND, '');
    return { clause, orders: ordersIn(clause, isQuestion), asks: isQuestion || ASKED_AFTER.test(clause) };
  });
  const isRefusedAfter = (place: number, task: Task) =>
    parts.slice(place + 1).some(({ clause }) => refusedIn(clause).includes(task) && !namesSome(clause));
  const isForLater = (place: number) =>
    CONDITION.test(parts[place - 1]?.clause ?? '') || FIRST.test(parts[place + 1]?.clause ?? '');
  const after = (place: number) => {
    const rest = parts.slice(place + 1);
    const next = rest.findIndex((part) => part.orders.length > 0);
    return (next < 0 ? rest : rest.slice(0, next)).map(({ clause }) => clause);
  };
  const orders = parts.flatMap(({ clause, orders: each }, place) =>
    each.flatMap((order) => {
      const seen = orderBefore(order, clause, after(place));
      if (isForLater(place) || isRefusedAfter(place, order.task) || seen === 'told') return [];
      return { ...order, isAsked: order.isAsked || seen === 'unsure', clause };
    }),
  );
  const [order, ...next] = orders;
  if (!order) return null;
  const others = parts.filter((part) => !part.orders.length);
  const refused = others
    .filter(({ clause }) => mentionsTask(clause) && !isStillToDo(clause))
    .map(({ clause }) => clause);
  const told = others.filter(({ clause, asks }) => !asks && !refused.includes(clause)).map(({ clause }) => clause);
  const isOfAnother = (clause: string) =>
    clause !== order.clause && next.some((each) => each.clause === clause && each.task !== order.task);
  const meant = parts.flatMap(({ clause }) => (refused.includes(clause) || isOfAnother(clause) ? [] : clause));
  // Once it is said what is to be done with which ones, others are only spoken of.
  const isAbout = (clause: string) =>
    !namesSome(order.clause) || onlyDescribes(clause) || orders.some((each) => each.clause === clause);
  const keep = told.filter(isKept);
  return {
    ...order,
    isAsked: order.isAsked || others.some(({ asks }) => asks),
    meant,
    refused,
    about: meant.filter(isAbout),
    wishes: wishesIn(meant),
    keep,
    changes: told.filter(
      (clause) => !isKept(clause) && CHANGE.test(clause) && !wishesAnything(clause) && !leavesOut(clause),
    ),
    next: [...new Set(next.map(({ task }) => task))].filter((task) => task !== order.task),
  };
}

/**
 * Who types in a hurry leaves a blank for a comma. It is read as one where the whole orders nothing, though nothing in it speaks
 * against that.
 */
function apart(clause: Clause): Clause[] {
  const { text, pieces, isQuestion } = clause;
  if (isQuestion || !mayOrder(text)) return [clause];
  const two = twoOrders(text);
  if (two) return two.map((part) => ({ text: part, pieces: [part], isQuestion }));
  if (pieces.length < 2 || ordersIn(text).length) return [clause];
  const parts: string[] = [];
  for (const piece of pieces) {
    const before = parts.at(-1) ?? '';
    const isOwn = ordersIn(before).length > 0 || TAKEN_BACK.test(piece);
    if (before && before.length < SHORTEST && !isOwn) parts.splice(-1, 1, before + piece);
    else parts.push(piece);
  }
  return parts.map((part) => ({ text: part, pieces: [part], isQuestion }));
}

/** `提取软装并做成方案册`: what is ordered first, and what is to follow it. Null where there is only one order. */
function twoOrders(text: string): [string, string] | null {
  const joints = [...text.matchAll(/(?<!合)并再?|后再?|再/g)].slice(0, MOST_JOINTS);
  for (const { 0: joint, index } of joints) {
    const [first, next] = [text.slice(0, index), text.slice(index + joint.length)];
    const [one, other] = [ordersIn(first)[0], ordersIn(next)[0]];
    if (one && other && one.task !== other.task) return [first, next];
  }
  return null;
}

/** Whether a request only refuses or stops something: there is nothing to be done, and nothing to be asked. */
export function onlyRefuses(text: string): boolean {
  const clauses = clausesOf(text);
  return (
    clauses.length > 0 &&
    clauses.every(
      ({ text: clause, isQuestion }) => !isQuestion && (TAKEN_BACK.test(clause) || refusedIn(clause).length > 0),
    )
  );
}

/** Whether a request wants the last step taken back: `撤销刚才那步`. What is to be stopped or not done is refused. */
export function wantsUndo(text: string): boolean {
  return /^(?:请|麻烦|帮我|可以|把|刚才那?一?步|上一步)*(?:撤销|撤回|回退|undo)[^怎哪什？?]{0,12}$/i.test(text.trim());
}

/** Whether pictures are wanted beside those that were ordered before: `再来一版侘寂的`. */
export function asksForMore(text: string): boolean {
  return new RegExp(`(?:再|另外|也|多|还要).{0,3}${NUMERAL}(?:版|个版本|[张套种])`).test(text);
}

/**
 * Whether a request only says how pictures are to look that were ordered before, or which of them are not meant: `不对，要新中式的`
 * and `运行，厨房不要`.
 */
export function isCorrection(text: string): boolean {
  const clauses = clausesOf(text).filter(
    ({ text: clause }) => !/^(?:不对|错了|不是这样?|不是)$/.test(clause) && ordersIn(clause)[0]?.task !== 'continue',
  );
  return (
    clauses.some(({ text: clause }) => wishesAnything(clause) || leavesOut(clause)) &&
    clauses.every(
      ({ text: clause, isQuestion }) =>
        !isQuestion && (leavesOut(clause) || (onlyDescribes(clause) && !mentionsTask(clause))),
    )
  );
}

/** Said of the work, and of nothing that is to be seen: `不用问我`, `不要改`, and `客户等着要`. */
const OF_WORK = [
  /^(?:不[要用]?|别)再?(?:问|等|停|管|改动?|变动?|动)[我了吧啊]*$/,
  /^(?:我们?|客户|业主|甲方|老板|领导|图片?|效果|[今明][天早晚]|[早晚]上|[上下中]午|马上|立刻|现在|一会儿?|都|就|还|全部|所有的?|剩下的?|急|等|着|要|得|用|看|快一?[点些]?|交[稿付]?|开会|[跑做出]完|[吧啊])+$/,
];

/** Whether a request wants something else than what is there to be carried out. */
export function asksForChanges({ wishes: { scene, ...wishes }, keep, changes, meant, refused }: Request): boolean {
  // What is ready by now has been changed: `材质改好了，继续`.
  const changed = [...changes.filter((clause) => !clause.endsWith('了')), ...keep];
  const wanted = changed.filter((clause) => !OF_WORK.some((words) => words.test(clause)));
  const isSomeLeftOut = [...meant, ...refused].some(leavesOut);
  return isSomeLeftOut || wanted.length + Object.keys({ ...wishes, ...scene }).length > 0;
}

/** `客厅的没渲` says what is to be done, and refuses nothing. */
function isStillToDo(clause: string): boolean {
  return /(?:还|都|的|^)[没未]有?[^，不别]{0,2}(?:渲|出图|放大|提取|排版)/.test(clause) && namesSome(clause);
}

function wishesAnything(clause: string): boolean {
  const { scene, ...wishes } = wishesIn([clause]);
  return Object.keys({ ...scene, ...wishes }).length > 0;
}
