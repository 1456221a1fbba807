import { NUMERAL } from './numerals';
import { ROOMS } from './pictures-named';
import { LOOK } from './wishes';

/** What a sentence can order. `mark` is what only the user's own hand can do. */
export type Task = 'render' | 'upscale' | 'soft' | 'layout' | 'run' | 'continue' | 'mark';

/** An order in one part of a request. */
export interface Order {
  task: Task;
  /** Where the word for it stands in its part, and where that ends. */
  at: number;
  end: number;
  /** It is put as a question, `能帮我把这张渲成夜景吗`, or can be a remark: `渲染夜景的技巧`. */
  isAsked: boolean;
}

/**
 * Rooms, and the words for how a picture is to look, are these signs while an order is looked for: there are many of them, and
 * patterns with lists of them within would take forever for some texts.
 */
const [A_ROOM, A_LOOK] = ['□', '※'];
const ANY_ROOM = new RegExp(ROOMS.join('|'), 'g');
const ANY_LOOK = new RegExp(LOOK, 'g');

const PICTURE = '图片?|照片|相片|效果图|渲染图|白模|线稿|草图|截图|附件';
/** What a render is described by between the verb and the word for it. */
const OF_RENDER = `(?:(?:${NUMERAL}|几)?[张版套个组幅]|一?下|些|这|那|成|为|出|的|不同|感觉|风格?|渲染|效果(?!图)|和|、|${A_ROOM}|${A_LOOK}){0,12}`;
const ENDS =
  '(?=$|[吧呗啊呀哦]$|发?给我|给(?:客户|业主|甲方|老板)(?:看看?|过目|汇报|确认)?$|就行|即可|[好行]吗$|可以吗$|吗$)';

/** The words of an order. What may follow them keeps them apart from `渲染太慢` and `渲染的图`. */
const VERBS: readonly (readonly [task: Task, words: RegExp])[] = [
  ['mark', /(?:圈选|框选|圈出|圈起|标记|局部重绘)(?!好|完|过|了|节点|工具|的|结果|已|怎么|和|与|功能)/],
  [
    'render',
    new RegExp(
      [
        `渲染?(?!发)(?:${ENDS}|(?=了吧?$|一?下|一[次遍]吧?$|${NUMERAL}[张版套个组幅、到至~-]|个|成|为|出(?!来)|到|得(?!太|不|很|真|好|有)|效果图|(?<!染)图$|图片$|图\\d(?!倍)|这|那|它|第|选中|全部|所有|(?:最后|倒数)第?[那这]?(?:${NUMERAL})?[张幅个]|[前后]面?(?:${NUMERAL}|几)[张幅个]|[前后]面[的这那]|${A_ROOM}|${A_LOOK}))`,
        `(?<![导列指输退找选挑看认得突拿给取搬移放展派付支])出${OF_RENDER}(?:效果|渲染)?图片?(?:${ENDS}|(?=了吧?$|${A_LOOK}))`,
        `(?:生成|制作|[做来画弄整要])(?!的)${OF_RENDER}(?:效果|渲染)图${ENDS}`,
        // A picture that is given such a name is no render.
        `[变转改换][成为](?!${A_ROOM})${OF_RENDER}(?:效果|渲染)图${ENDS}`,
        `生成(?!的)${OF_RENDER}图片?${ENDS}`,
        `出第${NUMERAL}张(?:图片?)?(?=$|看看)`,
        `(?:[出来]|生成)(?:${NUMERAL}|几)(?:[张版套]|个版本)(?:${A_LOOK}|的|风格?){0,12}${ENDS}`,
      ].join('|'),
    ),
  ],
  [
    'upscale',
    /(?:高清|无损)?放大|放到(?=[248两二四八]k)|高清化|变高清|高清一?[点些]|[变弄搞做调]得?更?清晰(?:一?[点些])?|更?清晰一?[点些]|(?:提高|提升|增强)(?:一下)?(?:清晰度|分辨率|画质)/,
  ],
  [
    'soft',
    /(?:提取|识别|整理|列(?:出|一?下|个|一份))[^把]{0,10}?(?:软装|家具|选品|单品|陈设)(?=$|[清列]单|列表|和|与|并|、|吧|出来|表)|(?:生成|做|出|拉)[^把]{0,8}?(?:选品|(?:软装|家具|单品)(?:清单|列表))(?:清单)?(?=$|吧|给|出来)|(?:软装|家具|选品|单品|陈设)(?:都|全部|也)?(?:提取|识别|列|整理)/,
  ],
  [
    'layout',
    new RegExp(
      `排(?:一?下|个)?版(?:${ENDS}|(?=$|吧|一?下|成|出|了$|这|那|第|${NUMERAL}|好吗))|排成|(?:[做出编弄来]|生成|制作|整理|汇总|创建)(?:成|出|一?[本份套个]){0,4}[^把导]{0,8}?(?:方案[册书]|提案册?|作品集|[画图]册|(?:网页|pdf|ppt)(?:版|文件|格式)?(?:的?方案)?)(?:${ENDS}|(?=发给(?:客户|业主|甲方|老板)$))`,
    ),
  ],
  [
    'continue',
    /^(?:那|就|好的?|请|你|帮我)*(?:继续|接着)(?:渲染?|生成|出图|放大|提取)(?=吧?$|一?下$)|继续(?:运行|执行|跑|做|完成|剩)?(?=$|吧?$|完|下去|剩|后面|下面|一?下|没)|接着(?:跑|做|来|运行|执行)|(?:剩下|没跑完|没做完|没完成)的?(?:都|也|全部)?(?:跑|做|运行|执行)|(?:运行|执行|跑)(?=$|[吧呗啊]$|一?下$|起来$|了吧?$)|^(?:确认|确定|开始)(?:运行|执行)?(?=吧?$)/,
  ],
  [
    'run',
    /(?:运行|执行|跑)(?:一?下)?(?=选中|选择|当前|这|那|全部|所有|它|工作流|节点|群组|流程)|(?:工作流|节点|群组|流程)(?:都|全部)?(?:运行|执行|跑)/,
  ],
];

