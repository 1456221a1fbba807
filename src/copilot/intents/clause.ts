import { numberIn, placesIn } from './numerals';
import { LOOKS, type Sign, VOCABULARY } from './vocabulary';

/** What a sentence can order. `mark` is what only the user's own hand can do. */
export type Task = 'render' | 'upscale' | 'soft' | 'layout' | 'run' | 'mark';

export type Look = keyof typeof LOOKS;

export interface Word {
  sign: Sign;
  text: string;
  look?: Look;
  meaning?: string;
}

/** Pictures by their places, from 1, or from -1 for the last one, and by their rooms. */
export interface Places {
  numbers: number[];
  rooms: string[];
}

/**
 * How a part of a sentence is meant: to be done (`ordered`), or perhaps (`asked`), not to be done, not yet, or not as an order at
 * all: it tells or asks something, or only says more of what is wanted (`plain`).
 */
type Mood = 'ordered' | 'asked' | 'refused' | 'later' | 'told' | 'question' | 'plain';

/** One part of a sentence, read to its last word. */
export interface Clause {
  text: string;
  /** Its words by what they do, without those that change nothing. */
  signs: string;
  /** It has no words but those of its signs, and polite ones. */
  isBare: boolean;
  /** What it speaks of having done. */
  task: Task | null;
  mood: Mood;
  /** The rule by which it is read so. */
  because: string;
  meant: Places;
  out: Places;
  /** `厨房可以了`: those are done where the rest is ordered, and otherwise they may be meant. */
  fine: Places;
  /** How many pictures are said to be there, or wanted; 0 when that is not said, and -1 when it is left open. */
  count: number;
  wanted: number;
  /** The same of every word that points to pictures, whatever is said of these; 0 for `这些`. */
  these: number[];
  looks: Partial<Record<Look, string>>;
  /** What is not to be as it is named here. */
  unwanted: Look[];
  /** It wants something in two ways: `一张白天一张晚上`. */
  isSeveral: boolean;
  /** What it has that is in no list of words; empty when all is understood. */
  unheard: string;
}

type Pattern = Omit<Word, 'text'> & { pattern: RegExp };

const PATTERNS: readonly Pattern[] = [
  ...(Object.entries(LOOKS) as [Look, (typeof LOOKS)[Look]][]).flatMap(([look, all]) =>
    all.map(([words, meaning]): Pattern => ({ sign: '貌', look, meaning, pattern: new RegExp(words, 'y') })),
  ),
  ...(Object.entries(VOCABULARY) as [Sign, string][]).flatMap(([sign, words]) =>
    alternatives(words).map((each) => ({ sign, pattern: new RegExp(each, 'y') })),
  ),
];

/** What stands between the bars of a pattern. As one, it takes the first that fits, and not the longest. */
function alternatives(pattern: string): string[] {
  let depth = 0;
  const apart = pattern.replace(/\\.|\[[^\]]*\]|[()|]/g, (sign) => {
    depth += sign === '(' ? 1 : sign === ')' ? -1 : 0;
    return sign === '|' && !depth ? '\n' : sign;
  });
  return apart.split('\n');
}

/** The words of a text, one after the other. `rooms` are those that the user has named. */
export function wordsOf(text: string, rooms: readonly string[] = []): Word[] {
  const words: Word[] = [];
  const own = rooms.filter(Boolean).map((room) => room.toLowerCase().replace(/[\\^$.*+?()[\]{}|/-]/g, '\\$&'));
  const patterns: readonly Pattern[] = own.length
    ? [{ sign: '房', pattern: new RegExp(own.join('|'), 'y') }, ...PATTERNS]
    : PATTERNS;
  for (let at = 0; at < text.length; at += words.at(-1)?.text.length ?? 1) {
    let found: Word = { sign: '生', text: '' };
    for (const { pattern, ...word } of patterns) {
      pattern.lastIndex = at;
      const [said = ''] = pattern.exec(text) ?? [];
      if (said.length > found.text.length) found = { ...word, text: said };
    }
    words.push(found.text ? found : { sign: '生', text: text.charAt(at) });
  }
  // `去掉地毯` and `地毯都去掉` take out no picture.
  const signs = words.map(({ sign }) => sign).join('');
  const isOfThing = (place: number) => signs[place + 1] === '生' || /生[全礼虚]*$/.test(signs.slice(0, place));
  return words.map((word, place) => (word.text === '去掉' && isOfThing(place) ? { ...word, sign: '换' } : word));
}

