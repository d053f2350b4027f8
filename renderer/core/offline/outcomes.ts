import { raise } from '#core/events/windowEvents';
import { type Fields, isRecord } from '#core/kit/answers';
import {
  answeredChildId,
  answeredId,
  createdId,
  existingIds,
  segmentsOf,
  temporaryChildOf,
  withServerIds,
} from './localIds';
import { withoutSecrets } from './secretFields';
import { Settlement } from './settlement';
import type { IdMappingRow, Refusal, SyncQueueRow } from './store';
import { type Failure, messageOf, refusalDetail } from './syncRules';

export interface SyncResult {
  synced: number;
  failed: number;
  total: number;
}

/** What became of the rows of one pass, and by which names their servers know the records of this device. */
export class Outcomes {
  readonly result: SyncResult = { synced: 0, failed: 0, total: 0 };
  readonly settlement = new Settlement();
  readonly ids = new Map<string, string>();
  /** Records that no identifier can be expected for. */
  readonly lost = new Map<string, NonNullable<IdMappingRow['lost']>>();
  /** How many rows still concern an item. */
  readonly #waiting = new Map<string, number>();

  count({ itemId }: SyncQueueRow, change: number): void {
    if (itemId) this.#waiting.set(itemId, (this.#waiting.get(itemId) ?? 0) + change);
  }

  #itemKey(id: string): string {
    return this.ids.get(id) ?? id;
  }

  accept(row: SyncQueueRow, body: unknown, answer: unknown): void {
    const { operation, itemId } = row;
    const localId = createdId(row);
    let serverId = answeredId(answer);
    // Some servers answer a new part with the whole that it belongs to.
    const namesParent =
      operation === 'create' && segmentsOf(withServerIds(row.endpoint, this.ids)).includes(serverId ?? '');
    // And an action may answer with another record than the one it was done to.
    const namesOther = operation !== 'create' && itemId !== null && serverId !== this.#itemKey(itemId);
    if (namesParent || namesOther) serverId = null;
    if (localId && serverId && localId !== serverId) this.#learn(row, localId, serverId);

    const temporaryChild = temporaryChildOf(row.data);
    const childId = temporaryChild && answeredChildId(answer);
    if (temporaryChild && childId && childId !== temporaryChild) this.#learn(row, temporaryChild, childId);
    // Taken, but under a name that only the server knows.
    if (localId && !serverId) this.#lose(row, 'exists');

    this.result.synced += 1;
    const knownId = serverId ?? (itemId && this.#itemKey(itemId));
    if (operation === 'delete') {
      this.settlement.add(row, { kind: 'deleted', serverId: knownId });
      return;
    }
    const answered = isRecord(answer) && isRecord(answer.data) ? answer.data : answer;
    const ownAnswer = serverId && isRecord(answered) ? answered : undefined;
    const entered = isRecord(body) ? body : undefined;
    const record: Fields = withoutSecrets(
      operation === 'create' ? { ...entered, ...ownAnswer } : { ...(ownAnswer ?? entered) },
    );
    if (childId) {
      record.childPatientId = childId;
      delete record._tempChildPatientId;
    }
    const keepsLocalFields = itemId !== null && (this.#waiting.get(itemId) ?? 0) > 1;
    const isNew = operation === 'create';
    this.settlement.add(row, { kind: 'saved', serverId: knownId, record, isNew, keepsLocalFields });
  }

  #learn(row: SyncQueueRow, localId: string, serverId: string): void {
    this.ids.set(localId, serverId);
    this.settlement.addIdentifier(row, localId, serverId);
  }

  /** Remembers that no identifier will come, so that what refers to the record is not sent without one. */
  #lose(row: SyncQueueRow, why: NonNullable<IdMappingRow['lost']>): void {
    for (const localId of [createdId(row), temporaryChildOf(row.data)]) {
      if (!localId || this.ids.has(localId)) continue;
      this.lost.set(localId, why);
      this.settlement.addIdentifier(row, localId, '', why);
    }
  }

  /**
   * Repetitions get the answer to the first attempt, so this is about another record: its author must decide. A child
   * may have been registered with the mother's number, and an appointment at that time is somebody else's.
   */
  refuseExisting(row: SyncQueueRow, failure: Failure): void {
    const isPatient = row.collection === 'patients' && createdId(row) !== null;
    const [found, ...otherIds] = isPatient ? existingIds(failure.data) : [];
    this.refuse(row, failure, {
      alreadyOnServer: true,
      ...(found && { existingId: found }),
      ...(otherIds.length > 0 && { otherIds }),
    });
  }

  refuse(
    row: SyncQueueRow,
    failure: Failure,
    flags: Pick<Refusal, 'alreadyOnServer' | 'existingId' | 'otherIds'> = {},
  ): void {
    // What rests on a record that exists waits until its author has decided which one is meant.
    if (!flags.alreadyOnServer) this.#lose(row, 'refused');
    const message = messageOf(failure);
    const serverId = row.itemId && this.#itemKey(row.itemId);
    const error = message || `Server rejected (${failure.status})`;
    const code = failure.data?.code;
    const refusal = {
      at: Date.now(),
      status: failure.status ?? null,
      message,
      ...flags,
      ...(typeof code === 'string' && { code }),
    };
    this.settlement.refuse(row, refusal, { kind: 'refused', serverId, error });
    this.result.failed += 1;
    raise('velto:sync-refused', { ...refusalDetail(row, failure, withoutSecrets(row.data)), ...flags });
  }
}
