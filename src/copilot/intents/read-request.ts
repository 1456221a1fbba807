import { type Clause, type Look, type Places, readClause, type Task, taskIn, type Word, wordsOf } from './clause';

/** What a sentence wants, read to its last word. */
export interface Request {
  task: Task;
  /** Nobody has said plainly that it is to be done. */
  isAsked: boolean;
  /** It says no more than how pictures are to look, how many there are to be, or which are meant. */
  isHalf: boolean;
  /** It goes on from what was made last. */
  isAgain: boolean;
  /** It is to be as what was ordered before: `厨房也渲一下`. */
  isAlso: boolean;
  /** It is wanted beside what was ordered before. */
  isAdded: boolean;
  /** All that is said, among it the parts that order, and those that say which pictures are meant and how they are to look. */
  said: Clause[];
  orders: Clause[];
  parts: Clause[];
  looks: Partial<Record<Look, string>>;
  /** What has to stay as it is. */
  keep: string[];
  /** What else is to be different, for the engine to read. With `isSure`, it is no mere remark. */
  wishes: { text: string; isSure: boolean }[];
  /** What nobody can carry out, in the user's words. */
  unheard: string[];
  /** What else is ordered, to be done afterwards. */
  next: Task[];
}

/**
 * What is said in answer to something else, and orders nothing new: that it is fine (`agrees`), that it is to go on or to be
 * tried again, that it is to be carried out (`begins` with `渲染吧`, `runs` with `继续运行`), or only that it was heard (`nods`):
 * `谢谢`, `收到`.
 */
export type Assent = 'agrees' | 'goesOn' | 'retries' | 'begins' | 'runs' | 'nods';

export interface Reading {
  /** The whole sentence, part by part. */
  clauses: Clause[];
  /** Null for a sentence that says more. */
  assent: Assent | null;
  /** It only refuses or stops something. */
  isStop: boolean;
  /** What it orders beside that, if anything. */
  request: Request | null;
  /** It only wants something changed that nobody can carry out: `沙发换成墨绿色`. */
  isBeyond: boolean;
  /** It seems to order something, though too much of it is not understood. */
  isUnclear: boolean;
}

const BREAK =
  /([，,。;；!！?？()\n]+(?:不过)?|(?<!\d)[.:]|[.:](?!\d)|(?<![a-z])\s+|\s+(?![a-z])|(?=然后|接着(?!跑|做|来|运行|执行)|并且)|(?<!不)但是?(?!凡))/;

/** A sentence part by part. Each orders one thing at the most. */
function clausesOf(sentence: string, rooms: readonly string[]): Clause[] {
  const typed = sentence
    .normalize('NFKC')
    .replace(/\p{Extended_Pictographic}|\p{Emoji_Modifier}|\uFE0F|\u200D|~(?!\d)/gu, '')
    .toLowerCase()
    .trim();
  const text = typed
    .replace(/^那个[,，.\s]+/, '')
    // Where nothing comes before it, it puts off.
    .replace(/^(?=之后再)之/, '以')
    .replace(/(?<=\d)\s+|\s+(?=\d)/g, '')
    .replace(/俩张?/g, '两张')
    .replace(/(?<=出一)遍/g, '版')
    .replace(/(?<=我)刚(?=选的是)/g, '')
    .replace(/[壹贰叁肆伍陆柒捌玖拾](?=[张个版幅号倍])/g, (each) =>
      '一二三四五六七八九十'.charAt('壹贰叁肆伍陆柒捌玖拾'.indexOf(each)),
    );
  const [first = '', ...rest] = text.split(BREAK);
  const parts = [{ words: first, mark: '' }];
  for (let place = 0; place < rest.length; place += 2) {
    const [mark = '', words = ''] = rest.slice(place, place + 2);
    const before = parts.at(-1);
    // Who leaves a blank after `把这几张` goes on with it.
    const isOpen = /^\s+$/.test(mark) && /[把将](?!.*[渲放排])/.test(before?.words ?? '');
    if (before && isOpen) before.words += words;
    else if (before) before.mark = mark;
    if (!isOpen) parts.push({ words: words.replace(/^(?:然后|接着|并且)/, ''), mark: '' });
  }
  return parts.flatMap(({ words, mark }) => apart(wordsOf(words, rooms), mark.includes('?')));
}

