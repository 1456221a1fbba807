/*
 * Builds the chat messages that ask a model for a book's texts: one question for the concept of
 * the whole design, one for the words of a single page. Both choose their vocabulary by the book's
 * design mode, write a system role and an instruction, and hand these to `question`, which puts
 * the pictures behind the text. Nothing is sent from here, and no state is kept.
 */
import { DESIGN_MODE_VISUAL } from '../../generation/recipes/design-modes';
import { joined } from '../../shell/texts';
import type { ChatMessage } from '../../tools/asking/vision-question';
import { captionOf } from '../books/config/items';
import type { LayoutConfig, LayoutItem } from '../books/config/layout-config';
import { layoutStyleMeta } from '../books/config/styles';

/** A picture as a model gets it, and what the book says of it. */
export interface WritersPicture {
  url: string;
  item: LayoutItem;
}

/** What a book shows, in the words of its questions. */
const SHOWN = {
  rooms: {
    company: '室内设计公司',
    pictures: '室内设计效果图',
    seen: '空间',
    clues: '空间关系、材质触感、光线与氛围、色彩秩序和生活方式',
    common: '空间关系、材质、光影与设计意图',
    title: '室内设计方案',
    subtitle: '空间效果图方案',
  },
  brand: {
    company: '视觉设计公司',
    pictures: '视觉设计画面',
    seen: '画面',
    clues: '构图关系、材质触感、光线与氛围、色彩秩序和品牌气质',
    common: '构图、材质、光影与品牌气质',
    title: '视觉平面设计',
    subtitle: '视觉底图与品牌版式',
  },
};

/** Asks what a whole design is about. */
export function conceptQuestion(layout: LayoutConfig, pictures: readonly WritersPicture[]): ChatMessage[] {
  const { company, pictures: shown, seen, clues, title, subtitle } = shownIn(layout);
  const text = [
    `请根据以下 ${pictures.length} 张${shown}，提炼整组方案共有的${seen}逻辑与气质。`,
    `项目标题：${layout.title.trim() || title}`,
    `副标题：${layout.subtitle.trim() || subtitle}`,
    `目标版式：${layoutStyleMeta(layout).label}`,
    '写一段可直接放进客户方案册的中文设计概念，约 180–260 字。',
    `要求：语言有文学性和画面感，同时克制、专业；从${clues}中，选取最有辨识度的线索；不要“高端大气”“温馨舒适”之类的空话，不要逐张罗列图片，不要编造品牌、地点或人物；只输出正文，不要标题、列表、Markdown 或解释。`,
  ];
  const writer = `你是${company}的方案主笔，擅长把${seen}观察写成克制、准确、有文学质感的中文设计概念。`;
  // Pictures are named from 1 in the order given: the one at place 0 is "效果图 1".
  return question(writer, text, pictures, (_, place) => `效果图 ${place + 1}`);
}

/** Asks for the words beside the pictures of one page, which is counted from 1. */
export function pageQuestion(
  layout: LayoutConfig,
  { page, pages }: { page: number; pages: number },
  pictures: readonly WritersPicture[],
): ChatMessage[] {
  const { company, pictures: shown, common, title } = shownIn(layout);
  // The JSON asked for here is what `parseLayoutPageCopyAnswer` reads. Its fallback for broken
  // JSON expects `title` before `body`, so the names and their order must change in both places or
  // in neither.
  const text = [
    `这是《${layout.title.trim() || title}》第 ${page}/${pages} 个效果图页。`,
    `版式风格：${layoutStyleMeta(layout).label}`,
    '图片信息：',
    ...pictures.map(({ item }, place) => `${place + 1}. 空间：${item.room.trim() || '未命名'}；机位：${viewOf(item)}`),
    '请为这一页写一组客户方案册文案，只返回 JSON：{"title":"4–12字短标题","body":"70–130字正文"}。',
    `正文说明这些视角共同呈现的${common}，语言专业、克制、有画面感；不要编造品牌或地点，不要使用列表或 Markdown。`,
  ];
  const writer = `你是${company}的方案文案编辑，擅长为${shown}撰写准确、克制、有文学质感的中文说明。`;
  // These numbers match the numbered lines in the text above, since both count the same array from
  // 1. That is how a model can tell which room and view belong to which picture.
  return question(writer, text, pictures, ({ item }, place) => `第 ${place + 1} 张：${viewOf(item)}`);
}

function question(
  writer: string,
  text: readonly string[],
  pictures: readonly WritersPicture[],
  nameOf: (picture: WritersPicture, place: number) => string,
): ChatMessage[] {
  // Each picture becomes two parts, its name directly followed by its image. Two pictures thus
  // give four parts, and with the instruction in front the user message has five.
  const shown = pictures.flatMap((picture, place) => [
    { type: 'text' as const, text: nameOf(picture, place) },
    { type: 'image_url' as const, image_url: { url: picture.url } },
  ]);
  return [
    { role: 'system', content: writer },
    { role: 'user', content: [{ type: 'text', text: text.join('\n') }, ...shown] },
  ];
}

function shownIn({ designMode }: LayoutConfig) {
  // Any mode other than the visual one, a missing one included, gets the words for rooms.
  return designMode === DESIGN_MODE_VISUAL ? SHOWN.brand : SHOWN.rooms;
}

/** Whoever writes knows the style, too. */
function viewOf(item: LayoutItem): string {
  return joined(captionOf(item), item.view) || '效果图';
}
