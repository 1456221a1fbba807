import './icons.css';

export { decorateMenu, hydrateStatic } from './buttons';
export type { IconName } from './glyphs';
export { menuIcon } from './keys';
export { glyphPath } from './path';
export { icon, svg } from './svg';