/** `提取软装并做成方案册` orders two things, and `只渲染客厅不渲染主卧` says what is not meant. */
function apart(words: readonly Word[], isQuestion: boolean): Clause[] {
  const text = words.map((word) => word.text).join('');
  // `够不够` asks; `能不能` can ask for something.
  const isAsked = isQuestion || words.some(({ sign }) => sign === '问') || /([^能可行好])[不没]\1/.test(text);
  // `算了渲染厨房`, and not `等会儿渲染厨房`
  const isStop = words[0]?.text === '算了';
  for (const [place, { sign }] of words.entries()) {
    const [before, after] = [words.slice(0, place), words.slice(sign === '接' ? place + 1 : place)];
    const [one, other] = [taskOf(before), taskOf(after)];
    // `背景换成雪山再出一张` says first what is to be different.
    const isWish = before.some((word) => word.sign === '换') && before.some((word) => word.sign === '生');
    const isNext = !!other && one !== other;
    const isJoined = isNext && /[接再]/.test(sign) && (!!one || isWish);
    const isOther = isNext && place > 0 && (isStop || (!!one && before.at(-1)?.sign === '了'));
    if (!isJoined && !isOther && !(one && sign === '不' && after.length > 1)) continue;
    const clauses = [readClause(before, isAsked), ...apart(after, isAsked)];
    const told = clauses.find(({ mood }) => /told|later|refused/.test(mood));
    // What is said of the one holds for the other, too.
    return isJoined && told ? clauses.map((each) => ({ ...each, mood: told.mood })) : clauses;
  }
  return words.length ? [readClause(words, isAsked)] : [];
}

function taskOf(words: readonly Word[]): Task | undefined {
  const signs = words.map(({ sign }) => sign).join('');
  return taskIn(signs.replace(/[虚礼]/g, ''))?.task;
}

const NONE: Places = { numbers: [], rooms: [] };

/** `客厅不要渲染，厨房要` and `不用全部渲染，客厅就行` say only once what is to be done. */
function completed(clauses: Clause[]): Clause[] {
  const refused = clauses.find(
    ({ mood, task, out, signs }) => mood === 'refused' && task && (names(out) || /[全余]/.test(signs)),
  );
  const isRest = /余/.test(refused?.signs ?? '');
  const isOther = ({ signs }: Clause) =>
    /^[号房余图的貌这]+(?:[要续好]|够了?)$|^余的?$|^要[号房余图的]+$/.test(signs) ||
    (isRest && /^除[号房这的]+$/.test(signs));
  return clauses.map((each) =>
    refused && isOther(each)
      ? { ...each, task: refused.task, mood: 'ordered', meant: names(each.out) ? each.out : each.meant, out: NONE }
      : each,
  );
}

/** `还是厨房`, `哦是厨房` */
const RATHER = /^(?:算了|应该|[哦噢啊额呃])+|^还?是/;

/** `渲染客厅，不对，厨房` and `换成厨房` are no longer of the one named first, unless the other is wanted, too. */
function corrected(clauses: Clause[]): Clause[] {
  // `不对，厨房要夜景` may say more of one that is among them.
  const isOther = ({ text, signs, meant }: Clause) =>
    names(meant) && !/[也再加]|还(?!是)/.test(text) && !/要.*貌/.test(signs);
  const isTurn = ({ signs, text, meant }: Clause) =>
    /^误$|^换[号房]/.test(signs) || (names(meant) && RATHER.test(text));
  const from = clauses.findLastIndex((each, place) => isTurn(each) && clauses.slice(place).some(isOther));
  return clauses.map((each, place) => (place < from ? { ...each, meant: NONE, count: 0, these: [] } : each));
}

/** `都可以` and `行了` can mean the opposite. */
const GO =
  /^(?=[好续试跑再余全]|[渲做].*余)(?=.*[好续试跑余])(?=.*[好续试跑再做渲放提])(?!.*[再全做]好|好了$|续了$)[好续试跑再余全了的做渲放提排够]*$/;
/** Of several, the one that asks for most counts: `好的，继续`. */
const ASSENTS: readonly (readonly [Assent, RegExp])[] = [
  ['retries', /[试余]/],
  ['runs', /[跑渲放提排]/],
  ['goesOn', /[续做再]/],
  ['agrees', /好/],
];
/** `收到`, `客户确认了` */
const NOD = /谢|thank|辛苦|麻烦|^[嗯哦噢]+$|收到|知道了|明白|了解|(?:确认|同意|^可以|^行)了$/;
/** `失败的不要了` */
const REST_REFUSED = /^余[的这]*[停不][停不了做]*$/;
const STOP = /^[好续再]?[停不][停不再做要了外]*$|^不[好续]了?$|^误$/;
/** What had to come first is there: `材质改好了`. */
const READY = /(?<!就|^等.*)(?:[好完定齐]|差不多|上[去来传])了$/;

