/** How a room is to be rendered, whichever model does it. */
export interface PromptRecipe {
  model?: string;
  styleName: string;
  /** The scene, part by part. */
  blocks: ReadonlyArray<{ key: string; name: string; value: string; on: boolean }>;
  weather?: string;
  /** The user's own view out of the windows goes along. */
  hasExterior?: boolean;
  /** Further pictures go along, of which none is the room. */
  isAmongOthers?: boolean;
  /** What has to stay, in the user's words; of a picture that is refined, also what is to change. */
  constraint?: string;
  isRefined?: boolean;
  /** How firmly the structure is held, from 0 to 1. */
  strength?: number;
  /** `atmosphere` takes only light and mood from a reference; anything else its materials too. */
  referenceMode?: string;
  /** The room itself must not change at all. */
  structureLocked?: boolean;
  /** The look comes from the user's own reference, and not from the style. */
  styleReferenceFirst?: boolean;
  aspect?: string;
}

export type LockLevel = 'absolute' | 'strict' | 'basic' | 'free';

const ASPECT_WORDS = new Map([
  ['1:1', '正方形 1:1 画幅'],
  ['4:3', '4:3 横幅画幅'],
  ['3:2', '3:2 横幅画幅'],
  ['16:9', '16:9 宽银幕横幅画幅'],
  ['9:16', '9:16 竖幅画幅'],
  ['2:1', '2:1 超宽全景画幅'],
  ['2:3', '2:3 竖幅画幅'],
  ['3:4', '3:4 竖幅画幅'],
  ['4:5', '4:5 竖幅画幅'],
  ['5:4', '5:4 横幅画幅'],
  ['21:9', '21:9 超宽全景画幅'],
]);

/** The aspect in words; empty when the model is free to choose. */
export function aspectPhrase(aspect?: string): string {
  return aspect && aspect !== 'auto' ? `输出${ASPECT_WORDS.get(aspect) ?? aspect}，按此宽高比构图` : '';
}

/** What the prompt calls the picture of the room. */
export function roomPicture({ structureLocked, isAmongOthers }: PromptRecipe): string {
  return structureLocked || isAmongOthers ? '图1' : '参考图';
}

/** Behind a rule that nothing of the room is changed: people whom the scene asks for are added. */
export function exceptions({ blocks, styleReferenceFirst }: PromptRecipe): string {
  const people = blocks.find(({ key, on }) => key === 'people' && on)?.value ?? '无';
  return !styleReferenceFirst && people !== '无' ? '（场景中的人物除外）' : '';
}

export function structureLockLevel(strength = 0.7, structureLocked = false): LockLevel {
  if (strength >= (structureLocked ? 0.85 : 0.95)) return 'absolute';
  if (strength >= 0.85) return 'strict';
  return strength >= 0.4 || structureLocked ? 'basic' : 'free';
}
