import { z } from 'zod';
import { handle, nothing } from '../../desktop/main/seam';
import { accountProfile, listAccounts, publicAcc, saveAvatar } from './accounts';
import { changeSettings, readSettings } from './settings';
import { register, resumeSession, signIn, signOut } from './sign-in';

const credentials = z.object({
  email: z.string().optional(),
  password: z.string().optional(),
  name: z.string().optional(),
});

export function registerAccountRequests(): void {
  handle('account:register', credentials, register);
  handle('account:login', credentials, signIn);
  handle('account:session', nothing, resumeSession);
  handle('account:logout', nothing, () => {
    signOut();
    return true;
  });
  handle('account:list', nothing, () => listAccounts().map(publicAcc));
  handle('account:profile', z.string(), accountProfile);
  handle('account:saveAvatar', z.object({ accountId: z.string(), dataURL: z.string() }), ({ accountId, dataURL }) =>
    saveAvatar(accountId, dataURL),
  );
  handle('settings:read', nothing, readSettings);
  handle('eula:check', nothing, () => readSettings().eulaAccepted === true);
  handle('eula:accept', nothing, () => {
    changeSettings({ eulaAccepted: true, eulaAt: Date.now() });
    return true;
  });
}
