import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { app } from './app.js';

const IV_BYTES = 12;
const TAG_BYTES = 16;

/**
 * Encrypts with a key that lies outside the application's own folder, where only the computer's user can read it.
 * @satisfies {Partial<Electron.SafeStorage>}
 */
export const safeStorage = {
  isEncryptionAvailable() {
    try {
      return userKey().length > 0;
    } catch {
      return false;
    }
  },
  /** @returns {ReturnType<Electron.SafeStorage['getSelectedStorageBackend']>} */
  getSelectedStorageBackend: () => 'gnome_libsecret',
  /** @param {string} text */
  encryptString(text) {
    const iv = randomBytes(IV_BYTES);
    const cipher = createCipheriv('aes-256-gcm', userKey(), iv);
    const data = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
    return Buffer.concat([iv, cipher.getAuthTag(), data]);
  },
  /** @param {Buffer} encrypted */
  decryptString(encrypted) {
    const tagEnd = IV_BYTES + TAG_BYTES;
    const cipher = createDecipheriv('aes-256-gcm', userKey(), encrypted.subarray(0, IV_BYTES));
    cipher.setAuthTag(encrypted.subarray(IV_BYTES, tagEnd));
    return Buffer.concat([cipher.update(encrypted.subarray(tagEnd)), cipher.final()]).toString('utf8');
  },
};

/** The key of the computer's user, made when it is first needed. */
function userKey() {
  app.refuseBeforeReady('safeStorage');
  const folder = app.getPath('appData');
  const path = join(folder, 'stand-in-keyring');
  try {
    mkdirSync(folder, { recursive: true });
    writeFileSync(path, randomBytes(32), { flag: 'wx', mode: 0o600 });
  } catch (failure) {
    if (/** @type {NodeJS.ErrnoException} */ (failure).code !== 'EEXIST') throw failure;
  }
  return readFileSync(path);
}
