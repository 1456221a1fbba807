import { clausesOf } from './clauses';
import { mentionsTask, type Order, ordersIn, refuses, type Task } from './orders';
import { isKept, type Wishes, wishesIn } from './wishes';

/** What a request orders. */
export interface Request extends Order {
  /** The part that orders. */
  clause: string;
  /** All parts that are meant, and those that refuse something. */
  meant: string[];
  refused: string[];
  wishes: Wishes;
  /** What has to stay as it is. */
  keep: string[];
  /** What else is to be changed in the pictures, which no recipe can say. */
  changes: string[];
  /** What else is ordered, to be done afterwards. */
  next: Task[];
}

/** Then what was ordered before is not meant any more. */
const TAKEN_BACK =
  /^(?:还是)?(?:算了|不用了?|不要了?|别了|等等|等一?下|先等等|先不(?:要|了)?|停|取消|不对)(?:吧|了|啊)?$/;
const ASKED_AFTER = /怎么样|如何|好不好|合适|可以|行吗|好吗|多少|多久|要钱|贵/;
const CHANGE = /换|改|[加用放摆](?!班)|去掉|变|涂|刷|要/;

/** What a request orders; null when it only tells, asks or refuses, so that nothing may be bought for it. */
export function readRequest(text: string): Request | null {
  const all = clausesOf(text);
  const from = all.findLastIndex(({ text: clause }) => TAKEN_BACK.test(clause)) + 1;
  const parts = all.slice(from).map(({ text: clause, isQuestion }) => ({
    clause,
    orders: ordersIn(clause, isQuestion),
    asks: isQuestion || ASKED_AFTER.test(clause),
  }));
  const orders = parts.flatMap(({ clause, orders: each }) => each.map((order) => ({ ...order, clause })));
  const [order, ...next] = orders;
  if (!order) return null;
  const others = parts.filter((part) => !part.orders.length);
  const refused = others.filter(({ clause }) => mentionsTask(clause)).map(({ clause }) => clause);
  const told = others.filter(({ clause, asks }) => !asks && !refused.includes(clause)).map(({ clause }) => clause);
  const meant = parts.filter(({ clause }) => !refused.includes(clause)).map(({ clause }) => clause);
  const keep = told.filter(isKept);
  const saysNothing = ({ scene, ...wishes }: Wishes) => !Object.keys({ ...scene, ...wishes }).length;
  return {
    ...order,
    isAsked: order.isAsked || others.some(({ asks }) => asks),
    meant,
    refused,
    wishes: wishesIn(meant),
    keep,
    changes: told.filter((clause) => !isKept(clause) && CHANGE.test(clause) && saysNothing(wishesIn([clause]))),
    next: [...new Set(next.map(({ task }) => task))].filter((task) => task !== order.task),
  };
}

/** Whether a request only refuses or stops something: there is nothing to be done, and nothing to be asked. */
export function onlyRefuses(text: string): boolean {
  const clauses = clausesOf(text);
  return (
    clauses.length > 0 &&
    clauses.every(({ text: clause, isQuestion }) => !isQuestion && (TAKEN_BACK.test(clause) || refuses(clause)))
  );
}
