/** What chat programs, screenshots, cameras and renderers write before a number. */
const THEIR_TITLES = [
  '(?:企业微信|微信|QQ|钉钉|飞书|屏幕|网页)?(?:图片|照片|截图|截屏|快照)(?:编辑)?|企业微信|微信|飞书',
  '场景号?|视图|相机|摄影机|未命名|未标题|无标题',
  'IMG(?:_E)?|DSC[FN]?|DJI|PXL|mmexport|wx_camera|(?:WeChat |ChatGPT )?Image|Photo|Screenshot|Snipaste|PixPin',
  'Enscape|D5[_ ](?:Image|Render)|Lumion|(?:VRay)?Cam(?:era)?|Scene|Untitled',
].join('|');

/** A short one in front of words belongs to these, as in 图片 3 人沙发; behind words, it tells views apart: 客厅 场景 2. */
const THEIR_NUMBER = String.raw`[\s_.(（-]*(?:\d[\d年月日_.:-]{3,}|(?<!\p{L}\P{L}+(?:${THEIR_TITLES})\P{L}*)\d{1,3}(?![-\d]|\s*\p{L}))`;
const TIME = String.raw`(?:\s?(?:at|上午|下午)?\s?\d{1,2}[.:_]?\d{2}[\d.:_]*)?`;
const COPY = String.raw`(?:[)）]|\s?[(（]\d+[)）]|@\dx)?`;

/** Behind Latin letters, they are words of a name: Sea Scene 301. */
const TITLED = new RegExp(
  String.raw`(?:^\d+[\s_.、-]+|(?<!\p{L}|[a-z][\s_.-]*))(?:${THEIR_TITLES})${THEIR_NUMBER}${TIME}${COPY}`,
  'giu',
);
const TITLE_ALONE = new RegExp(`^(?:${THEIR_TITLES})$`, 'iu');
const AT_ENDS = /^[\s_.、·-]+|[\s_.、·-]+$/g;

/** What is written behind the name of a copy, and of the result that was chosen. */
const COPIED = /\s*·\s*正稿$|\s*-?\s*(?:的副本|副本|拷贝)(?:\s?\d+|\s?[(（]\d+[)）])?$/;

const BY_PROGRAM = /^[\da-f-]{32,}$|!!\d{6}|^\d+$/i;

/** Without a number of some length, a name in Latin letters is one that somebody has chosen. */
const NUMBERED = /^[\w\s().!@-]*\d{3,}[\w\s().!@-]*$/;

/** What cameras and programs write beside their numbers. */
const THEIR_WORDS =
  /^(img|mg|dsc|dscf|dscn|dji|pxl|mvimg|gopr|vid|image|photo|picture|pic|scan|screen|shot|screenshot|wechat|at|am|pm|edited|copy)$/i;

/** How tools call what they have made of a picture. Behind some of their words is its own name. */
const MADE_BY_TOOL = /^(高清放大|本地放大|局部重绘|全景修复|标记图?|软装植入)(?=\s|$)/;
const BEFORE_NAME = /^(高清放大[^·]*·\s*短边\s*\d+|本地放大[^·]*|标记图|文生图|视觉平面)\s*·\s*/;
const BEHIND_NAME = /(\s*·\s*(锐化版|去背景|重绘|变体\s*\d+))+$/;

/**
 * What the user has written of a name: cameras, shops, chat programs and renderers give names to their files that tell nobody
 * anything.
 */
export function wordsOfUser(name: string): string {
  const given = name.trim().replace(COPIED, '');
  const left = given.replace(TITLED, ' ').trim();
  const words = left === given ? given : left.replace(AT_ENDS, '');
  return isPlain(words) ? '' : words;
}

/** A name without what tools have added to it; empty where nothing else is left. */
export function withoutTools(name: string): string {
  const own = name.replace(BEFORE_NAME, '').replace(BEHIND_NAME, '');
  return MADE_BY_TOOL.test(own) ? '' : own;
}

function isPlain(name: string): boolean {
  if (BY_PROGRAM.test(name) || TITLE_ALONE.test(name)) return true;
  return NUMBERED.test(name) && name.split(/[\s_().!@-]+/).every((part) => /^\d*$/.test(part) || isTheirs(part));
}

/** A product is called Togo 1973 or PP503: its number has a word beside it, or is short. */
function isTheirs(part: string): boolean {
  return THEIR_WORDS.test(part) || /\d{4}/.test(part) || (/\d/.test(part) && part.length >= 8);
}
