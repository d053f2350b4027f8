import { localCache } from '#core/cache/localCache';
import { isOfflineError, statusOf } from './ApiError';
import { answerFromCache, type CopyRules, keepAnswer, type Query, readOf } from './cachedAnswers';
import { otherServer } from './exchange';
import type { Request } from './pipeline';
import { isUuid, recordInPath } from './readPaths';

export type { Query } from './cachedAnswers';

export interface GetOptions {
  /** The answer as it comes: nothing is cached, added or served from this device. */
  noOffline?: boolean;
  /** Records that wait on this device are not added to the list. */
  _noMerge?: boolean;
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
    try {
      const answer = await request(read.address, { signal: options.signal });
      if (options.noOffline) return answer as T;
      if (answer === undefined) throw otherServer();
      return keepAnswer(answer, read) as T;
    } catch (error) {
      const gone = rules.forgetsMissing && statusOf(error) === 404 ? recordInPath(path) : undefined;
      if (gone && isUuid(gone)) localCache.deleteItem(read.collection, gone);
      if (!isOfflineError(error) || options.noOffline || options.signal?.aborted) throw error;
      const answer = await answerFromCache(read);
      if (answer === undefined) throw error;
      return answer as T;
    }
  };
}
