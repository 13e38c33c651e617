import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from 'node:crypto';

const KEY_LENGTH = 32;
// 32 MB and a twentieth of a second for each guess.
const cost: ScryptOptions = { N: 2 ** 15, r: 8, p: 1, maxmem: 64 * 1024 * 1024 };

/** Hashes share Node's four worker threads with every file that is read, the pages among them. */
const MAX_CONCURRENT_HASHES = 2;
let running = 0;
const queue: (() => void)[] = [];

async function derive(password: string, salt: Buffer) {
  if (running < MAX_CONCURRENT_HASHES) running++;
  else await new Promise<void>((resume) => queue.push(resume));
  try {
    return await runScrypt(password, salt);
  } finally {
    const next = queue.shift();
    if (next)
      next(); // it takes over this slot
    else running--;
  }
}

const runScrypt = (password: string, salt: Buffer) =>
  new Promise<Buffer>((resolve, reject) => {
    // The same "ê" can arrive as one character or as two, depending on the keyboard.
    scrypt(password.normalize('NFC'), salt, KEY_LENGTH, cost, (error, key) => (error ? reject(error) : resolve(key)));
  });

/** What is kept of a password: "<salt>.<key>". */
export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  return `${salt.toString('base64url')}.${(await derive(password, salt)).toString('base64url')}`;
}

/**
 * Whether a password is the kept one. With nothing kept (no such account, or one without a password) the answer is no
 * and takes as long, so that nobody learns from the clock which accounts exist.
 */
export async function checkPassword(password: string, kept: string): Promise<boolean> {
  const [salt = '', key = ''] = kept.split('.');
  const expected = Buffer.from(key, 'base64url');
  const found = await derive(password, Buffer.from(salt, 'base64url'));
  return expected.length === KEY_LENGTH && timingSafeEqual(found, expected);
}
