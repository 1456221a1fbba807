import { failureText, isRecord, parseJSON } from '../../contract/plain';
import type { DeliveryId } from '../../contract/services';
import { request } from '../../desktop/seam';
import { EngineError } from '../../providers/engine-error';
import { addCost, type WordsCost } from './generation-log';

/** Those that this page waits for. */
const asking = new Set<DeliveryId>();

/**
 * Asks a model for words that belong to no project. They stand in the log of what was bought, whatever they say, and also
 * when the application ends before they come. `ask` hands the id on as the delivery's.
 */
export async function askAndLog(cost: WordsCost, ask: (delivery: DeliveryId) => Promise<string>): Promise<string> {
  const id = crypto.randomUUID();
  asking.add(id);
  await request('delivery:note', { id, note: JSON.stringify({ words: cost }), isUnsent: true }).catch((failure) =>
    console.warn('[orders] a question is not on the disk', failureText(failure)),
  );
  try {
    const words = await ask(id);
    count(id, cost);
    return words;
  } catch (failure) {
    if (failure instanceof EngineError && failure.mayBeBilled) count(id, cost);
    throw failure;
  } finally {
    asking.delete(id);
    void forget(id);
  }
}

/** The application has ended before these came: nobody waits for them, but they are paid for. */
export async function countLeftWords(): Promise<void> {
  for (const { id, note, isUnsent } of await request('delivery:list')) {
    const found = parseJSON(note);
    if (!isRecord(found) || !isRecord(found.words) || asking.has(id)) continue;
    if (!isUnsent) count(id, found.words as unknown as WordsCost);
    await forget(id);
  }
}

function count(id: DeliveryId, { engineId, model, what }: WordsCost): void {
  addCost(engineId, 0, model, what, id);
}

async function forget(id: DeliveryId): Promise<void> {
  await request('delivery:stored', id).catch((failure) =>
    console.warn('[orders] an answer is still on the disk', failureText(failure)),
  );
}
