import { z } from 'zod';
import { handle } from '../../desktop/main/seam';
import { registerImageServiceRequests } from './image-services';
import { probe } from './probe';
import { callService } from './service-call';
import { fetchPicture } from './service-picture';

export { answerRoute } from './long-answers';

const field = z.union([
  z.object({ name: z.string(), value: z.string() }),
  z.object({ name: z.string(), fileName: z.string(), dataURL: z.string() }),
]);

const serviceCall = z.object({
  engine: z.string(),
  url: z.string(),
  body: z.record(z.string(), z.unknown()).optional(),
  form: z.array(field).optional(),
  limit: z.number().positive(),
  apiKey: z.string().optional(),
});

/** The way of the window to the AI services. */
export function registerServiceRequests(): void {
  handle('service:call', serviceCall, (call, { signal }) => callService(call, signal));
  handle('service:picture', z.object({ url: z.string(), limit: z.number().positive() }), (picture, { signal }) =>
    fetchPicture(picture, signal),
  );
  registerImageServiceRequests();
  handle('service:probe', z.enum(['openai', 'volc']), probe);
}