/**
 * All that can stand before an order. Whatever is left over makes it something else: that somebody else wants it, that it is
 * for later, or has been done.
 */
const BEFORE = new RegExp(
  [
    `(?:除了?)?(?:倒数第|第|[前后]面?|最后|倒数)?(?:${NUMERAL}|几)?(?:[、和到至~-]第?${NUMERAL})*[张个幅号组套]`,
    `(?:[\\u4e00-\\u9fa5${A_ROOM}]{1,5}的)?(?:${PICTURE})(?:${NUMERAL}(?:[到和、至](?:图|第)?${NUMERAL})*)?`,
    A_ROOM,
    A_LOOK,
    // What is done to the pictures first, or what they are to go by.
    '(?:把|将|给|用|按照?|照着?|根据|参考|以(?!后)|换个|加上?|保持|保留)[^，]{0,18}$',
    '[\\u4e00-\\u9fa5]{0,6}(?:换|改|变)成[^，]{1,12}$',
    '请|麻烦|帮忙|帮我?|给我?|替我|你|您|我们?(?!先|来|自己|再|去|就|马上|现在|$)|想要?|需要?|要|可不可以|能不能|可以|可否|能否|能|vizu|ok|好[的了]?|行|嗯|那么?|而是|是',
    '这批?|那|些|空间|房间|机位|它们?|选中|选择|当前|其[他余]|剩下|除了?|以外|之外|外|的|和|与|跟|、|里面?|中',
    '就|只|先|再|直接|现在|马上|立刻|赶紧|快|重新|重|然后|接着|并且|也|都|全部|所有|全|统一|批量|一起|分别|各|每|来|开始|继续|多|另外|还|得|风格?|感觉',
  ].join('|'),
  'g',
);

const VERSIONS = new RegExp(`${NUMERAL}(?:版|个版本)`, 'g');

/** What is refused or stopped, and not ordered. `不如` and `不变` refuse nothing, and `别墅` is a house. */
const FILLERS =
  '要|用|必|想|需要?|着?急着?|急于|再|先|给我?|帮我|自动|直接|随便|擅自|去|让它?|当前的?|正在|所有的?|全部|重新|打算|准备|会|允许|提前|继续|批量|任何|马上|现在|立刻|立即|又|都|的';
