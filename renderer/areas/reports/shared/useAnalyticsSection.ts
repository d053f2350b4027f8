import { useCallback, useEffect } from 'react';
import { listen } from '#core/events/windowEvents';
import { isRecord } from '#core/kit/answers';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { readReport, reportCacheKey, reportResultCache } from './reportCache';

interface SectionRequest<T> {
  /** The section's own name in the whole page, such as "financial:mix". */
  sectionKey: string;
  /** Asks the server, such as `() => reportsApi.getRevenueMix({ from, to })`. */
  loader: () => Promise<unknown>;
  /** What the answer hangs on, usually the first and last day of the period. */
  dependencies?: readonly unknown[];
  /** Makes of the answer's `data` what the section shows. Throw where it cannot be read: that is no empty section. */
  read?: (data: unknown) => T;
  /** For figures of now: looks again every so many milliseconds while the page is seen. */
  every?: number;
}

export interface AnalyticsSection<T> {
  /** Until the first answer to the present choice. */
  loading: boolean;
  error: string | undefined;
  data: T | undefined;
  /** Asks the server anew, whatever is kept. */
  retry: () => void;
  /** The same for `Loaded` and `Oldness`: how old it is, and whether this device answered. */
  of: LoadedState<T>;
}

/** Why a section stays empty, in the server's words where it gave any. */
export function sectionError(error: unknown): string {
  const fields = isRecord(error) ? error : {};
  const body = fields.data ?? (isRecord(fields.response) ? fields.response.data : undefined);
  const message = (isRecord(body) ? body.message : undefined) || fields.message;
  const text = Array.isArray(message) ? message.join('; ') : message;
  return typeof text === 'string' && text ? text : 'Could not load this section.';
}

/** Loads one section of a page of reports. Sections that ask for the same share one request and its answer. */
export function useAnalyticsSection<T = unknown>(request: SectionRequest<T>): AnalyticsSection<T> {
  const { sectionKey, loader, dependencies = [], read, every } = request;
  const key = reportCacheKey(sectionKey, dependencies);
  const of = useLoaded<T>({
    choice: [key],
    every,
    load: async () => {
      const data = await readReport(key, loader);
      return read ? read(data) : (data as T);
    },
  });
  const { reload, data, error } = of;
  const retry = useCallback(() => {
    reportResultCache.delete(key);
    void reload();
  }, [key, reload]);
  useEffect(() => listen('velto:reports-cache-invalidated', () => void reload()), [reload]);
  return {
    loading: data === undefined && !error,
    error: error ? sectionError(error) : undefined,
    data,
    retry,
    of,
  };
}