/** The words that order something, by an example of each. */
const ORDERS: Record<Task, Record<string, string>> = {
  mark: { 圈出沙发: '圈' },
  soft: {
    提取清单: '[提做要][再成]*单|单[再全]*[提做]',
    提取软装: '提[^渲放排册]*软单?|软单?[全再]*提',
    做选品: '[做要][^渲放提排册生]*软单?',
    软装清单: '^软单?$',
    软装要主卧的: '^软要[号房图这的]+单?',
  },
  layout: { 排版: '排', 做成方案册: '[做要成提][^渲放生]*册|[做成][^渲放]*的册', 册子重新做: '册[再全]*做' },
  upscale: { 放大: '放' },
  render: {
    渲染: '渲',
    来两张: '[做要][再号这选全各余房数貌的成做要]*[图貌数]',
    再来第二张: '再做[号这]',
    改成夜景: '成[的数]*[图貌]|换[再的数]*[貌数]',
    主卧再跑一遍: '[号房这]+[的图全再]*跑|跑[号房这数](?!流)',
    图都跑出来: '图[全再]*跑做',
    主卧图出一下: '[号房这]图?再做',
    效果图只做主卧: '图[全再]*做[号房这]',
  },
  run: { 运行工作流: '跑.*[流选]|流.*跑', 运行: '跑' },
};

/** Where several are ordered, the first one here counts. */
const TASKS = (Object.entries(ORDERS) as [Task, Record<string, string>][]).map(
  ([task, orders]) => [task, new RegExp(Object.values(orders).join('|'))] as const,
);

/** What is ordered, by which words, and what stands before and after them. */
interface Order {
  task: Task;
  verb: string;
  before: string;
  after: string;
}

export function taskIn(signs: string): Order | null {
  for (const [task, rule] of TASKS) {
    const { 0: verb, index = 0 } = rule.exec(signs) ?? {};
    if (verb) return { task, verb, before: signs.slice(0, index), after: signs.slice(index + verb.length) };
  }
  return null;
}

/** A part of a sentence, as the rules below see it: its signs, its text, and what it would order. */
interface Said {
  signs: string;
  text: string;
  isAsked: boolean;
  order: Order | null;
}

/** Why something is so, and whether it holds for what is said. The names are for whoever looks for a misread sentence. */
type Rules<Of> = readonly (readonly [name: string, holds: (said: Of) => boolean])[];

type Ordering = Said & Order;

function ruleFor<Of>(rules: Rules<Of>, said: Of): string {
  return rules.find(([, holds]) => holds(said))?.[0] ?? '';
}

/** A question that asks for something to be done. */
const POLITE =
  /(?:可不可以|能不能|可否|能否|能够?|可以)(?:请|麻烦)?(?:你|您)?(?:帮|替|给|把|将|麻烦|先|再|只(?!能)|换|改|变|[做弄渲]染?成|[出来](?!几))|(?:好|可以|行)(?:吗|么|不好|不行)$/;
const MAYBE = /吗$|么$|嘛$|行不行|好不好|可不可以|能不能|可否|能否/;
/** Words that ask for something, and not only name it. */
const ASKING = /把|将|用|帮|请|麻烦|给我|替我|可以|能|就|吧|必须|该/;

/** What is done, as a thing that is spoken of. */
const SIDES = '(?:效果(?!图)|风格|版本|时间|角度|场景|感觉|样子|氛围)';
const NAMED = new RegExp(
  `(?:渲染|出图|排版|放大|软装)(?:${SIDES}|[和与、])|[张图]的${SIDES}|就是(?:渲染|出图|放大|排版)|渲染?出来[都就]是|[把将](?:渲染?(?!染?图)|放大|排版)`,
);

