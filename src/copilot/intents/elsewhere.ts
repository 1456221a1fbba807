export const BY_TEXT = '请右击画布空白处，选「文生图节点」。';

const MAKE = '(?<![别不勿].{0,3})(?:[做画出来弄搞整渲转变]|生成)[^，。的得]{0,6}';

/** What the user makes on the canvas: how it is asked for, and the way there. */
const ELSEWHERE: readonly (readonly [order: RegExp, way: string])[] = [
  [
    new RegExp(`${MAKE}(?:彩平|彩色平面)|平面图?[^，。的]{0,4}(?:上色|填色|渲染)|给[^，。]{0,6}平面图?(?:上色|填色)`),
    '给平面图上色我还不会。请在画布上右击平面图，选「平面表现」。',
  ],
  [
    new RegExp(`${MAKE}(?:概念(?:渲染|效果)?图|概念方案(?!册)|意向图)`),
    '画概念图我还不会。请在画布上右击平面图或照片，选「概念效果图」。',
  ],
  [/^(?:请|帮我|用)?文生图(?!节点|是)|[凭用按](?:文字|描述)[^，。]{0,4}[出画生]/, `凭文字出图我还不会。${BY_TEXT}`],
];

/** Where the user can make what they ask for, and the assistant has no task for; empty for all else. */
export function madeElsewhere(text: string): string {
  const isTold = /怎|什么|多少|了[。！!]*$/.test(text);
  return (!isTold && ELSEWHERE.find(([order]) => order.test(text))?.[1]) || '';
}
