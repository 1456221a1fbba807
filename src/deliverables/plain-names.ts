/** Such names cameras, shops and programs give to their files: they tell nobody anything. */
const PLAIN = /^[\w\s().!-]*\d{3,}[\w\s().!-]*$|^(微信图片|屏幕截图|截图|图片)[\d\s_.-]*$/;

export function isPlainName(name: string): boolean {
  return PLAIN.test(name);
}
