import { useEffect, useRef } from 'react';
import { expectAnswer } from '#core/kit/answers';
import { followServers } from '#core/offline/availability';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';

/** An answer, or that there is none; after a refresh that failed it is the one before it. */
export interface Part {
  answer?: unknown;
  failed?: boolean;
}

interface PartsRequest<Name extends string> {
  /** Whose figures these are: country, area, period. Of another choice nothing stays. */
  choice: readonly unknown[];
  ask: (signal: AbortSignal) => Record<Name, Promise<unknown>>;
  every?: number;
}

/**
 * Several answers that are shown together, so that no card speaks of another area than its neighbour; each of them may fail
 * by itself.
 */
export function useParts<Name extends string>({
  choice,
  ask,
  every,
}: PartsRequest<Name>): LoadedState<Record<Name, Part>> {
  const before = useRef<{ of: string; parts: Record<Name, Part> }>(undefined);
  const loaded = useLoaded({
    choice,
    every,
    load: async signal => {
      const of = JSON.stringify(choice);
      const former = before.current?.of === of ? before.current.parts : undefined;
      const asked = Object.entries(ask(signal)) as [Name, Promise<unknown>][];
      const settled = await Promise.all(
        asked.map(([name, call]) =>
          call.then(expectAnswer).then(
            (answer): [Name, Part] => [name, { answer }],
            (): [Name, Part] => [name, { answer: former?.[name].answer, failed: true }],
          ),
        ),
      );
      const parts = Object.fromEntries(settled) as Record<Name, Part>;
      before.current = { of, parts };
      return parts;
    },
  });
  // A part that failed is no failure of the whole, so nothing else would ask again once the line is back.
  const { reload } = loaded;
  const isBehind = Object.values<Part>(loaded.data ?? {}).some(({ failed }) => failed);
  useEffect(() => {
    if (!isBehind) return;
    return followServers(isBack => {
      if (isBack) void reload();
    });
  }, [isBehind, reload]);
  return loaded;
}
