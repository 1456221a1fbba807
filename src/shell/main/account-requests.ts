/*
 * Binds the requests about accounts, settings and the eula to the functions that answer them, each
 * with a schema for its input. Some functions are handed over as they are; others are wrapped to
 * shape the answer.
 */
import { z } from 'zod';
import { handle, nothing } from '../../desktop/main/seam';
import { accountProfile, listAccounts, publicAcc, saveAvatar } from './accounts';
import { changeSettings, readSettings } from './settings';
import { register, resumeSession, signIn, signOut } from './sign-in';

/**
 * Any field may be missing, so `register` and `signIn` have to cope with undefined ones.
 */
const credentials = z.object({
  email: z.string().optional(),
  password: z.string().optional(),
  name: z.string().optional(),
});

export function registerAccountRequests(): void {
  handle('account:register', credentials, register);
  handle('account:login', credentials, signIn);
  handle('account:session', nothing, resumeSession);
  handle('account:logout', nothing, async () => {
    await signOut();
    return true as const;
  });
  // `publicAcc` keeps `salt` and `passHash` out of the answer.
  handle('account:list', nothing, async () => (await listAccounts()).map(publicAcc));
  handle('account:profile', z.string(), accountProfile);
  handle('account:saveAvatar', z.object({ accountId: z.string(), dataURL: z.string() }), ({ accountId, dataURL }) =>
    saveAvatar(accountId, dataURL),
  );
  handle('settings:read', nothing, readSettings);
  // Anything but a stored `true`, a missing value included, counts as not accepted.
  handle('eula:check', nothing, async () => (await readSettings()).eulaAccepted === true);
  handle('eula:accept', nothing, async () => {
    await changeSettings({ eulaAccepted: true, eulaAt: Date.now() });
    return true as const;
  });
}
