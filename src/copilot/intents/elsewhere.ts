export const BY_TEXT = '请右击画布空白处，选「文生图节点」。';

const MAKE = '(?<![别不勿].{0,3})(?:[做画出来弄搞整渲转变]|生成)[^，。的得了好完过]{0,6}';
const OF_IT = '(?![的册])';

/** What the user makes on the canvas: how it is asked for, and the way there. */
const ELSEWHERE: readonly (readonly [order: RegExp, way: string])[] = [
  [
    new RegExp(`${MAKE}(?:彩平|彩色平面)图?${OF_IT}|平面图(?:直接|先|也)?(?:上[个下]?色|填色|渲染?(?!染?图))`),
    '给平面图上色我还不会。请在画布上右击平面图，选「平面表现」。',
  ],
  [
    new RegExp(`${MAKE}(?:概念(?:渲染|效果)?图|概念方案|意向图)${OF_IT}`),
    '画概念图我还不会。请在画布上右击平面图或照片，选「概念效果图」。',
  ],
  [
    /^(?:请|帮我|用)?文生图(?!节点|是)|[凭用按](?:文字|描述)(?:来|直接)?(?:出图|画一?[张幅]|生成(?:一?[张幅]|图))/,
    `凭文字出图我还不会。${BY_TEXT}`,
  ],
];

/** Where the user can make what they ask for, and the assistant has no task for; empty for all else. */
export function madeElsewhere(text: string): string {
  const isTold = /怎|什么|多少|了[。！!]*$/.test(text);
  return (!isTold && ELSEWHERE.find(([order]) => order.test(text))?.[1]) || '';
}
