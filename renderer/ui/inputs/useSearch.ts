import { useCallback, useEffect, useRef, useState } from 'react';

export type SearchFunction<Item> = (text: string, signal: AbortSignal) => Promise<readonly Item[]>;

interface Found<Item> {
  /** The text that `items` answer. */
  text: string;
  items: readonly Item[];
  error?: unknown;
}

export interface SearchState<Item> {
  items: readonly Item[];
  /** Typed text waits for its answer. */
  searching: boolean;
  error: unknown;
  /** Something was searched for and there is none. */
  none: boolean;
  again: () => void;
}

interface SearchOptions {
  /** Fewer characters search nothing. */
  atLeast?: number;
  delay?: number;
}

/** Searches while a person types: after a pause, and only the answer to the newest text counts. */
export function useSearch<Item>(
  typed: string,
  search: SearchFunction<Item>,
  { atLeast = 2, delay = 300 }: SearchOptions = {},
): SearchState<Item> {
  const text = typed.trim();
  const [found, setFound] = useState<Found<Item>>();
  const [attempt, setAttempt] = useState(0);
  const latest = useRef(search);
  useEffect(() => {
    latest.current = search;
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new attempt repeats the same text
  useEffect(() => {
    if (text.length < atLeast) return;
    const request = new AbortController();
    const timer = setTimeout(async () => {
      let answer: Found<Item>;
      try {
        answer = { text, items: await latest.current(text, request.signal) };
      } catch (error) {
        answer = { text, items: [], error };
      }
      if (!request.signal.aborted) setFound(answer);
    }, delay);
    return () => {
      clearTimeout(timer);
      request.abort();
    };
  }, [text, atLeast, delay, attempt]);

  const again = useCallback(() => {
    setFound(undefined);
    setAttempt(before => before + 1);
  }, []);

  const wanted = text.length >= atLeast;
  const answered = found?.text === text;
  return {
    items: wanted && answered ? found.items : [],
    searching: wanted && !answered,
    error: wanted && answered ? found.error : undefined,
    none: wanted && answered && !found.error && found.items.length === 0,
    again,
  };
}
