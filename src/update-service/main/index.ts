import { z } from 'zod';
import { failureText } from '../../contract/plain';
import type { UpdateAnswer, UpdateRequests, UpdateSnapshot } from '../../contract/updates';
import { handle, nothing } from '../../desktop/main/seam';
import { openWebLink } from '../../shell/main/window-requests';
import { releasePictures } from './releases/release-pictures';
import { UpdateService } from './update-service';

const service = new UpdateService();

/** Serves the pictures of the version on offer: `<address on the web>`. */
export const releasePictureRoute = releasePictures(() => service.snapshot().release);

/** What the main process does for new versions: asking for them, bringing and starting them. */
export function registerUpdateRequests(): void {
  const manual = z.object({ manual: z.boolean().optional() });
  handlePlain('update:state', () => service.snapshot());
  handle('update:check', manual, (how) => asAnswer(() => service.check(how)));
  handlePlain('update:download', () => service.download());
  handlePlain('update:cancel', () => service.cancelDownload());
  handlePlain('update:install', () => service.install());
  handlePlain('update:skip', () => service.skip());
  handle('update:openPage', manual, (how) => asAnswer(() => openDownloadPage(how)));
}

/** Runs once the window has opened. When it fails, the application does without updates. */
export function startUpdateService(): void {
  service.start().catch((failure) => console.error('[update] 初始化失败', failure));
}

/** A download would otherwise hold up the quit. */
export const endUpdates = { name: 'updates', limit: 1000, run: () => service.stop() };

type Plain = 'update:state' | 'update:download' | 'update:cancel' | 'update:install' | 'update:skip';

function handlePlain(name: Plain & keyof UpdateRequests, run: () => UpdateSnapshot | Promise<UpdateSnapshot>): void {
  handle(name, nothing, () => asAnswer(run));
}

async function asAnswer(run: () => UpdateSnapshot | Promise<UpdateSnapshot>): Promise<UpdateAnswer> {
  try {
    return { ok: true, state: await run() };
  } catch (failure) {
    return { ok: false, error: failureText(failure), state: service.snapshot() };
  }
}

/** In the system's browser. */
async function openDownloadPage({ manual = false }): Promise<UpdateSnapshot> {
  const { release } = service.snapshot();
  const page = manual ? release?.manualUrl || release?.url : release?.url || release?.manualUrl;
  if (page) await openWebLink(page);
  return service.snapshot();
}
