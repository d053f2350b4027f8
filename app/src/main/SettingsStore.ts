/*
 * Keeps settings in a map in memory and an encrypted copy of the whole map in one file. At the
 * start the salt is read from the file, the key is derived from it and the passphrase, and the
 * entries are decrypted. Each change builds a new map, writes it to a draft and renames the draft
 * over the file before memory takes it over. A file that can't be used is moved aside, and the
 * store begins empty.
 */
import { createCipheriv, createDecipheriv, randomBytes, scryptSync } from 'node:crypto';
import {
  closeSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { deserialize, serialize } from 'node:v8';
import { log, messageOf } from './log';

// File: mark, salt of the key, nonce, authentication tag, then the encrypted entries.
const MARK = Buffer.from('VELTO1');
const SALT = 16;
const NONCE = 12;
const TAG = 16;
/**
 * 6 + 16 + 12 + 16 = 50 bytes: the salt starts at 6, the nonce at 22, the tag at 34 and the
 * encrypted entries at 50.
 */
const HEAD = MARK.length + SALT + NONCE + TAG;

/** The host's persistent settings, encrypted at rest. A write is on the disk when it returns. */
export class SettingsStore {
  private entries = new Map<string, unknown>();
  private salt = randomBytes(SALT);
  private key: Buffer;

  constructor(
    private readonly path: string,
    private readonly passphrase: string,
  ) {
    let content: Buffer | undefined;
    try {
      content = readFileSync(path);
      // The key depends on the salt, so the stored one must be in place before `deriveKey` runs. A
      // file cut short gives a shorter salt here and is refused later by `decrypt`.
      this.salt = Buffer.from(content.subarray(MARK.length, MARK.length + SALT));
    } catch (error) {
      // A missing file is an ordinary first start, which keeps the fresh random salt.
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') this.setAside(error);
    }
    this.key = this.deriveKey();
    if (!content) return;
    try {
      this.entries = this.decrypt(content);
    } catch (error) {
      this.setAside(error);
      // The salt came from the refused file, so the next write gets a new one and a key to match.
      this.salt = randomBytes(SALT);
      this.key = this.deriveKey();
    }
  }

  get(key: string): unknown {
    return this.entries.get(key);
  }

  set(key: string, value: unknown): void {
    // Works on a copy, so a failed write leaves the entries in memory as they were.
    this.replace(new Map(this.entries).set(key, value));
  }

  delete(key: string): void {
    if (!this.entries.has(key)) return;
    const entries = new Map(this.entries);
    entries.delete(key);
    this.replace(entries);
  }

  private replace(entries: Map<string, unknown>): void {
    mkdirSync(dirname(this.path), { recursive: true });
    // Lies beside the target, because a rename replaces a file in one step only within one file
    // system.
    const draft = `${this.path}.${process.pid}.new`;
    const file = openSync(draft, 'w', 0o600);
    try {
      writeFileSync(file, this.encrypt(entries));
      // Flushed before the rename, or a power cut could leave the final name on incomplete
      // content.
      fsyncSync(file);
    } catch (error) {
      rmSync(draft, { force: true });
      throw error;
    } finally {
      closeSync(file);
    }
    renameSync(draft, this.path);
    this.entries = entries;
  }

  private encrypt(entries: Map<string, unknown>): Buffer {
    // The key stays the same over many writes, and GCM loses its protection if a nonce repeats
    // under one key.
    const nonce = randomBytes(NONCE);
    const cipher = createCipheriv('aes-256-gcm', this.key, nonce);
    const body = Buffer.concat([cipher.update(serialize(entries)), cipher.final()]);
    return Buffer.concat([MARK, this.salt, nonce, cipher.getAuthTag(), body]);
  }

  private decrypt(content: Buffer): Map<string, unknown> {
    if (content.length < HEAD || !content.subarray(0, MARK.length).equals(MARK)) {
      throw new Error('not a settings file');
    }
    const nonce = content.subarray(MARK.length + SALT, HEAD - TAG);
    const decipher = createDecipheriv('aes-256-gcm', this.key, nonce, { authTagLength: TAG });
    decipher.setAuthTag(content.subarray(HEAD - TAG, HEAD));
    const entries: unknown = deserialize(
      Buffer.concat([decipher.update(content.subarray(HEAD)), decipher.final()]),
    );
    if (!(entries instanceof Map)) throw new Error('not a settings file');
    return entries;
  }

  private deriveKey(): Buffer {
    return scryptSync(this.passphrase, this.salt, 32, { N: 4096 });
  }

  private setAside(reason: unknown): void {
    // Windows allows no colons in file names, so the time stamp gets dashes.
    const aside = `${this.path}.broken-${new Date().toISOString().replace(/[:.]/g, '-')}`;
    try {
      renameSync(this.path, aside);
      log.error(
        `[settings] ${this.path} could not be read and was set aside as ${aside}:`,
        messageOf(reason),
      );
    } catch (error) {
      log.error(`[settings] ${this.path} could not be read or set aside:`, messageOf(error));
    }
  }
}

export function openSettingsStore(folder: string, storeKey: string): SettingsStore {
  return new SettingsStore(join(folder, 'settings.store'), storeKey || ownKey(join(folder, 'settings.key')));
}

/** Development builds have no key of their own, so each profile makes itself one. */
function ownKey(path: string): string {
  try {
    return readFileSync(path, 'utf8');
  } catch {
    mkdirSync(dirname(path), { recursive: true });
    const key = randomBytes(24).toString('base64url');
    writeFileSync(path, key, { mode: 0o600 });
    return key;
  }
}