const REFUSED = new RegExp(
  `(?:不(?!如|妨|过|仅|但|错|变|动|改|同)|(?<![分特区个类级])别(?!墅|的)|勿|莫|甭|无需|[未没]有?|停止?掉?|取消|终止|中止|暂停|暂缓|禁止|避免|放弃|拒绝|谁让你)(?:${FILLERS}){0,8}(?:(?:把|对|将)[^渲]{0,14})?$`,
);
const TAKEN_BACK = /^.{0,12}?(?:先不|先别|先等|先停|先放|就?不用|就?不要|就?不必|免了|算了|取消|暂停|不急|以后再|等等)/;

/** What is said of something that is being done, or has been: `渲到一半`, `渲染的时候`. */
const TOLD = /的时候|[之以][前后]|一半|问题|不[行对好够到]|太|有点|很(?!多)|小时|分钟/;
/** How it has turned out: `渲染第3张偏暗` and `渲染客厅少了窗户`. */
const TURNED_OUT = new RegExp(
  [
    '不[错像亮见清准搭]|失真|变形|糊了?$|[变发][暗亮黄红蓝绿灰白黑冷暖]了?$|偏[暗亮黄红蓝绿灰白黑]了?$',
    '[少没丢缺]了|多了(?!解)|只[出有给]了?\\d|一样$|是.{1,3}的$',
    '有(?:重影|水印|瑕疵|噪点|色差)|(?<!更)(?:好看|漂亮|清晰|满意|ok)$|重叠|漏了|完成了?$|比.+[好差]$',
    '[花扣]了|觉得|不喜欢',
  ].join('|'),
);
const TROUBLE =
  /失败|报错|出错|太慢|好慢|没反应|卡住|卡了|卡死|停在|死机|崩溃|崩了|闪退|[黑蓝]屏|断[网电线]|停电|掉线|连不上|打不开|出不来/;
/** What has happened: `窗户没了`, `等了半小时`. What is enough, or ready by now, is a reason to begin: `材质改好了`. */
const HAPPENED = new RegExp(
  `了(?:${NUMERAL}|我|你|半|好?几)|(?<!可以|确认|辛苦|麻烦|拜托|[就行够好完过定齐全对谢用要算催急你])了$`,
);
/** What is wished or not wished for has not happened. */
const WISHED = /别(?!墅|的)|不[要用]|记得|保留|保持/;
/** Words by which something is asked for, and not only named. */
const ASKING = /把|将|帮|请|麻烦|给我|替我|想|要|需|可以|能|就|先|再|重|直接|马上|赶紧|开始|一?下|[吧呗]|成|为/;
const QUESTION =
  /怎么|如何|为什么|为何|什么|哪|多少|多久|多大|是否|要不要|是不是|会不会|有没有|该不该|需不需要|值不值|区别|意思|谁|干嘛|呢$|(?:有|需要?|还要|差|剩)几[张个]/;
const MAYBE = /吗$|么$|嘛$|行不行|好不好|可不可以|能不能|可否|能否/;
/** A question that asks for it to be done. */
const POLITE =
  /^(?:请问|那|你|您|vizu|现在|是否)*(?:可不可以|能不能|可否|能否|能够?|可以)(?:请|麻烦)?(?:你|您)?(?:帮|替|给|把|将|麻烦)|(?:好|可以|行)(?:吗|么|不好|不行)$/;

/** What a part of a request orders, in its order; nothing when it only tells, asks or refuses. */
export function ordersIn(said: string, isQuestion = false): Order[] {
  const clause = signed(said);
  if (QUESTION.test(clause) || TROUBLE.test(clause)) return [];
  const isAsked = isQuestion || MAYBE.test(clause);
  if (isAsked && !POLITE.test(clause)) return [];
  const found = VERBS.flatMap(([task, words]) => {
    const match = words.exec(clause);
    return match ? { task, at: match.index, end: match.index + match[0].length, isAsked } : [];
  });
  return found
    .filter((order) => isOrdered(clause, order))
    .map((order) => ({ ...order, isAsked: isAsked || !isPlain(clause, order) }))
    .sort((one, other) => one.at - other.at);
}