/** What leaves it open whether that is wanted now which stands before it. */
const TAG = /(?:好|行|可以)(?:吗|么|不好|不行)$|没有?$|急$/;
const PRAISE = /^[很真挺太蛮还]?(?:好看?|不错|漂亮|棒|赞)[的了啊呀]*$/;

/** `rooms` are those of the pictures at hand. */
export function readSentence(sentence: string, rooms: readonly string[] = []): Reading {
  const all = corrected(completed(clausesOf(sentence, rooms).filter(({ text }) => text)));
  const goes = ({ signs, isBare }: Clause) => isBare && GO.test(signs.replace(/余的?这/, '余'));
  // `渲吧`, `好的，做吧`
  const isVerb = ({ signs, text, isBare, mood }: Clause) =>
    isBare && /^[渲放提排做]$/.test(signs) && !text.includes('重') && mood !== 'asked';
  // `渲染客厅，好吗`, `渲染客厅，不急`
  const isAsking = all.some(({ signs, text }) => /^(?:了?未?|外)$/.test(signs) && TAG.test(text));
  const isGo =
    !isAsking &&
    all.some((each) => goes(each) || isVerb(each)) &&
    all.every(
      (each) =>
        each.mood !== 'question' &&
        !/误/.test(each.signs) &&
        (goes(each) ||
          isVerb(each) ||
          !each.signs ||
          PRAISE.test(each.text) ||
          READY.test(each.text) ||
          isAside(each.signs)),
    );
  const going = all.filter((each) => goes(each) || isVerb(each));
  const assent = isGo ? (going.every(isVerb) ? 'begins' : assentIn(going)) : isNod(all) ? 'nods' : null;
  // `不对` takes back what was said before only where nothing else follows.
  const from = all.findLastIndex(
    ({ signs }, place) =>
      STOP.test(signs) && (signs !== '误' || all.slice(place + 1).every((each) => !each.signs || isAside(each.signs))),
  );
  const said = all.slice(from + 1).filter(({ signs }) => signs && (signs === '误' || !isAside(signs)));
  const refuses = ({ mood, out, signs: words }: Clause) => mood === 'refused' && !names(out) && /[停不]/.test(words);
  const wanted = said.every(refuses) ? null : requestOf(said);
  const isRestRefused =
    all.some((each) => REST_REFUSED.test(each.signs)) &&
    all.every((each) => /^好?$/.test(each.signs) || REST_REFUSED.test(each.signs));
  // `停！不是这张` orders nothing else.
  const isHalted = isRestRefused || (/停|打住|stop/.test(all[from]?.text ?? '') && (!wanted || wanted.isHalf));
  const request = isHalted || !wanted ? null : { ...wanted, isAsked: wanted.isAsked || isAsking };
  const isBeyond = !request && said.length > 0 && said.every(isChange);
  const signs = said.map((each) => each.signs).join('');
  const isHalfHeard =
    /[渲放排做换成要]/.test(signs) && /[图貌数这号果全]/.test(signs) && !/[问过障若人误不了]/.test(signs);
  const isUnclear = !assent && !request && (isHalfHeard || said.some(isPlea));
  const isAsked = said.some(({ mood }) => mood === 'question');
  // Who stops something may say why: `停，图传错了`, `停！怎么渲成这样了？`
  const isOnlyTold = !request && !isBeyond && !isUnclear && !isAsked;
  const isStop = isHalted || (isOnlyTold && (from >= 0 || said.some(refuses)));
  return { clauses: all, assent, isStop, request, isBeyond, isUnclear: isUnclear && !isAsked };
}

/** Whether a sentence only says which pictures are meant, or how many are wanted: `全部`, `选好了`. */
export function isChoice({ clauses }: Reading): boolean {
  const isSaid = ({ signs, mood, unheard, text }: Clause) =>
    !signs ||
    (mood === 'plain' && !unheard && /^[全号房这选果数图的要够余除]+$/.test(signs)) ||
    /^选[好完]了$/.test(text);
  return clauses.some(({ signs }) => /[^够的]/.test(signs)) && clauses.every(isSaid);
}

/** Whether a sentence only says what is to be done: `渲染`, `做成方案册`. */
export function isTaskAlone({ clauses }: Reading): boolean {
  return (
    clauses.length === 1 &&
    clauses.every(({ signs, mood }) => mood !== 'question' && /^[渲放提软单排做成册]+$/.test(signs))
  );
}

/** Whether a sentence says that something is fine, whatever else it says: `对，就渲这两张`. */
export function isAgreed({ clauses }: Reading): boolean {
  return clauses.some(({ signs }) => signs === '好');
}

