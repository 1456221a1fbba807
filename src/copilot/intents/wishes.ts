import type { RecipeBlocks } from '../../generation/recipes/blocks';

/** What a request says of the pictures that it wants. */
export interface Wishes {
  /** As it is written in the recipe: a preset's name, or another style. */
  style?: string;
  size?: '1K' | '2K' | '4K';
  weather?: string;
  /** The parts of the scene that are named. */
  scene: Partial<RecipeBlocks>;
}

type Words = readonly (readonly [words: RegExp, meaning: string])[];

/** Goes by the words themselves. */
const AS_SAID = '';

/** Styles of the recipe by what designers call them, then those that it does not offer. */
const STYLES: Words = [
  [/奶油/, '奶油风'],
  [/新中式/, '新中式'],
  [/意式(?:轻奢)?|轻奢/, '意式轻奢'],
  [/[侘诧]寂/, '侘寂'],
  [/暖木|原木/, '暖木居'],
  [/现代简约|现代风|简约风|现代/, '现代简约'],
  [
    /(?:北欧|[法日美欧英宋中]式|禅意|工业|极简|复古|中古|地中海|东南亚|孟菲斯|包豪斯|田园|新古典|南洋|波西米亚)(?:现代|简约|极简|复古|轻奢|田园|侘寂)?/,
    AS_SAID,
  ],
];

/** A time of the day that says when something is needed is none of the picture. */
const OF_PICTURE = '(?=的?(?:感觉|效果|光|样子|氛围|场景|版本|天空|$))';

const TIMES: Words = [
  [new RegExp(`夜景|夜晚|夜间|夜色|[雨雪]夜|晚上${OF_PICTURE}`), '夜晚 · 灯光'],
  [/黄昏|傍晚|日落|夕阳|晚霞/, '黄昏 · 暖光'],
  [new RegExp(`清晨|日出|晨光|(?:早晨|早上)${OF_PICTURE}`), '清晨 · 柔光'],
  [new RegExp(`上午${OF_PICTURE}`), '上午 · 明亮'],
  [new RegExp(`(?:中午|正午)${OF_PICTURE}`), '中午 · 晴朗'],
  [new RegExp(`(?:下午|午后)${OF_PICTURE}`), '午后 · 慵懒'],
];

const WEATHERS: Words = [
  [/雨[天景夜]|下雨/, '雨天'],
  [/雪[天景夜]|下雪/, '雪天'],
  [/阴天/, '阴天'],
  [/晴天/, '晴天'],
];

const VIEWS: Words = [
  [/天际线|城市(?:夜)?景/, '城市天际线'],
  [/园景/, '小区园景'],
  [/江景/, '江景'],
  [/山景/, '山景'],
  [/庭院/, '庭院景观'],
];

const NOBODY = /(?:不要|没有|去掉|无)(?:人物?|任何人)(?!造|工)/;

const PEOPLE: Words = [
  [NOBODY, '无'],
  [/一家三口|三口之家/, '三口之家'],
  [/[加有]一?个人/, '一人'],
  [/[加有]两个人/, '两人'],
];

const SCENE = { time: TIMES, view: VIEWS, people: PEOPLE };

/** Of pictures, and not of budgets or screens. */
const SIZES: Words = [
  [/(?<![\d.])[48四八]k(?![a-z\d]|屏|显示|电视|以内|以下|元|块|的?预算)/, '4K'],
  [/(?<![\d.])[2两二]k(?![a-z\d]|屏|显示|电视|以内|以下|元|块|的?预算)|(?<!变)高清(?!放大|化|一?[点些])/, '2K'],
  [/(?<![\d.])[1一]k(?![a-z\d]|屏|显示|电视|以内|以下|元|块|的?预算)/, '1K'],
];

/** All words for how a picture is to look, as a part of other patterns. */
export const LOOK = [STYLES, TIMES, WEATHERS, VIEWS, SIZES]
  .flatMap((words) => words.map(([{ source }]) => `(?:${source})`))
  .join('|');

/** Behind one of these, what is named is what the user does not want. */
const UNWANTED = /(?:不要|不想要|别用?|不用|不是|不需要|不必|从|去掉)$/;

const KEPT = /(?:保留|保持|别动|不要动|不动|不改|不要改).+|.+(?:不变|保持原样|别动|不要动|不动)$/;

/** What the parts of a request ask for. The later one counts where two differ: `从奶油风换成侘寂`. */
export function wishesIn(clauses: readonly string[]): Wishes {
  const find = (words: Words) => clauses.flatMap((clause) => wanted(clause, words) ?? []).at(-1);
  const scene: Partial<RecipeBlocks> = {};
  for (const [key, words] of Object.entries(SCENE)) {
    const found = find(words);
    if (found) scene[key as keyof typeof SCENE] = found;
  }
  const [style, weather, size] = [find(STYLES), find(WEATHERS), find(SIZES)];
  return {
    ...(style && { style }),
    ...(weather && { weather }),
    ...(size && { size: size as NonNullable<Wishes['size']> }),
    scene,
  };
}

/** `奶油风和侘寂风`: each would be pictures of its own. */
export function asksForSeveralStyles(clauses: readonly string[]): boolean {
  const style = `(?:${STYLES.map(([pattern]) => pattern.source).join('|')})风?格?`;
  const several = new RegExp(`${style}(?:和|、|与|跟|及|以及|还有)${style}`);
  return clauses.some((clause) => several.test(clause));
}

/** Whether a part of a request says what has to stay as it is. */
export function isKept(clause: string): boolean {
  return KEPT.test(clause);
}

/** The last thing of these that a clause wants. */
function wanted(clause: string, words: Words): string | undefined {
  const any = new RegExp(words.map(([pattern]) => `(${pattern.source})`).join('|'), 'g');
  const found = [...clause.matchAll(any)].findLast(({ 0: text, index }) => {
    return NOBODY.test(text) || !UNWANTED.test(clause.slice(0, index));
  });
  return found && (words[found.slice(1).findIndex(Boolean)]?.[1] || found[0].replace(/(?<!式)$/, '风'));
}
