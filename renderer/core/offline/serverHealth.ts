import { looksLikeId, segmentsOf } from './localIds';
import { type SyncQueueRow, type SyncSource, syncSourceOf } from './store';

/** After this many rows in a row that a server or one of its services did not take, it is left alone for this pass. */
const FAILED_ROWS = 2;

export type State = 'fine' | 'signed out' | 'in trouble';

/** "/patients/7/notes" and "/patients/8/notes" are one service's. */
const serviceOf = ({ source, method, endpoint }: SyncQueueRow): string =>
  [syncSourceOf(source), method, ...segmentsOf(endpoint).map(word => (looksLikeId(word) ? '*' : word))].join(
    ' ',
  );

/** What a pass learns of the servers: one that is away is not asked for every row, nor for others' sake. */
export class ServerHealth {
  readonly #failures = new Map<string, number>();
  readonly #closed = new Set<string>();
  readonly #asking = new Map<SyncSource, Promise<State>>();
  readonly #answered = new Set<SyncSource>();
  readonly #serving = new Set<string>();

  constructor(private readonly ask: (source: SyncSource) => Promise<State>) {}

  isClosed(row: SyncQueueRow): boolean {
    return this.#closed.has(syncSourceOf(row.source)) || this.#closed.has(serviceOf(row));
  }

  close(source: SyncSource): void {
    this.#closed.add(source);
  }

  /** Until a server has answered, one row at a time is enough to find out. */
  hasAnswered = (source: SyncSource): boolean => this.#answered.has(source);

  noteAnswer(row: SyncQueueRow): void {
    const source = syncSourceOf(row.source);
    this.#answered.add(source);
    this.#failures.delete(source);
    this.#failures.delete(serviceOf(row));
    this.#serving.add(serviceOf(row));
  }

  /** Whether the row's service has taken others: what it failed on hours ago need not wait for hours more. */
  isServing = (row: SyncQueueRow): boolean => this.#serving.has(serviceOf(row));

  /** How the server does with anything but the write that it just failed on. */
  stateOf(source: SyncSource): Promise<State> {
    const asked = this.#asking.get(source);
    if (asked) return asked;
    const state = this.ask(source).finally(() => this.#asking.delete(source));
    this.#asking.set(source, state);
    return state;
  }

  #count(name: string): number {
    const failures = (this.#failures.get(name) ?? 0) + 1;
    this.#failures.set(name, failures);
    return failures;
  }

  /** The server answered, with a failure. */
  noteFailure(row: SyncQueueRow): void {
    this.#answered.add(syncSourceOf(row.source));
    const service = serviceOf(row);
    if (this.#count(service) >= FAILED_ROWS) this.#closed.add(service);
  }

  /** Nobody answered: the whole server may be away, one of its services, or the line too thin for this row. */
  async noteSilence(row: SyncQueueRow): Promise<void> {
    const source = syncSourceOf(row.source);
    const service = serviceOf(row);
    const isServiceSilent = this.#count(service) >= FAILED_ROWS;
    if (this.#count(source) < FAILED_ROWS) return;
    if ((await this.stateOf(source)) !== 'fine') {
      this.#closed.add(source);
      return;
    }
    this.#answered.add(source);
    this.#failures.delete(source);
    if (isServiceSilent) this.#closed.add(service);
  }
}
