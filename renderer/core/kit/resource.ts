import { emitDataChanged } from '#core/events/dataChanged';
import { apiClient, type GetOptions, type PostOptions, type WriteOptions } from '#core/http/apiClient';
import { type ReadQuery, readOfFacility } from '#core/session/facilityReads';
import type { Fields, Page } from './answers';
import { path } from './paths';
import type { ReadRecord } from './records';

/** What `recordReader` makes. */
interface Reader<Found extends ReadRecord> {
  list(answer: unknown): Found[];
  page(answer: unknown): Page<Found>;
  one(answer: unknown): Found;
  written(answer: unknown): Found;
}

interface Rules {
  /** Where this device keeps it, and what screens follow: the last word of its address when left out. */
  collection?: string;
  /** Collections that a write changes as well: their screens look again. */
  changes?: readonly string[];
  /** Writes need the server's answer: without a connection they fail instead of waiting. */
  online?: boolean;
}

interface StepOptions extends PostOptions {
  /** What the record shows on this device until the server has answered, such as its next state. */
  shows?: Fields;
  method?: 'post' | 'patch' | 'put';
}

/**
 * The calls of a plain resource of the facility: its list, its records, and the steps that a record takes. A call that
 * does something of its own stands beside it: `{ ...resource('/wheelchairs', wheelchair), lend }`.
 */
export function resource<Found extends ReadRecord>(
  address: string,
  reader: Reader<Found>,
  { collection = address.slice(address.lastIndexOf('/') + 1), changes = [], online }: Rules = {},
) {
  const at = (id: string) => `${address}${path`/${id}`}`;
  /** After a failure too: what was not answered may have happened. */
  async function write(work: Promise<unknown>): Promise<Found> {
    try {
      return reader.written(await work);
    } finally {
      if (changes.length > 0) emitDataChanged(changes, 'update');
    }
  }
  const common = { collection, noOffline: online };

  return {
    collection,
    /** All that fit, with what waits on this device. */
    list: async (filter?: ReadQuery, signal?: AbortSignal, options?: GetOptions): Promise<Found[]> =>
      reader.list(await readOfFacility(address, filter, { collection, signal, ...options })),
    /** One page with the number of all; what waits on this device stands on the first. */
    page: async (query?: ReadQuery, signal?: AbortSignal): Promise<Page<Found>> =>
      reader.page(await readOfFacility(address, query, { collection, signal })),
    get: async (id: string, signal?: AbortSignal): Promise<Found> =>
      reader.one(await apiClient.get(at(id), undefined, { collection, signal })),
    add: (body: object, options?: PostOptions): Promise<Found> =>
      write(apiClient.post(address, body, { ...common, operation: 'create', ...options })),
    /** Only what was changed belongs into the body: the rest may have been changed by others since. */
    change: (id: string, body: object, options?: WriteOptions): Promise<Found> =>
      write(apiClient.patch(at(id), body, { ...common, itemId: id, ...options })),
    remove: (id: string, options?: WriteOptions): Promise<Found> =>
      write(apiClient.delete(at(id), { ...common, itemId: id, ...options })),
    /** Something that is done to a record: `step(id, 'decline', { reason }, { shows: { status: 'declined' } })`. */
    step: (
      id: string,
      name: string,
      body: object = {},
      { shows, method = 'post', ...options }: StepOptions = {},
    ): Promise<Found> =>
      write(
        apiClient[method](`${at(id)}${path`/${name}`}`, body, {
          ...common,
          itemId: id,
          operation: 'update',
          localOnlyFields: shows,
          ...options,
        } as PostOptions),
      ),
  };
}