/** `渲染的图` and `这张图的感觉` are things that are spoken of. */
const NAMES: Rules<Ordering> = [
  ['names a thing', ({ text }) => NAMED.test(text)],
  ['names what was made', ({ before, after }) => /^接?的$/.test(before) || /的[这果号]/.test(after)],
  [
    'names its quality',
    ({ task, verb, after }) => /^的/.test(after) && (task !== 'render' || /渲的./.test(verb + after)),
  ],
  [
    'lists what can be done: 渲染、放大、排版',
    ({ before, verb, after }) => new Set(`${before}${verb}${after}`.match(/[渲放提排]/g)).size > 1,
  ],
];

/** `全渲了` can be said before and after it is done. */
const ALL_OF_IT = /^[这图数余的]*全渲了$/;

/** `出图了` tells what has happened, `把这些都渲了` orders. */
const TELLS: Rules<Ordering> = [
  [
    'is done',
    ({ before, verb, after, text }) =>
      (/了/.test(after) && !/够/.test(after) && !ASKING.test(text) && !ALL_OF_IT.test(before + verb + after)) ||
      /(?<!就)好了/.test(text),
  ],
  ['is judged: 渲染可以', ({ after, text }) => /^全?[好续]|^[号房图貌]*留$/.test(after) && !/[把将].*好$/.test(text)],
  ['follows a remark', ({ before }) => /[过人障未因]|好接|换好再/.test(before)],
  ['tells of haste', ({ before, text }) => /[忙旁]/.test(before) && !ASKING.test(text) && !/[先只]/.test(text)],
  ['is remarked on', ({ after }) => /[过误障未]|的生+$/.test(after)],
  ['has a not in it', ({ before, verb }) => /不(?!貌)/.test(before + verb)],
  [
    'says of no picture: 渲染跟拍照一样真, 把沙发放大',
    ({ task, before, verb, after, text }) => {
      if (!/生/.test(before + verb + after)) return false;
      const isOfPictures =
        /[图貌数这号房全成换再]/.test(before + (task === 'soft' ? verb : '') + after) ||
        /重[做来出渲]|[做出弄搞来成]一?[个本份套]/.test(text) ||
        ASKING.test(text);
      return /upscale|run/.test(task) || (/[渲提排圈跑册单]/.test(verb) && !isOfPictures);
    },
  ],
];

const WANTING =
  /的话|要用|麻烦$|(?:接下来|所以|要求|反馈|意见|意思)要|需要|还得|该|必须|能(?!不)|要不|要么|不如|不妨|看看?渲/;

/** It may be no order, though it reads as one. */
const UNSURE: Rules<Ordering> = [
  ['is a question', ({ isAsked }) => isAsked],
  ['would be good', ({ text }) => WANTING.test(text)],
  // `客厅要夜景` can be what somebody thinks, and `软装` a word.
  ['only names it', ({ verb }) => /^要[^图]*$|^软单?$|^[^软]*单|^册|^换[再的]*数$/.test(verb)],
  ['follows unknown words', ({ before, text }) => /生/.test(before) && !ASKING.test(text)],
  ['may be done: 全渲了', ({ signs, text }) => ALL_OF_IT.test(signs) && !ASKING.test(text)],
  [
    // What is to be `高清` can be meant to be enlarged.
    'may be another task',
    ({ task, verb, text }) =>
      task === 'render' &&
      (/^[做要][^数貌]*$/.test(verb) || /高清|[弄搞做变]成?[248两二四八]k/.test(text)) &&
      !/效果图|渲|出|生成/.test(text),
  ],
  [
    // Who enlarges something to look at it can mean the view, and a room can be the room itself.
    'may be of the view',
    ({ task, signs, text }) =>
      task === 'upscale' && (/看|放大一[点些]/.test(text) || (/房/.test(signs) && !/[图这数号倍貌]/.test(signs))),
  ],
  [
    'may be for later: 傍晚再出图, 中午渲吧',
    ({ signs, text }) =>
      (/^[号房图这余的]*貌再渲$/.test(signs) && /(?:傍晚|清晨|早[上晨])再/.test(text)) ||
      (/旁渲/.test(signs) && /[上中下]午先?渲/.test(text)),
  ],
  ['may be a remark: 渲染在催', ({ after }) => /忙/.test(after)],
  ['is meant for what waits: 继续跑', ({ task, signs }) => task === 'run' && /[好续]/.test(signs)],
];

