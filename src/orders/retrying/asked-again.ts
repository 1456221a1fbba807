import { groupOf, isOnCanvas } from '../../canvas/kinds/groups/group-node';
import { recallNode } from '../../canvas/stage/merged-nodes';
import { rebuildNodeIndex } from '../../canvas/stage/node-list';
import type { ProjectScope } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { freePlaceAt } from '../../canvas/stage/view/free-place';
import type { NodeRecord } from '../../contract/canvas-state';
import { failureText } from '../../contract/plain';
import { errorCards, newCardId, putErrorCard, removeErrorCards } from '../failed/error-cards';
import { errorKind } from '../failed/error-kind';
import { type ErrorNode, isErrorNode } from '../failed/error-node';
import { noteAhead } from '../orders';

/** A card whose picture is asked for again, by one order or by several: nobody finds it on the canvas meanwhile. */
interface Asked {
  scope: ProjectScope;
  record: NodeRecord;
  /** It was merged into another card. An undo step that merges it again would take it along, and that card lacks it now. */
  isMerged: boolean;
  /** How many of them have not ended. */
  tries: number;
  /** Something has come in its place. */
  isReplaced: boolean;
}

/** What an order does for the card that it makes good. */
export interface Try {
  /** What the order keeps of the card. */
  readonly record: NodeRecord;
  /** The order says it now: what was noted on the disk until then goes. */
  forget(): void;
  /** A picture has come in the card's place, or the card of another failure, by its id. */
  replace(by: string): void;
  isReplaced(): boolean;
  /** An undo takes away what has come in the card's place. */
  comeBack(): Promise<void>;
  /** Nothing more comes of the order. When that is so of all of them, and nothing has come, the card is there again. */
  end(): Promise<void>;
}

/** By the ids of the cards. */
const asked = new Map<string, Asked>();

/** What has come in the place of each card, a picture or the card of another failure, by their ids. */
const replaced = new Map<string, Set<string>>();

/**
 * The cards that stand for pictures which can be ordered again: on the canvas, merged into another card, or away as long as an
 * order for them goes on that was cancelled.
 */
export function missingPictures(isOwn: (card: ErrorNode) => boolean): ErrorNode[] {
  const away = [...asked.values()].flatMap(({ scope, record }) => (scope.isOpen() ? recallNode(record) : []));
  return [...errorCards(), ...away.filter(isErrorNode)].filter((card) => !card.vdOrderId && isOwn(card));
}

/** These cards, and their copies: a picture is missing once. Copies that are among `others` are asked for by themselves. */
export function withCopies(cards: readonly ErrorNode[], others: readonly ErrorNode[] = cards): ErrorNode[] {
  const isOther = (card: ErrorNode) => !others.some(({ vdId }) => vdId === card.vdId);
  const originals = new Set(cards.map(({ vdOriginalId }) => vdOriginalId));
  return [...cards, ...missingPictures((card) => originals.has(card.vdOriginalId) && isOther(card))];
}

/** The pictures that these cards stand for are asked for: the cards leave the canvas. Answers the tries by the cards' ids. */
export function askAgain(scope: ProjectScope, cards: readonly ErrorNode[]): Map<string, Try> {
  // Whoever has deleted one meanwhile does not want it back.
  const present = scope.isOpen() ? cards.filter(({ vdId }) => asked.has(vdId) || isOnCanvas(vdId)) : [];
  const records = new Map(present.map((card) => [card.vdId, asked.get(card.vdId)?.record ?? recordOf(card)]));
  return beginTries(scope, [...records.values()], (record) =>
    noteAhead(scope, { image: {}, card: { width: 0, height: 0 }, again: [record] }),
  );
}

/** An order that was given earlier makes these cards good. `note` has them outlive a crash until their order is on the disk. */
export function beginTries(
  scope: ProjectScope,
  records: readonly NodeRecord[],
  note: (record: NodeRecord) => () => void = () => () => {},
): Map<string, Try> {
  const tries = new Map(records.map((record) => [record.id, beginTry(scope, record, note(record))]));
  // A copy of the project has cards of the same ids.
  if (scope.isOpen()) removeErrorCards(({ vdId }) => tries.has(vdId));
  return tries;
}

/** A picture is there again that has come in the place of cards, or of later ones: they give way to it, until it leaves. */
export function giveWayTo(scope: ProjectScope, id: string): Try[] {
  rebuildNodeIndex();
  const cards = errorCards().filter(({ vdId }) => isAnswered(vdId));
  const tries = [...beginTries(scope, cards.map(recordOf)).values()];
  for (const each of tries) {
    each.replace(id);
    void each.end();
  }
  return tries;
}

function beginTry(scope: ProjectScope, record: NodeRecord, forget: () => void): Try {
  const { id } = record;
  const card = asked.get(id) ?? { scope, record, isMerged: !!groupOf(id), tries: 0, isReplaced: false };
  asked.set(id, card);
  card.tries += 1;
  let isOver = false;
  return {
    record,
    forget,
    replace(by) {
      card.isReplaced = true;
      setReplaced(id, by);
    },
    isReplaced: () => card.isReplaced || hasCome(id),
    async comeBack() {
      card.isReplaced = false;
      if (!asked.has(id)) await putBack(scope, record, card);
    },
    async end() {
      if (isOver) return;
      isOver = true;
      card.tries -= 1;
      if (!card.tries) asked.delete(id);
      try {
        if (!card.tries && !card.isReplaced) await putBack(scope, record, card);
        forget();
      } catch (failure) {
        say(failureText(failure), true);
      }
    },
  };
}

async function putBack(scope: ProjectScope, record: NodeRecord, { isMerged }: Asked): Promise<void> {
  if (!isMerged) return putErrorCard(scope, () => record);
  const id = newCardId();
  replaced.set(id, new Set(replaced.get(record.id)));
  setReplaced(record.id, id);
  await putErrorCard(scope, () => ({ ...record, id }));
}

export function setReplaced(id: string, by: string): void {
  replaced.set(id, new Set([...(replaced.get(id) ?? []), by]));
}

/** The cards in whose place a picture has come, also by way of later ones. */
export function replacedBy(id: string): string[] {
  const found = new Set([id]);
  // Those that are found are looked for in turn.
  for (const by of found) for (const [card, others] of replaced) if (others.has(by)) found.add(card);
  return [...found].slice(1);
}

/** One that was merged comes back beside what it was merged into. */
function recordOf(card: ErrorNode): NodeRecord {
  const record = errorKind.write(card);
  const group = groupOf(card.vdId);
  return group ? { ...record, ...freePlaceAt({ ...group.position(), ...card.size() }) } : record;
}

/** Whether the picture of a card is asked for or there: an undo can bring the card back, with what it was merged into once. */
export function isAnswered(id: string): boolean {
  return !!asked.get(id)?.scope.isOpen() || hasCome(id);
}

function hasCome(id: string): boolean {
  return [...(replaced.get(id) ?? [])].some((by) => isOnCanvas(by) || isAnswered(by));
}
