/** What programs write into the names of their files, beside numbers. In Latin letters, these are whole words, also joined. */
const WORD = `(?:${[
  '企业微信|微信|QQ|钉钉|飞书|(?:屏幕|网页)?(?:图片|照片|截图|截屏|快照)(?:编辑)?',
  '场景号?|视图|相机|摄影机|未命名|未标题|无标题|上午|下午',
  String.raw`(?<!\p{L})(?:com[.][a-z.]+(?![a-z.])|(?:${[
    'IMG(?:_E)?|MG|DSC[FN]?|DJI|PXL|VID|MVIMG|GOPR|mmexport|wx_camera|WeChat|WhatsApp|WA|ChatGPT',
    'Image|Photo|Picture|Pic|Scan|Screen|shot|Snipaste|PixPin',
    'Enscape|D5|Render|Lumion|(?:VRay)?Cam(?:era)?|Scene|Untitled|at|am|pm|HDR|edited|copy',
  ].join('|')})+)(?!\p{L})`,
].join('|')})`;
/** What shops and chat programs call their pictures. */
const CODE = String.raw`(?<![\w-])(?:[\w-]*!!\d{6}[\w.-]*|[\da-f-]{32,}|(?=\w*\d[a-z]+\d)[a-z\d]{16,})(?![\w-])`;
const TIME = String.raw`\d[\d年月日_.:-]{3,}`;

const THEIRS = new RegExp(String.raw`${WORD}|${CODE}|(?<!\p{L})[a-z]{1,2}\d{5,}|@\dx`, 'giu');
/** A short number belongs to the words behind it: 图片 3 人沙发. */
const APART = new RegExp(
  String.raw`(?<!\S)(?:_?(?:${WORD}[\s_.-]*)+${TIME}(?:\s(?:at |上午|下午)?${TIME})*(?:\s?[(（]\d+[)）]|@\dx)?|${CODE})(?!\S)`,
  'giu',
);

/** Eight characters, as cameras write them: _DSF1234, 5D4A1234. */
const BY_CAMERA = /^(?=\w{0,3}[\d_])\w{4}\d{4}$/;
/**
 * Without a blank or a Chinese character, five digits in a row, a number such as 001, or four numbers that are no sizes: no user
 * writes that.
 */
const BY_PROGRAM = /^(?=.*(?:\d{5}|(?<!\d)0(?:0|\d\d(?!\d))|(?:\d+[^\dx.]\D*){3}\d))[!-~]+$/;
const COUNTED = /\s?\(\d+\)$/;

/** What is written behind the name of a copy, and of the result that was chosen. */
const COPIED = /\s*·\s*正稿$|\s*-?\s*(?:的副本|副本|拷贝)(?:\s?\d+|\s?[(（]\d+[)）])?$/;
/** Files are numbered for their order: 01 客厅, 02-主卧. */
const IN_ORDER = /^0+[1-9]\d*[\s_.、-]+(?=\D)/;

/** How tools call what they have made of a picture. Behind some of their words is its own name. */
const MADE_BY_TOOL = /^(高清放大|本地放大|局部重绘|全景修复|标记图?|软装植入)(?=\s|$)/;
const BEFORE_NAME = /^(高清放大[^·]*·\s*短边\s*\d+|本地放大[^·]*|标记图|文生图|视觉平面)\s*·\s*/;
const BEHIND_NAME = /(\s*·\s*(锐化版|去背景|重绘|变体\s*\d+))+$/;

/** No program calls its file by more characters, and to look for its words in a name without end takes as long. */
const LONGEST = 255;

/** A picture's name as the user has written it, whole; empty where it tells only what a program has called its file. */
export function wordsOfUser(name: string): string {
  if (name.length > LONGEST) return name;
  const given = name.trim().replace(COPIED, '');
  const own = given.replace(IN_ORDER, '').replace(COUNTED, '');
  if (BY_CAMERA.test(own) || BY_PROGRAM.test(own)) return '';
  return /\p{L}/u.test(given.replace(THEIRS, ' ')) ? given.replace(APART, '').trim().replace(IN_ORDER, '') : '';
}

/** A name without what tools have added to it; empty where nothing else is left. */
export function withoutTools(name: string): string {
  if (name.length > LONGEST) return name;
  const own = name.replace(BEFORE_NAME, '').replace(BEHIND_NAME, '');
  return MADE_BY_TOOL.test(own) ? '' : own;
}