/** What is put off is not ordered now. */
const WAITS: Rules<Said> = [
  [
    'is to wait: 等一下再渲染, 不着急出图',
    ({ signs }) => /^(?:[号房图这余的]*停|外|[号房图这余的软册]*日?旁再)[号房图这余的再]*[渲放提排做换成]/.test(signs),
  ],
  // `之后再做方案册` can follow what is ordered before it.
  ['is to follow: 厨房以后再渲', ({ signs, text }) => /^[号房图这余的]*接/.test(signs) && /以后|.之后再/.test(text)],
  [
    'is left for now: 渲染客厅先等等',
    ({ order, text }) =>
      /^[号房图貌倍]*外$/.test(order?.after ?? '') && /(?:急|等等|再说|放着?|放一放|搁[着置])$/.test(text),
  ],
  ['leaves the rest for now: 剩下的先不急', ({ signs }) => /^余[数图的这]*外$/.test(signs)],
  ['only says to wait: 先等等', ({ signs, text }) => signs === '外' && !text.includes('急')],
];

/** How a part is meant, and by which rule. */
function moodOf(said: Said): [Mood, because: string] {
  const { signs, text, isAsked, order } = said;
  // `统计一下用了哪些家具`
  if (/^提[^渲放]*问[^渲放]*软单?$/.test(signs)) return ['asked', 'asks what is there'];
  if (/问/.test(signs)) return ['question', 'asks something'];
  if (/[貌数号房].*[貌数号房]/.test(signs) && text.includes('还是')) return ['question', 'asks which'];
  if (/能.*几[张个版]/.test(text)) return ['question', 'asks how many'];
  if (isAsked && !POLITE.test(text)) return ['question', 'is a question'];
  // `明天要投标` says what else there is to be done.
  const isOfOther = !order && /生/.test(signs);
  if (/若/.test(signs) ? !/[旁限]/.test(signs) : /日/.test(signs) && !isOfOther && !/[忙旁限]/.test(signs))
    return ['later', 'is for later'];
  const wait = ruleFor(WAITS, said);
  if (wait) return ['later', wait];
  if (!order) return /[过障]/.test(signs) ? ['told', 'tells what is'] : ['plain', 'orders nothing'];
  // What a client wants is a wish for what is ordered with it: `客户要夜景，渲染吧`.
  if (/^人要[号房图的数]*貌[图的数貌]*$/.test(signs)) return ['asked', 'is wanted by a client'];
  const { task, verb, before, after } = order;
  if (/不[再好续全这号房图选的]*$/.test(before) || /^了?[不停外]了?$|^[号房图这余的全貌倍]*[不停]了?$/.test(after))
    return ['refused', 'is not to be'];
  const ordering = { ...said, ...order };
  const told = task === 'mark' ? '' : ruleFor(NAMES, ordering) || ruleFor(TELLS, ordering);
  if (told) return ['told', told];
  // A list can be of anything.
  if (/生/.test(signs) && (!/[渲提排圈跑册单]/.test(verb) || /^[^软]*单/.test(verb)))
    return ['plain', 'is of something unknown'];
  const doubt = ruleFor(UNSURE, ordering);
  return doubt ? ['asked', doubt] : ['ordered', 'orders it'];
}

/** What is said of the pictures that are named, where that is not that something is to be made of them. */
const ASIDE: readonly (readonly [of: 'out' | 'fine', pattern: RegExp])[] = [
  ['fine', /[号房图的这]+(?:好了?|留)$|^留[号房图的这]+$/g],
  // `除了厨房`, and not `除了厨房都可以`
  ['out', /除(?!.*好了?$)[^外余全渲放提排]*/g],
  // `厨房以外`, `厨房不要渲`
  ['out', /[号房图的这]+(?:外|[全再]*[不停]这?(?=[渲放提排做软单册]*了?$)|未$)/g],
  // `去掉厨房`
  ['out', /^外[号房图的这]+(?=$|[余全])/g],
  // `不要厨房`
  ['out', /不[渲放提排做软单册]*[全这]*[号房的图]*[号房]这?/g],
];