/** Whether a part of a request may order something though it reads as none: nothing in it speaks against that. */
export function mayOrder(said: string): boolean {
  const clause = signed(said);
  if (QUESTION.test(clause) || TROUBLE.test(clause) || MAYBE.test(clause)) return false;
  return VERBS.every(([, words]) => {
    const match = words.exec(clause);
    return !match || !(REFUSED.test(clause.slice(0, match.index)) || isTold(clause, match.index));
  });
}

/**
 * What is to be thought of an order by what is said after it: `渲染客厅，电脑死机了` only tells of one, and whoever goes on
 * with how it has turned out may do so, too.
 */
export function orderBefore({ task }: Order, clause: string, after: readonly string[]): 'meant' | 'unsure' | 'told' {
  if (task === 'continue') return 'meant';
  const isPlainlyAsked = ASKING.test(clause);
  const trouble = after.find((each) => TROUBLE.test(each));
  if (trouble) return isPlainlyAsked || /刚|之前|上次|昨/.test(trouble) ? 'unsure' : 'told';
  // That a picture is blurred is why it is enlarged.
  const isOver = after.some(
    (each) => (HAPPENED.test(each) || TURNED_OUT.test(each)) && !WISHED.test(each) && !mentionsTask(each),
  );
  return isOver && !isPlainlyAsked && task !== 'upscale' ? 'unsure' : 'meant';
}

/** Whether a part of a request speaks of a task in any way, such as to refuse it. */
export function mentionsTask(clause: string): boolean {
  return VERBS.some(([, words]) => words.test(signed(clause)));
}

/** What a part of a request says no to, or ends. */
export function refusedIn(said: string): Task[] {
  const clause = signed(said);
  if (QUESTION.test(clause)) return [];
  return VERBS.flatMap(([task, words]) => {
    const match = words.exec(clause);
    return match && REFUSED.test(clause.slice(0, match.index)) ? task : [];
  });
}

/** Whether a part of a request only says which pictures are meant, and how they are to look. */
export function onlyDescribes(clause: string): boolean {
  return signed(clause).replace(VERSIONS, '').replace(BEFORE, '') === '';
}

function signed(clause: string): string {
  return clause.replace(ANY_LOOK, A_LOOK).replace(ANY_ROOM, A_ROOM);
}

function isOrdered(clause: string, { task, at, end }: Order): boolean {
  const [before, after] = [clause.slice(0, at), clause.slice(end)];
  if (REFUSED.test(before.replace(/能不能|可不可以/g, '能')) || TAKEN_BACK.test(after)) return false;
  if (before.replace(BEFORE, '') !== '') return false;
  if (isTold(clause, at)) return false;
  // `出图了` tells, `把这些都渲了` and `可以出图了` order.
  if (/(?<!就[行好]|可以)了$/.test(clause) && !/把|将|可以|能/.test(before)) return false;
  if (task === 'layout') return !/导出|下载|打印|保存/.test(clause);
  return task !== 'upscale' || isOfPictures(before, after);
}

/** Whether the word for a task, which stands there, begins a remark. `把主卧渲成和客厅一样` wishes how it is to turn out. */
function isTold(clause: string, at: number): boolean {
  const isWished = /把|将/.test(clause.slice(0, at)) && !clause.endsWith('了');
  const rest = clause.slice(at);
  return TOLD.test(rest) || (!isWished && TURNED_OUT.test(rest));
}

