import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto';

/** What an account keeps of its password. */
export interface PasswordRecord {
  salt: string;
  passHash: string;
}

const COST = { N: 16384, r: 8, p: 1 };
const HASH_BYTES = 64;

export async function protectPassword(password: string): Promise<PasswordRecord> {
  const salt = randomBytes(16).toString('hex');
  return { salt, passHash: await hash(password, salt) };
}

export async function isPasswordOf(record: PasswordRecord, password: string): Promise<boolean> {
  const given = Buffer.from(await hash(password, record.salt));
  const kept = Buffer.from(record.passHash);
  return given.length === kept.length && timingSafeEqual(given, kept);
}

/**
 * The salt goes in as the text that is stored, not as the bytes which that text spells: stored accounts
 * depend on it. The work is done beside the main thread, which serves the window's pictures meanwhile.
 */
function hash(password: string, salt: string): Promise<string> {
  return new Promise((resolve, reject) => {
    scrypt(password, salt, HASH_BYTES, COST, (failure, key) => {
      if (failure) reject(failure);
      else resolve(key.toString('hex'));
    });
  });
}
