import type { Fields } from '#core/kit/answers';
import { isOfflineError, statusOf } from './ApiError';
import {
  answerFromCache,
  type CopyRules,
  keepAnswer,
  type Query,
  queuedChanges,
  readOf,
} from './cachedAnswers';
import { noteDeviceAnswer } from './deviceAnswers';
import { otherServer } from './exchange';
import { originOf } from './origin';
import type { Request } from './pipeline';
import { isUuid, recordInPath } from './readPaths';
import { forgetRecord } from './removedRecords';

export type { Query } from './cachedAnswers';

export interface GetOptions {
  /** The answer as it comes: nothing is cached, added or served from this device. */
  noOffline?: boolean;
  /** Records that wait on this device are not added to the list. */
  _noMerge?: boolean;
  /** What the writes call these records: the list then gets those that wait here and fit its every filter. */
  collection?: string;
  /** Whether a waiting record belongs into the list, where the filters are no fields of the records. */
  fits?: (record: Fields) => boolean;
  signal?: AbortSignal;
}

interface ReaderRules extends CopyRules {
  /** A record that the server does not know leaves the cached list too. */
  forgetsMissing: boolean;
}

/** The reading half of a server's client: while the server is out of reach, this device answers. */
export function createReader(request: Request, rules: ReaderRules) {
  return async <T = unknown>(path: string, query?: Query, options: GetOptions = {}): Promise<T> => {
    const read = readOf(path, query, options._noMerge === true, rules);
    const { inCopies } = originOf(rules.source);
    try {
      const answer = await request(read.address, { signal: options.signal });
      if (options.noOffline) return answer as T;
      if (answer === undefined) throw otherServer();
      return (inCopies(() => keepAnswer(answer, read)) ?? answer) as T;
    } catch (error) {
      const gone = rules.forgetsMissing && statusOf(error) === 404 ? recordInPath(path) : undefined;
      if (gone && isUuid(gone)) forgetRecord(read.collection, gone, inCopies);
      if (!isOfflineError(error) || options.noOffline || options.signal?.aborted) throw error;
      const changes = await queuedChanges(read);
      const answer = inCopies(() => answerFromCache(read, changes));
      if (answer === undefined) throw error;
      noteDeviceAnswer(answer);
      return answer as T;
    }
  };
}