/** What can follow the word for a render: of what, how many, and how they are to look. */
const AFTER_RENDER = new RegExp(
  [
    `(?:倒数第|[第前后]面?[那这]?|(?:最后|倒数)[那这]?)?(?:${NUMERAL}|几)?(?:(?:[、和跟到至~-]第?|第)${NUMERAL})*[张个幅号版套组次遍种]`,
    `(?:${PICTURE})(?:${NUMERAL}(?:[、和到至~-](?:图|第)?${NUMERAL})*)?|${A_ROOM}|${A_LOOK}`,
    // More words on that: `窗外要有海景`, `有壁炉的客厅`, `沙发不变` and `成木地板`.
    '(?:不?[换改变加用配带]|去掉|保留|保持|不要|不变|要有?|没?有|光线|灯光|墙面?|地[板面]|窗外|参考|按照?|照着?)(?![花扣收]?[钱费]|点数?$|\\d)[^，]{1,18}$',
    '[\\u4e00-\\u9fa5]{1,6}(?:不[变动]|感)$|成(?!.*(?:这样|那样|客户|显得|[不了贵慢快好差脏丑假歪深浅]))[^，]{1,6}$',
    `[\\u4e00-\\u9fa5]{1,12}的(?:${A_ROOM}|感觉|风格?|效果|样子|氛围|画面|场景|版本|图片?|照片|机位)`,
    '[这那它们些批类个]|全部|所有|选中|当前|剩下|其[他余]|都|给(?:我|客户|业主|甲方|老板)(?:看看?|过目|汇报|确认|[选挑])?',
    '一?[下些点]|成|为|出|得|到|更|再|和|跟|与|、|的|了|吧|呗|啊|呀|好?[吗嘛]|就行|即可|风格?|感觉|效果|渲?染|样子|精装|新|特别|漂亮|清晰|好看|明亮|通透|[亮暗暖冷]|像|一样|现在|可以',
    '机位|[视广]角|角度|空间|房[间子]|方案|色调|分辨率|[大横竖]图|[横竖]版|小样|[开关]灯|做?个?对比',
    '来|我?看看?|试试?|以外|之外|除外|不渲染?|(?:客户|业主|我)(?:喜欢|选)',
  ].join('|'),
  'g',
);

/** Whether nothing is left over that would make a remark of an order. */
function isPlain(clause: string, { task, end }: Order): boolean {
  return task !== 'render' || clause.slice(end).replace(AFTER_RENDER, '') === '';
}

/** What can follow an enlargement, and what it can be of. */
const BESIDE_UPSCALE = new RegExp(
  [
    `(?:倒数第|第|前|后|最后|倒数)?(?:${NUMERAL}|几)?(?:[、和到至~-]第?${NUMERAL})*[张个幅倍号]`,
    `除了?${A_ROOM}(?:以外|之外|外)|${A_ROOM}(?:的|那|这)?(?:${NUMERAL}|几)?张`,
    `(?:${A_ROOM}|[\\u4e00-\\u9fa5]{2,4})(?:的|那|这)(?:几?张)?(?:${PICTURE})`,
    `(?:[\\u4e00-\\u9fa5]{2,5}的)?(?:${PICTURE})(?:${NUMERAL}(?:[到和、至](?:图|第)?${NUMERAL})*)?`,
    `${A_LOOK}|\\d+x|短边\\d*|分辨率|清晰度|高清`,
    '(?:我|客户|业主)?(?:效果|质量)?最(?:好看?|漂亮|喜欢|满意)',
    '请|麻烦|帮忙?我?|给我?|我|你|想|要|需要|把|将|对|这批?|那|些|几|它们?|都|全部|所有|全|一起|其[他余]|剩下|选中|当前|除了?|以外|之外',
    '再|先|只|就|而?是|直接|现在|重新|然后|接着|并且|也|可以|能不能|能|得|到|成|为|至|行|即可|好|吧|了|一?下|一?[点些]|的|吗|在',
  ].join('|'),
  'g',
);

/** `把沙发放大` is no order for a picture, and `放大一点` alone can mean the view. Only pictures of a room have so many pixels. */
function isOfPictures(before: string, after: string): boolean {
  if (/^一?[点些]/.test(after) && !new RegExp(`${PICTURE}|张`).test(before)) return false;
  const isOfRoom = new RegExp(`^[到至]${A_LOOK}`).test(after);
  return [before, after].every(
    (part) => part.replace(BESIDE_UPSCALE, '').replaceAll(isOfRoom ? A_ROOM : '', '') === '',
  );
}
