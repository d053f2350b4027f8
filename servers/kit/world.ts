import { createHash, createHmac, randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { mkdir, readFile, rename, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { Sample, type Size } from './sample';
import { type Row, Table } from './table';

export const SERVERS = ['ehr', 'lis', 'pacs', 'surveillance', 'files'] as const;
export type ServerName = (typeof SERVERS)[number];

export interface Fault {
  server?: ServerName;
  /**
   * down: the line is cut at once. slow: the answer waits `ms`, or until `heal`. status: the answer is
   * `status`. nonsense: a page of somebody else comes back. cut: the request takes effect, its answer is lost.
   * working: it takes effect after `ms`, and is outstanding meanwhile. thin: bodies of more than `bytes` never arrive.
   */
  mode: 'down' | 'slow' | 'status' | 'nonsense' | 'cut' | 'working' | 'thin';
  /** Only requests whose path holds this text, only this method, only so many times. */
  path?: string;
  method?: string;
  times?: number;
  status?: number;
  body?: unknown;
  ms?: number;
  bytes?: number;
}

export interface AskedRequest {
  server: ServerName;
  method: string;
  path: string;
  query: Record<string, string>;
  headers: Record<string, string>;
  body: unknown;
  /** User name of the person whose token came along. */
  user?: string;
  /** As this server answered; none where the line was cut, or somebody else answered in its place. */
  status?: number;
}

export interface SavedAnswer {
  status: number;
  headers: Record<string, string>;
  body: string;
  /** Files are kept as text too. */
  encoding: 'utf8' | 'base64';
}

/** What a key was first used for, and how that ended. */
interface Outcome extends SavedAnswer {
  request: string;
}

/** As the published Idempotency-Key header describes its answers: without any word of the application. */
function problem(status: number, title: string): SavedAnswer {
  const headers = { 'content-type': 'application/problem+json' };
  const type = 'https://developer.mozilla.org/docs/Web/HTTP/Reference/Headers/Idempotency-Key';
  return { status, headers, body: JSON.stringify({ type, title, status }), encoding: 'utf8' };
}

const OUTSTANDING = problem(409, 'A request is outstanding for this Idempotency-Key');
const USED = problem(422, 'This Idempotency-Key is already used');

interface Kept {
  secret: string;
  tables: Record<string, Record<string, Row | null>>;
}

/** One hospital of its own: its records, its sessions, what was asked of it and how it is told to fail. */
export class World {
  readonly requests: AskedRequest[] = [];
  /** Signs file addresses; kept with the world, or addresses on open pages would die with a restart. */
  readonly secret: string;
  readonly sample: Sample;
  private tables = new Map<string, Table<object>>();
  private kept: Kept['tables'] = {};
  private faults: Fault[] = [];
  private held = new Set<() => void>();
  private underWay = new Set<string>();
  private bytes = new Map<string, Buffer>();
  private saving?: Promise<void>;
  private unsaved = false;

  constructor(
    readonly name: string,
    size: Size,
    private readonly file?: string,
  ) {
    this.sample = Sample.of(size);
    const kept = file ? readKept(file) : undefined;
    this.secret = kept?.secret ?? randomBytes(32).toString('hex');
    this.kept = kept?.tables ?? {};
  }

  /** Is this world kept between starts? Those of tests are not, and only they log what they are asked. */
  get isKept(): boolean {
    return this.file !== undefined;
  }

  table<T extends object = Row>(server: ServerName, name: string): Table<T> {
    const key = `${server}/${name}`;
    let table = this.tables.get(key);
    if (!table) {
      table = new Table<object>(name, this.sample.rows(key), () => this.save());
      const changes = this.kept[key];
      if (changes) table.restore(changes);
      this.tables.set(key, table);
    }
    return table as unknown as Table<T>;
  }

  fail(fault: Fault): void {
    this.faults.push({ ...fault });
  }

  heal(): void {
    this.faults = [];
    for (const release of this.held) release();
    this.held.clear();
  }

  /** The fault that meets this request, one of its times taken. */
  faultFor(server: ServerName, method: string, path: string): Fault | undefined {
    const fault = this.faults.find(
      each =>
        (!each.server || each.server === server) &&
        (!each.path || path.includes(each.path)) &&
        (!each.method || each.method.toUpperCase() === method) &&
        each.times !== 0,
    );
    // A preflight is no request of its own: it fails only where everything does.
    if (method === 'OPTIONS') return fault?.mode === 'down' && fault.times === undefined ? fault : undefined;
    if (fault?.times) fault.times--;
    return fault;
  }

  async waitOut(fault: Fault): Promise<void> {
    await new Promise<void>(done => {
      this.held.add(done);
      if (fault.ms !== undefined) setTimeout(done, fault.ms).unref();
    });
  }

  /** Same key, same answer, also to a refusal, and no second effect. Only where the server itself failed it runs again. */
  async once(key: string, request: string, run: () => Promise<SavedAnswer>): Promise<SavedAnswer> {
    const outcomes = this.table<Outcome>('ehr', '_answers');
    const before = outcomes.get(key);
    if (before) return before.request === request ? before : USED;
    if (this.underWay.has(key)) return OUTSTANDING;
    this.underWay.add(key);
    try {
      const saved = await run();
      if (saved.status < 500) outcomes.add({ _id: key, ...saved, request });
      if (outcomes.size > 5000) for (const old of outcomes.all().slice(0, 1000)) outcomes.remove(old._id);
      return saved;
    } finally {
      this.underWay.delete(key);
    }
  }

  /** The bytes of an uploaded file; a kept world has them beside its file, not in memory. */
  async keepBytes(key: string, bytes: Buffer): Promise<void> {
    if (!this.file) return void this.bytes.set(key, bytes);
    await mkdir(`${this.file}.files`, { recursive: true });
    await writeFile(this.bytesPath(key), bytes, { mode: 0o600 });
  }

  async readBytes(key: string): Promise<Buffer | undefined> {
    return this.file ? readFile(this.bytesPath(key)).catch(() => undefined) : this.bytes.get(key);
  }

  private bytesPath(key: string): string {
    return `${this.file}.files/${createHash('sha256').update(key).digest('hex')}`;
  }

  sign(text: string): string {
    return createHmac('sha256', this.secret).update(text).digest('base64url');
  }

  /** Resolves when everything changed so far is on disk. */
  async saved(): Promise<void> {
    await this.saving;
  }

  private save(): void {
    if (!this.file) return;
    this.unsaved = true;
    this.saving ??= this.writeOut(this.file).finally(() => {
      this.saving = undefined;
    });
  }

  private async writeOut(file: string): Promise<void> {
    while (this.unsaved) {
      await wait(200);
      this.unsaved = false;
      await writeKept(file, { secret: this.secret, tables: this.changes() }).catch(error =>
        console.error(`The sample hospital could not be saved: ${error}`),
      );
    }
  }

  private changes(): Kept['tables'] {
    const changes = { ...this.kept };
    for (const [key, table] of this.tables) if (table.touched.size) changes[key] = table.changes();
    return changes;
  }
}

function readKept(file: string): Kept | undefined {
  try {
    return JSON.parse(readFileSync(file, 'utf8')) as Kept;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT')
      console.warn(`${file} could not be read (${error}); starting with a fresh sample hospital.`);
    return undefined;
  }
}

async function writeKept(file: string, kept: Kept): Promise<void> {
  await mkdir(dirname(file), { recursive: true });
  await writeFile(`${file}.new`, JSON.stringify(kept), { mode: 0o600 });
  await rename(`${file}.new`, file);
}
