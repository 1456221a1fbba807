import type { NamedPictures } from './pictures-named';

/** A picture that a request can be about. */
export interface PictureAtHand {
  id: string;
  room: string;
}

/** Why a request cannot become a plan. */
export interface Unclear {
  error: string;
  /** For the user. */
  text: string;
}

/** What a generator makes of one picture in a run. */
const MOST_OF_EACH = 4;

type Chosen<Picture> = { pictures: Picture[] } | Unclear;

export function isUnclear(answer: object): answer is Unclear {
  return 'error' in answer;
}

/** The pictures that a request is about; `selectedIds` are the pictures that are selected on the canvas, in their order. */
export function picturesMeant<Picture extends PictureAtHand>(
  named: NamedPictures,
  atHand: readonly Picture[],
  selectedIds: readonly string[],
): Chosen<Picture> {
  if (!atHand.length) {
    return { error: '没有图片上下文', text: '当前没有锁定图片。请先在画布选中图片，或从附件菜单添加。' };
  }
  const selected = selectedIds.flatMap((id) => atHand.find((picture) => picture.id === id) ?? []);
  const missing = [...named.numbers, ...named.but].find((number) => !number || Math.abs(number) > atHand.length);
  if (missing !== undefined) {
    const which = `${missing < 0 ? '倒数' : ''}第 ${Math.abs(missing)} 张`;
    return unclear(`附件中只有 ${atHand.length} 张图片，没有${which}。`);
  }
  if (named.isSelected && selectedIds.length && !selected.length) {
    return { error: '图片不明确', text: '选中的图片不在附件中。请先点击“已锁定”解除，再选中图片后发送。' };
  }
  if (named.isVague) return unclear('不清楚是哪几张。');
  const chosen = named.isSelected && selected.length ? selected : pickNamed(named, atHand);
  if (isUnclear(chosen)) return chosen;
  const isLeftOut = (picture: Picture) =>
    picturesAt(named.but, atHand).includes(picture) || named.butRooms.some((room) => isIn(picture, room));
  const pictures = chosen.filter((picture) => !isLeftOut(picture));
  if (!pictures.length) return unclear('按你的说法没有剩下图片。');
  const count = named.count || (named.isOne && !named.numbers.length ? 1 : 0);
  // `这四张` can be those before one of them is left out.
  if (!count || count === pictures.length || count === chosen.length) return { pictures };
  // A number that differs from how many there are must be that of the selected ones.
  const meant = selected.filter((picture) => chosen.includes(picture));
  const rest = meant.filter((picture) => !isLeftOut(picture));
  if (meant.length === count && (rest.length < count || !named.but.length)) return { pictures: rest };
  return {
    error: '图片数量不明确',
    text: `当前附件中有 ${atHand.length} 张图片，但你提到的是 ${count} 张。请重新在画布选中需要的 ${count} 张，或调整附件区后再发送。`,
  };
}

/** How many results a request wants of each of its pictures. */
export function resultsOfEach({ wanted, isEach }: NamedPictures, pictures: number): number | Unclear {
  if (!wanted) return 1;
  const each = isEach ? wanted : wanted / pictures;
  if (!Number.isInteger(each)) {
    return unclear(`要从 ${pictures} 张图片里出 ${wanted} 张，不清楚各出几张。`);
  }
  return each <= MOST_OF_EACH ? each : unclear(`每张图片一次最多出 ${MOST_OF_EACH} 张，你提到的是 ${each} 张。`);
}

function pickNamed<Picture extends PictureAtHand>(
  { numbers, rooms }: NamedPictures,
  atHand: readonly Picture[],
): Picture[] | Unclear {
  const numbered = picturesAt(numbers, atHand);
  // Where nobody has said what belongs to which room, a room's name tells none apart.
  if (!rooms.length || atHand.every(({ room }) => !room)) return numbered.length ? numbered : [...atHand];
  const unknown = rooms.find((room) => !atHand.some((picture) => isIn(picture, room)));
  if (unknown && !numbered.length) return unclear(`附件中没有标为「${unknown}」的图片。`);
  if (!numbered.length) return atHand.filter((picture) => rooms.some((room) => isIn(picture, room)));
  // `厨房第一张` can be the first of all, or that of the room; `第一张和厨房` are more than one.
  const other = rooms.find((room) => room !== unknown && !numbered.some((picture) => isIn(picture, room)));
  return other ? unclear(`你提到的编号里没有「${other}」的图片。`) : numbered;
}

/** By their numbers, as they were named, each once. */
function picturesAt<Picture>(numbers: readonly number[], atHand: readonly Picture[]): Picture[] {
  return [...new Set(numbers.flatMap((number) => atHand.at(number < 0 ? number : number - 1) ?? []))];
}

function unclear(what: string): Unclear {
  return { error: '图片不明确', text: `${what}请说明是第几张，或在画布选中需要的图片后再发送。` };
}

function isIn({ room }: PictureAtHand, name: string): boolean {
  return room.includes(name) || (name === '卧室' && room.endsWith('卧'));
}