/** Whether a request only wants once more what was ordered: `重新渲染`, `再来一次`. */
export function isOnlyAgain({ isAgain, said, unheard, wishes }: Request): boolean {
  return isAgain && !unheard.length && !wishes.length && said.every(({ signs }) => /^再?[渲放提排做]$/.test(signs));
}

/** Whether a part says which pictures are meant. */
export function saysWhich({ signs, text, meant, out }: Clause): boolean {
  return (
    names(meant) ||
    names(out) ||
    /[选果]|余(?![全的]*留)/.test(signs) ||
    (/全部|全屋|所有|[每各]个?(?:房间|空间)|整[个套栋]?(?:别墅|公寓)/.test(text) && !/余[全的]*留/.test(signs))
  );
}

/** Whether a sentence speaks of `all` pictures, or only of a `part` of them. Null: it says nothing of that. */
export function spokenOf(said: readonly Clause[]): 'all' | 'part' | null {
  const isOfPart = ({ signs, meant, out, fine, count }: Clause) =>
    [meant, out, fine].some(names) || /余/.test(signs) || count === 1;
  if (said.some(isOfPart)) return 'part';
  return said.some((each) => saysWhich(each) || each.count > 0) ? 'all' : null;
}

/** Whether a request says that the picture before was the wrong one: `不是这张`. */
export function isOtherMeant({ said }: Request): boolean {
  return said.some(({ signs }) => /^不[这号房]|误/.test(signs));
}

function assentIn(going: readonly Clause[]): Assent | null {
  const signs = going.map((each) => each.signs).join('');
  return ASSENTS.find(([, rule]) => rule.test(signs))?.[0] ?? null;
}

function isNod(all: readonly Clause[]): boolean {
  // Only a thumb is left without words.
  if (!all.length) return true;
  const isPolite = ({ signs, isBare }: Clause) => isBare && /^[人好了]*$/.test(signs);
  return all.some(({ text }) => NOD.test(text)) && all.every(isPolite);
}

/** Whether somebody asks for something to be done, whatever it is: `把昨天说的那几张渲了`. */
function isPlea({ mood, signs, text }: Clause): boolean {
  const isPolite = /[帮给替]我|帮忙|麻烦(?!的)|请(?![教问])|赶[紧快]|把|一下[吧呗啊]?$/.test(text);
  return (
    isPolite &&
    /told|plain/.test(mood) &&
    /[渲放排跑]/.test(signs) &&
    !/[问障不]/.test(signs) &&
    !/已经|[渲染]得/.test(text)
  );
}

/** Why it is wanted, and for whom: that changes nothing. */
function isAside(signs: string): boolean {
  const isKnown = /^(?=.*[误人])[误人要做好续了]*$|^(?=.*[旁限])[误忙因旁限人日若要做好续了]*$/.test(signs);
  return isKnown || /^(?=.*忙)(?!.*忙.*要生)[误忙因旁限人日要做好续了过生]*$/.test(signs);
}

/** `排个方案册，要客厅和主卧` says which are meant. */
function withMeant(said: Clause[]): Clause[] {
  const first = said.find(({ mood }) => /ordered|asked/.test(mood))?.task ?? 'render';
  return said.map((each) =>
    first !== 'render' && /^要[房号这图的数]+$/.test(each.signs) ? { ...each, task: null, mood: 'plain' } : each,
  );
}

/** `地毯去掉`, and not `重复的图去掉`. */
const TAKES_AWAY = /(?<![的图片间位])去掉(?!.*[的图片间位]$)/;

