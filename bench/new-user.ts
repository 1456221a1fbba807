import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { openStudio } from '../tests/driver/studio';

/** A user with empty projects of these names: the user data, and the folder that the projects lie in. */
export async function newUser(...projects: string[]): Promise<{ userData: string; folder: string }> {
  const folder = mkdtempSync(join(tmpdir(), 'bench-'));
  const studio = await openStudio();
  await studio.acceptAgreement();
  await studio.register();
  for (const name of projects) await studio.createProject(name, folder);
  await studio.close();
  return { userData: studio.userData, folder };
}
