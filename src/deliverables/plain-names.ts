const BY_PROGRAM = /^(微信图片|屏幕截图|截图|图片)[\d\s_.-]*$|^[\da-f-]{32,}$|!!\d{6}/i;

/** Without a number of some length, a name in Latin letters is one that somebody has chosen. */
const NUMBERED = /^[\w\s().!-]*\d{3,}[\w\s().!-]*$/;

/** What cameras and programs write beside their numbers. */
const THEIR_WORDS =
  /^(img|mg|dsc|dscf|dscn|dji|pxl|mvimg|gopr|vid|image|photo|picture|pic|scan|screen|shot|screenshot|wechat|at|am|pm|edited|copy)$/i;

/** Such names cameras, shops and programs give to their files: they tell nobody anything. */
export function isPlainName(name: string): boolean {
  if (BY_PROGRAM.test(name)) return true;
  return NUMBERED.test(name) && name.split(/[\s_().!-]+/).every((part) => /^\d*$/.test(part) || isTheirs(part));
}

/** A product is called Togo 1973 or PP503: its number has a word beside it, or is short. */
function isTheirs(part: string): boolean {
  return THEIR_WORDS.test(part) || /\d{4}/.test(part) || (/\d/.test(part) && part.length >= 8);
}