function requestOf(all: Clause[]): Request | null {
  const said = withMeant(all);
  if (!said.length) return null;
  const isCalledOff = (order: Clause) =>
    said
      .slice(said.indexOf(order))
      .some(
        ({ mood, task, out, signs }) =>
          mood === 'refused' && task === order.task && !names(out) && !/余|不全/.test(signs),
      );
  const wanted = said.filter((each) => /ordered|asked/.test(each.mood) && !READY.test(each.text) && !isCalledOff(each));
  const [first] = wanted;
  const isPutOff = said.some(
    ({ mood, task, signs, meant }) => mood === 'later' && !task && !/余/.test(signs) && !names(meant),
  );
  // `渲染客厅，电脑死机了` tells what has happened.
  const isTrouble = said
    .slice(said.findLastIndex((each) => wanted.includes(each)))
    .some(({ signs }) => /障/.test(signs));
  if (isPutOff || isTrouble) return null;
  const task = first?.task ?? 'render';
  const orders = wanted.filter((each) => each.task === task);
  const rest = said.filter(({ mood, task: other }) => mood === 'plain' || (mood === 'told' && !other));
  const kept = rest.filter(({ signs }) => /留/.test(signs));
  const more = rest.filter((each) => !kept.includes(each) && !READY.test(each.text));
  // `第一张是夜景` and `做了两张效果图` tell what is there.
  if (!first && more.some(({ signs }) => /[号房图这全]好|[做换要]了/.test(signs))) return null;
  if (!first && !more.some(({ signs }) => /[貌数号房这选果余再]/.test(signs))) return null;
  const isOfLooks = more.some(({ looks, unheard }) => !unheard && Object.keys(looks).length > 0);
  const isWished = (each: Clause) => isWish(each) || (isOfLooks && isChange(each));
  if (!first && !(more.length === said.length && more.every(isWished))) return null;
  const parts = said.filter((each) => orders.includes(each) || more.includes(each));
  // Who goes on with what has happened may only tell of it.
  const isRemark = said
    .slice(said.findLastIndex((each) => wanted.includes(each)) + 1)
    .some(({ mood }) => mood === 'told');
  const looks: Request['looks'] = Object.assign({}, ...parts.map((part) => part.looks));
  const isUnheard = ({ text, signs, mood, unheard, unwanted }: Clause) =>
    ((!!unheard || /因/.test(signs)) &&
      !READY.test(text) &&
      (mood === 'plain' || (mood === 'told' && task === 'render'))) ||
    unwanted.some((look) => !looks[look]);
  const beside = said.filter((each) => !kept.includes(each) && !wanted.includes(each) && isUnheard(each));
  // What a model is told in other ways, or cannot do, is nothing for it to read.
  const isForEngine = ({ mood, signs, text, unwanted, wanted: amount }: Clause) =>
    task === 'render' &&
    mood === 'plain' &&
    !unwanted.length &&
    !amount &&
    !/[人了好日若因忙旁限号选果余]/.test(signs) &&
    !/角度|视角|\d:\d|比例|尺寸|[横竖][版图构]|模型|引擎|换[^成]*(?:风格|时段|天气|批)/.test(text);
  return {
    task,
    isAsked: orders.every(({ mood }) => mood === 'asked') || said.some(({ mood }) => mood === 'question') || isRemark,
    isHalf: !first,
    isAgain:
      parts.some(({ signs, text }) => /[再换]/.test(signs) || /重[做来渲]/.test(text)) ||
      kept.some(({ signs, meant, fine, unheard }) => !unheard && !names(meant) && !names(fine) && !/余/.test(signs)),
    isAlso: orders.some(({ text }) => text.includes('也')),
    isAdded: parts.some(({ signs, text }) => /再.?数/.test(signs) && !/重/.test(text)),
    said,
    orders: first ? orders : parts,
    parts,
    looks,
    keep: kept.flatMap(({ text, unheard }) => (unheard ? text : [])),
    // `沙发换成墨绿色` is no remark.
    wishes: beside.filter(isForEngine).map(({ text, signs, out }) => ({
      text,
      isSure: /生.*换.*生/.test(signs) || (TAKES_AWAY.test(text) && !names(out)),
    })),
    unheard: [
      ...orders.flatMap((each) => each.unheard || []),
      ...beside.filter((each) => !isForEngine(each)).map(({ text }) => text),
      ...parts.flatMap(({ text }) => /不同的?(?:角度|视角|机位)/.exec(text)?.[0] ?? []),
    ],
    next: [...new Set(wanted.flatMap((each) => each.task ?? []))].filter((each) => each !== task),
  };
}

function isChange({ mood, signs, text, unheard }: Clause): boolean {
  return mood === 'plain' && !!unheard && (/[换再]|^外/.test(signs) || /更|一[点些]/.test(text));
}

/** Whether a part says how a picture is to look, though it may have words that nobody knows. */
function isWish({ mood, task, looks, unheard }: Clause): boolean {
  return mood === 'plain' && (!unheard || (task === 'render' && Object.keys(looks).length > 0));
}

/** Whether a request wants the last step taken back: `撤销刚才那步`. What is to be stopped or not done is refused. */
export function wantsUndo(text: string): boolean {
  return /^(?:请|麻烦|帮我|可以|把|刚才那?一?步|上一步)*(?:撤销|撤回|回退|undo)[^怎哪什？?]{0,12}$/i.test(text.trim());
}

export function names({ numbers, rooms }: Places): boolean {
  return numbers.length + rooms.length > 0;
}
