import {
  type FetchQueryOptions,
  hashKey,
  notifyManager,
  type QueryState,
  useQuery,
  useQueryClient,
} from '@tanstack/react-query';
import { useCallback, useEffect, useId, useState, useSyncExternalStore } from 'react';
import { useDisplayPreferences } from '#core/display/useDisplayPreferences';
import { useDataChanged } from '#core/events/useDataChanged';
import { listen } from '#core/events/windowEvents';
import { followServers } from '#core/offline/availability';
import { tellFirstAnswer } from './ownActs';
import { type Answer, readWithOrigin } from './readWithOrigin';

export interface LoadRequest<T> {
  /** Whose data it is: the patient, the ward, the period. A new choice starts empty. */
  choice?: readonly unknown[];
  /** Which part of it is seen: page, order, search. The former rows stay, dimmed, until the new ones come. */
  view?: readonly unknown[];
  /** True while `view` has still to follow what somebody types: the rows belong to the former text. */
  behind?: boolean;
  /** Asks the service. Hand the signal on: it ends a request that nobody waits for any more. */
  load: (signal: AbortSignal) => Promise<T>;
  /**
   * Collections whose changes load it anew, such as `['patients']`. Others write them too, so it also looks
   * again each 30 seconds and when the window comes to the front.
   */
  changes?: readonly string[];
  /** Looks again every so many milliseconds while the page is seen; 0 for never. */
  every?: number;
  /** False while nothing is chosen yet: nothing is asked, and `waiting` is true. */
  when?: boolean;
  /**
   * A name of its own in the whole page: pieces that show the same at the same time ask once by it, and nothing of the
   * answer stays when the last of them has gone.
   */
  shared?: string;
  /** The same, and the screen opens with its last answer while it loads. */
  remember?: string;
  /** What others `remember` by this name, or share: they have the answer too, and needn't ask for it. */
  tells?: string;
}

export interface LoadedState<T> {
  /** The answer to the present choice, or undefined. */
  data: T | undefined;
  /** Why the last try failed, also while the next one is under way; `data` may still hold the answer before it. */
  error: unknown;
  /** The first load of this choice is under way, and nothing is known of it yet. */
  loading: boolean;
  /** Loading anew what is there, or has failed, because somebody asked for it: looking again by itself is silent. */
  refreshing: boolean;
  /** `data` answers the page or the search before this one. */
  former: boolean;
  /** Nothing is chosen yet. */
  waiting: boolean;
  /** The server was out of reach and the device gave its copy. */
  fromCache: boolean;
  /** It had no copy either: `data` holds only what was entered here and waits to be sent. Count nothing then. */
  onlyOwn?: boolean;
  /** When `data` came from the server, in milliseconds; 0 before, and where nobody knows. */
  loadedAt: number;
  /** Loads anew; ends when that has succeeded or failed, and never throws. */
  reload: () => Promise<void>;
}

const none: readonly string[] = [];
const FOLLOWING = 30_000;
/** `every` for figures, and for work that waits for hours: a hospital's screens ask for them all day long. */
export const NOW_AND_THEN = 60_000;
const REMEMBERED = 10 * 60_000;
/** Somebody who goes to and fro between two windows does not ask the server each time. */
const FRESH = 10_000;
/** The pieces of a page come one after the other: what one of them has just loaded, the next does not ask for. */
const JUST_LOADED = 3_000;

/** An answer may come before the page that has asked for it stands, and would be thrown away as nobody's. */
const DRAWING = 10_000;

function keepNoLonger(begun: { gcTime: number } | undefined): void {
  // Others may `remember` it meanwhile.
  if (begun?.gcTime === DRAWING) begun.gcTime = 0;
}

/** When something was changed here last: what was asked for before is old, however late it comes. */
let changedAt = 0;
listen('velto:data-changed', () => {
  changedAt = performance.now();
});

/** Why there is nothing is known as long as nothing has come, also while somebody tries again. */
const reasons = new WeakMap<object, Error>();

function reasonOf(query: { state: Pick<QueryState, 'data' | 'error'> } | undefined): Error | null {
  if (!query || query.state.data) return query?.state.error ?? null;
  if (query.state.error) reasons.set(query, query.state.error);
  return reasons.get(query) ?? null;
}

const asking = new Set<string>();

/** Pieces that share an answer hear of a change at the same moment, and one of them asks for all. */
function askTogether(key: string, ask: () => unknown): void {
  if (asking.has(key)) return;
  asking.add(key);
  setTimeout(() => asking.delete(key), 50);
  ask();
}