export function readClause(words: readonly Word[], isQuestion: boolean): Clause {
  const core = words.filter(({ sign }) => !/[虚礼]/.test(sign));
  const signs = core.map(({ sign }) => sign).join('');
  const text = words.map((word) => word.text).join('');
  const order = taskIn(signs);
  const [mood, because] = moodOf({ signs, text, isAsked: isQuestion || MAYBE.test(text), order });
  const clause: Clause = {
    text,
    signs,
    isBare: !words.some(({ sign, text: said }) => sign === '虚' && !/^[把将只先]$/.test(said)),
    task: order?.task ?? null,
    mood,
    because,
    meant: { numbers: [], rooms: [] },
    out: { numbers: [], rooms: [] },
    fine: { numbers: [], rooms: [] },
    count: 0,
    wanted: 0,
    these: [],
    looks: {},
    unwanted: [],
    isSeveral: /多/.test(signs),
    // `风格换一下` does not say into what.
    unheard: /换/.test(signs) && !/[貌数号房这果图]/.test(signs) ? text : unheardIn(words),
  };
  const of = core.map((): 'meant' | 'out' | 'fine' => 'meant');
  for (const [aside, pattern] of ASIDE) {
    for (const { index, 0: span } of signs.matchAll(pattern)) of.fill(aside, index, index + span.length);
  }
  for (const [place, { sign, text: said, look, meaning }] of core.entries()) {
    const { numbers, rooms } = clause[of[place] ?? 'meant'];
    if (sign === '号') numbers.push(...placesIn(said));
    if (sign === '房') rooms.push(said);
    if (/[这果]/.test(sign)) {
      const these = /几|结果|[些批组套们]|的(?:效果|渲染)?图/.test(said) ? 0 : numberIn(said) || 1;
      clause.these.push(these);
      if (of[place] !== 'out') clause.count ||= these;
    }
    if (sign === '倍' && clause.task === 'upscale') clause.wanted = numberIn(said);
    if (sign === '数') {
      const isThere =
        /[全选余]$/.test(signs.slice(0, place)) ||
        // `客厅三张沙发换成灰色`
        /^[的图全]*生*全?换/.test(signs.slice(place + 1)) ||
        /^图?全/.test(signs.slice(place + 1)) ||
        /^[^做渲要]*数[^做渲要]*号/.test(signs) ||
        // `放大一张`, and not `做一张方案册`
        (!!clause.task && clause.task !== 'render' && /[张幅]/.test(said) && signs[place + 1] !== '册');
      clause[isThere ? 'count' : 'wanted'] = amountOf(said);
    }
    if (!look || mood === 'told') continue;
    if (/不[^换成做要]*$/.test(signs.slice(0, place))) {
      clause.unwanted.push(look);
      continue;
    }
    const wished = meaning || said.replace(/(?<![式风格])$/, '风');
    clause.isSeveral ||= !/换|成.*成/.test(signs) && (clause.looks[look] ?? wished) !== wished;
    clause.looks[look] = wished;
  }
  return clause;
}

/** `2-3张`, `两三张` and `几张` leave it open. */
function amountOf(text: string): number {
  return /几|[到至~-]|[一二两三四五六七八九]{2}/.test(text) ? -1 : numberIn(text) || 1;
}

function unheardIn(words: readonly Word[]): string {
  const places = words.flatMap(({ sign, text }, place) => (/[生照]/.test(sign) || /^[8八]k/.test(text) ? place : []));
  const [from, to] = [places[0], places.at(-1)];
  return from === undefined
    ? ''
    : words
        .slice(from, (to ?? from) + 1)
        .map(({ text }) => text)
        .join('');
}
