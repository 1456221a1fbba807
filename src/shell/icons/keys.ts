import type { IconName } from './glyphs';

/** `data-act` keys of the floating island. */
export const ACT_ICONS = keys({
  inpaint: 'inpaint',
  mark: 'mark',
  'continue-mark': 'continueMark',
  reverse: 'reverse',
  hd: 'upscale',
  removebg: 'removebg',
  layers: 'layers',
  panorama: 'panorama',
  compare: 'compare',
  star: 'star',
  gen: 'generate',
  generate: 'generate',
  material: 'material',
  layout: 'layout',
  soft: 'soft',
  note: 'note',
  light: 'light',
  more: 'more',
  settings: 'settings',
  swap: 'swap',
});

/** `data-rail` keys of the tool rail. The theme button is missing on purpose: its glyph follows the theme. */
export const RAIL_ICONS = keys({
  'drawer-left': 'assets',
  import: 'import',
  arrange: 'arrange',
  versions: 'versions',
  fit: 'fit',
});

/** `data-node`, `data-a` and `data-up` keys of menu buttons. */
export const MENU_ICONS = keys({
  edit: 'edit',
  rename: 'rename',
  delete: 'trash',
  export: 'export',
  import: 'import',
  copy: 'copy',
  paste: 'paste',
  info: 'info',
  hint: 'info',
  more: 'more',
  settings: 'settings',
  params: 'sliders',
  lock: 'lock',
  refresh: 'refresh',
  retry: 'refresh',
  reset: 'refresh',

  workflow: 'workflow',
  arrange: 'arrange',
  'arrange-all': 'arrange',
  expand: 'fit',
  add: 'add',
  node: 'add',
  note: 'note',
  line: 'link',
  links: 'link',
  unlink: 'linkOff',
  lines: 'eye',
  show: 'eye',
  open: 'eye',
  hide: 'eyeOff',
  top: 'top',
  up: 'up',
  down: 'down',
  bottom: 'down',

  image: 'image',
  ref: 'image',
  source: 'image',
  compare: 'compare',
  both: 'compare',
  inpaint: 'inpaint',
  mark: 'mark',
  'continue-mark': 'continueMark',
  reverse: 'reverse',
  panorama: 'panorama',
  upscale: 'upscale',
  'upscale-local': 'upscale',
  'online-upscale': 'upscale',
  fliph: 'flipH',
  flipv: 'flipV',
  rotl: 'rotateLeft',
  rotr: 'rotateRight',

  generator: 'generate',
  text2img: 'generate',
  gen: 'generate',
  chat: 'chat',
  concept: 'star',
  anchor: 'star',
  plan: 'grid',
  layout: 'layout',
  material: 'material',
  soft: 'soft',
  light: 'light',
});

/** The glyph that goes with what an entry of a menu does. */
export function menuIcon(key: string): IconName | undefined {
  return MENU_ICONS.get(key);
}

function keys(glyphs: Record<string, IconName>): ReadonlyMap<string, IconName> {
  return new Map(Object.entries(glyphs));
}