/** The one way a screen loads: the newest choice wins, and no answer ever shows under another choice. */
export function useLoaded<T>(request: LoadRequest<T>): LoadedState<T> {
  const { choice = none, view = none, load, changes = none, every, when = true } = request;
  const { shared, remember, tells, behind = false } = request;
  // Two screens may choose the same words for different answers, so nothing is shared unless named.
  const own = useId();
  useDisplayPreferences();
  const [asked, setAsked] = useState(false);
  const follows = every ?? (changes.length > 0 ? FOLLOWING : 0);
  const name = remember ?? shared ?? own;
  const gcTime = remember ? REMEMBERED : 0;

  const client = useQueryClient();
  const question: FetchQueryOptions<Answer<T>> = {
    queryKey: [name, choice, view],
    queryFn: async ({ signal }) => {
      const answer = await readWithOrigin(() => load(signal));
      if (!client.getQueryData(question.queryKey)) tellFirstAnswer();
      // Whoever was signed in may have left meanwhile, and their answers with them.
      if (tells && !signal.aborted) client.setQueryData([tells, choice, view], answer);
      return answer;
    },
  };
  // Not only once the page stands: the server answers while it is being drawn.
  const [begun] = useState(() => {
    if (!when || client.getQueryState(question.queryKey)) return undefined;
    void client.prefetchQuery({ ...question, gcTime: Math.max(gcTime, DRAWING) });
    return client.getQueryCache().get(hashKey(question.queryKey));
  });
  useEffect(() => keepNoLonger(begun), [begun]);
  const query = useQuery<Answer<T>>({
    ...question,
    enabled: when,
    staleTime: ({ state }) => (state.data && state.data.askedAt > changedAt ? JUST_LOADED : 0),
    gcTime,
    // What nobody could read yet is tried again soon, however seldom it changes.
    refetchInterval: ({ state }) => (state.data ? follows : Math.min(follows, FOLLOWING)),
    refetchOnWindowFocus: ({ state }) => follows > 0 && Date.now() - state.dataUpdatedAt > FRESH,
    placeholderData: (former, formerQuery) =>
      formerQuery && JSON.stringify(formerQuery.queryKey[1]) === JSON.stringify(choice) ? former : undefined,
  });

  // Of what failed before this piece was there, the new try decides.
  const hasFailed = query.errorUpdateCount > 0 && query.isFetchedAfterMount;
  const error = hasFailed ? reasonOf(client.getQueryCache().get(hashKey([name, choice, view]))) : query.error;
  const isFormer = query.isPlaceholderData && !error;
  const answer = query.isPlaceholderData && error ? undefined : query.data;

  const { refetch } = query;
  const lookAgain = useCallback(async () => {
    if (!when) return;
    const now = performance.now();
    const { data, isSuccess } = await refetch();
    // A first load that is under way is not begun anew, and may have read what stood there before.
    if (isSuccess && data.askedAt < now) await refetch();
  }, [refetch, when]);
  const reload = useCallback(async () => {
    setAsked(true);
    await lookAgain();
    setAsked(false);
  }, [lookAgain]);
  const hear = () => when && askTogether(JSON.stringify([name, choice, view]), lookAgain);
  useDataChanged([...changes], hear, { trailing: true });
  // Nobody should have to ask again for what only the lost line kept back.
  const isBehind = error !== null || answer?.fromCache === true;
  useEffect(() => {
    if (!isBehind) return;
    return followServers(isBack => {
      if (isBack) void lookAgain();
    });
  }, [isBehind, lookAgain]);

  return {
    data: when ? answer?.value : undefined,
    error,
    // Asked last: whoever has looked at it is drawn anew with each look at the server.
    loading: when && !answer && !error && query.isFetching,
    refreshing: (asked || isFormer) && Boolean(answer ?? error) && query.isFetching,
    former: isFormer || (behind && Boolean(answer)),
    waiting: !when,
    fromCache: answer?.fromCache ?? false,
    onlyOwn: answer?.onlyOwn ?? false,
    loadedAt: answer?.fromCache ? answer.copiedAt : query.dataUpdatedAt,
    reload,
  };
}

/**
 * What another piece of the page has loaded under a name of its own, kept up to date by it, or why there is nothing; asks
 * nobody itself.
 */
export function useKnown<T>(
  remember: string,
  choice: readonly unknown[],
): Partial<Pick<LoadedState<T>, 'data' | 'error' | 'fromCache'>> {
  const client = useQueryClient();
  const hash = hashKey([remember, choice, none]);
  // Others add what they ask for while they are being drawn, and nobody else may change then.
  const follow = useCallback(
    (tell: () => void) => {
      // Together with whoever shows the answer: what waits below it would be seen a moment before it.
      const tellAll = notifyManager.batchCalls(tell);
      return client.getQueryCache().subscribe(({ type, query }) => {
        if (query.queryHash === hash && (type === 'updated' || type === 'removed')) tellAll();
      });
    },
    [client, hash],
  );
  const queryOf = () => client.getQueryCache().get<Answer<T>>(hash);
  const state = () => queryOf()?.state;
  const data = useSyncExternalStore(follow, () => state()?.data?.value);
  const fromCache = useSyncExternalStore(follow, () => state()?.data?.fromCache);
  const error = useSyncExternalStore(follow, () => reasonOf(queryOf()) ?? undefined);
  return { data, error, fromCache };
}
