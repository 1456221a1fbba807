/*
 * Opens the channels on which the window asks for service calls, pictures, kept answers and two
 * kinds of saved text. The zod schemas say what each channel takes, and the handlers pass it on to
 * the modules that do the work. Those that may take long also hand on the request's signal, so
 * that waiting can be ended. Nothing is registered until registerServiceRequests runs.
 */
import { createHash } from 'node:crypto';
import { z } from 'zod';
import { readText, userDataPath, writeWhole } from '../../desktop/main/files';
import { handle, nothing, receive } from '../../desktop/main/seam';
import { dropDelivery, listDeliveries, noteDelivery, readDelivery } from './answer-store';
import { registerImageServiceRequests } from './image-services';
import { collectJob } from './image-services/left-jobs';
import { probe } from './probe';
import { replyOf } from './reply';
import { callService } from './service-call';
import { fetchPicture } from './service-picture';

export { projectPictureRoad } from './addresses';
export { endLocalRepairs, removeLeftRepairs } from './image-services/local-lama/repair';
export { receivedPicture, receivedRoute } from './received-pictures';
export { download } from './service-picture';

const field = z.union([
  z.object({ name: z.string(), value: z.string() }),
  z.object({ name: z.string(), fileName: z.string(), dataURL: z.string() }),
]);

const deliveryId = z.string().max(1000);

/**
 * Neither `body` nor `form` has to be there: a call without both goes out as a GET.
 */
const serviceCall = z.object({
  engine: z.string(),
  url: z.string(),
  body: z.record(z.string(), z.unknown()).optional(),
  form: z.array(field).optional(),
  limit: z.number().positive(),
  apiKey: z.string().optional(),
  delivery: deliveryId.optional(),
});

const picture = z.object({
  url: z.string(),
  limit: z.number().positive(),
  delivery: deliveryId.optional(),
  isOneOfMany: z.boolean().optional(),
});

/** The way of the window to the AI services. */
export function registerServiceRequests(): void {
  handle('service:call', serviceCall, (call, { signal }) => callService(call, signal));
  handle('service:picture', picture, (wanted, { signal }) => fetchPicture(wanted, signal));
  handle(
    'delivery:note',
    z.object({ id: deliveryId, note: z.string(), isUnsent: z.boolean().optional() }),
    noteDelivery,
  );
  handle('delivery:list', nothing, listDeliveries);
  // An answer that is already kept is taken first; collectJob is asked only when there is none.
  // Both ways lead through replyOf, and `ok: false` means that neither had anything.
  handle('delivery:read', deliveryId, async (id, { signal }) => {
    const answer = (await readDelivery(id)) ?? (await collectJob(id, signal));
    return answer ? { ok: true, reply: await replyOf(answer) } : { ok: false };
  });
  handle('delivery:stored', deliveryId, dropDelivery);
  handle('bought:kept', nothing, () => readText(boughtPath()));
  receive('bought:keep', z.string(), (text) => writeWhole(boughtPath(), text));
  handle('undone:kept', z.string(), (projectId) => readText(undonePath(projectId)));
  handle('undone:keep', z.object({ projectId: z.string(), text: z.string() }), ({ projectId, text }) =>
    writeWhole(undonePath(projectId), text).then(() => undefined),
  );
  registerImageServiceRequests();
  handle('service:probe', z.enum(['openai', 'volc']), probe);
}

/** An id can be any text, a file's name cannot. */
function undonePath(projectId: string): string {
  // The hash has 64 hex digits, of which 32 name the file. The same id leads to the same file each
  // time, whatever slashes or length it has.
  return userDataPath('undone', `${createHash('sha256').update(projectId).digest('hex').slice(0, 32)}.json`);
}

function boughtPath(): string {
  return userDataPath('bought.json');
}
