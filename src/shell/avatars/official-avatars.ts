/*
 * Builds the official portraits from a table, once, when the module loads. Each row names five
 * parts, which `portraitAvatarArt` turns into SVG markup, and the markup is packed into a data URL
 * that needs no file or request. That text also serves as the portrait's identity: if a row's
 * parts or the drawing change, accounts that stored the old text still show their picture, but it
 * no longer matches a portrait here.
 */
import { type PortraitOptions, portraitAvatarArt } from './portrait';

export interface OfficialAvatar {
  /**
   * Marks the option in the page, as `data-official-avatar`; saving sends the picture's text
   * instead.
   */
  id: string;
  /** What the user knows the portrait by. */
  label: string;
  options: PortraitOptions;
  /** The picture. An account keeps this text, and by it the choice is recognised. */
  dataURL: string;
}

/**
 * The type of one part, so that a misspelt word in a row fails to compile.
 */
type Key<Part extends keyof PortraitOptions> = PortraitOptions[Part];
/**
 * The order must match the destructuring in `OFFICIAL_AVATARS`. Id and label are both plain
 * strings, so the compiler does not notice when they are swapped.
 */
type Row = [string, string, Key<'hair'>, Key<'eyes'>, Key<'mouth'>, Key<'outfit'>, Key<'accessory'>];

/**
 * No two rows may agree in all five parts: their pictures would be the same text and could not be
 * told apart. Moving a row moves the portrait in the strip.
 */
const PRESETS: Row[] = [
  ['young-man', '短发青年', 'short', 'calm', 'smile', 'solid', 'none'],
  ['long-hair-woman', '长发女性', 'long', 'happy', 'smile', 'shirt', 'earrings'],
  ['bun-senior-woman', '丸子头长辈', 'bun', 'closed', 'slight', 'collar', 'wrinkles'],
  ['glasses-senior-man', '眼镜长者', 'bald', 'serious', 'neutral', 'shirt', 'mustache'],
  ['pigtail-girl', '双马尾女孩', 'pigtails', 'happy', 'open', 'shirt', 'none'],
  ['cap-boy', '棒球帽男孩', 'cap', 'happy', 'open', 'stripe', 'none'],
  ['beard-man', '络腮胡男性', 'curly', 'serious', 'neutral', 'solid', 'beard'],
  ['bob-woman', '短发女性', 'bob', 'calm', 'slight', 'shirt', 'earrings'],
  ['side-part-man', '侧分男性', 'side', 'happy', 'smile', 'collar', 'none'],
  ['ponytail-woman', '马尾女性', 'ponytail', 'happy', 'smile', 'stripe', 'none'],
  ['curly-child', '卷发儿童', 'curly', 'happy', 'open', 'shirt', 'none'],
  ['long-hair-teen', '长发少女', 'long', 'closed', 'slight', 'solid', 'earrings'],
  ['older-glasses-man', '眼镜长辈', 'side', 'serious', 'neutral', 'shirt', 'glasses'],
  ['middle-aged-woman', '中年女性', 'bob', 'serious', 'neutral', 'collar', 'earrings'],
  ['cap-man', '帽子男性', 'cap', 'serious', 'slight', 'shirt', 'none'],
  ['scarf-woman', '围巾女性', 'scarf', 'happy', 'smile', 'solid', 'none'],
  ['older-bun-woman', '丸子头老人', 'bun', 'closed', 'slight', 'shirt', 'glasses'],
  ['short-hair-boy', '短发男孩', 'short', 'happy', 'open', 'stripe', 'none'],
  ['beard-middle-man', '胡须男性', 'side', 'calm', 'neutral', 'solid', 'beard'],
  ['middle-ponytail-woman', '马尾女士', 'ponytail', 'serious', 'slight', 'shirt', 'earrings'],
  ['short-glasses-woman', '短发眼镜女性', 'short', 'closed', 'neutral', 'collar', 'glasses'],
  ['long-calm-woman', '长发沉静女性', 'long', 'calm', 'neutral', 'shirt', 'earrings'],
  ['side-beard-open', '胡须侧分男性', 'side', 'calm', 'open', 'solid', 'beard'],
  ['curly-glasses-youth', '卷发眼镜青年', 'curly', 'serious', 'smile', 'collar', 'glasses'],
  ['bob-happy-woman', '短发笑容女性', 'bob', 'happy', 'open', 'stripe', 'earrings'],
  ['ponytail-professional', '马尾职业女性', 'ponytail', 'happy', 'smile', 'shirt', 'earrings'],
  ['pigtail-calm-girl', '双马尾安静女孩', 'pigtails', 'calm', 'slight', 'shirt', 'earrings'],
  ['cap-calm-man', '帽子沉静男性', 'cap', 'serious', 'neutral', 'stripe', 'glasses'],
  ['scarf-senior-woman', '围巾长辈女性', 'scarf', 'closed', 'slight', 'solid', 'glasses'],
  ['bun-happy-woman', '丸子头笑容女性', 'bun', 'happy', 'smile', 'collar', 'earrings'],
  ['wrinkle-elder', '皱纹长者', 'bald', 'serious', 'neutral', 'solid', 'wrinkles'],
  ['long-serious-woman', '长发沉稳女性', 'long', 'serious', 'neutral', 'shirt', 'none'],
  ['bob-glasses-youth', '短发眼镜青年', 'bob', 'happy', 'neutral', 'collar', 'glasses'],
  ['short-beard-man', '短胡须男性', 'short', 'calm', 'neutral', 'solid', 'beard'],
  ['curly-closed-youth', '卷发微笑青年', 'curly', 'closed', 'smile', 'shirt', 'none'],
  ['ponytail-earring-woman', '马尾耳饰女性', 'ponytail', 'happy', 'slight', 'solid', 'earrings'],
  ['bald-happy-elder', '光头笑脸长者', 'bald', 'happy', 'smile', 'collar', 'none'],
  ['scarf-serious-woman', '围巾严肃女性', 'scarf', 'serious', 'slight', 'shirt', 'none'],
  ['pigtail-smile-girl', '双马尾少女', 'pigtails', 'calm', 'smile', 'solid', 'none'],
  ['cap-happy-woman', '帽子笑容女性', 'cap', 'happy', 'smile', 'collar', 'earrings'],
];

/** The portraits that every account may choose, in the order in which they are shown. */
export const OFFICIAL_AVATARS: readonly OfficialAvatar[] = PRESETS.map(
  ([id, label, hair, eyes, mouth, outfit, accessory]) => {
    const options = { hair, eyes, mouth, outfit, accessory };
    // The parts are drawn in a field of 72 by 72 units, whose middle is at 36. An SVG shown as an
    // image is parsed as XML of its own, so it stays blank without the `xmlns`.
    const picture = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 72 72">${portraitAvatarArt(options)}</svg>`;
    // Unescaped, a `#` in the markup would begin the URL's fragment and cut the picture off there.
    // `<svg` becomes `%3Csvg`.
    return { id, label, options, dataURL: `data:image/svg+xml;charset=utf-8,${encodeURIComponent(picture)}` };
  },
);
