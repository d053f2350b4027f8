import { useEffect } from 'react';
import { listen } from '#core/events/windowEvents';
import { labRequestsService } from '../services/labRequestsService';
import { type SampleRow, takesResults } from './sampleRules';

const MOST = 40;
const AFTER = 2000;

const read = new Set<string>();
listen('velto:logout', () => read.clear());

/**
 * Reads what the result forms of the next samples need, one after the other: a device without a copy of it
 * could enter no results once the connection is lost.
 */
export function useResultsAhead(rows: readonly SampleRow[]): void {
  const next = rows.filter(row => row.requestId && takesResults(row)).slice(0, MOST);
  const ids = next.map(({ requestId }) => requestId).join(' ');
  useEffect(() => {
    const stop = new AbortController();
    const readAll = async () => {
      for (const id of ids.split(' ')) {
        if (!id || read.has(id)) continue;
        if (stop.signal.aborted) return;
        await labRequestsService.getResults(id, stop.signal);
        read.add(id);
      }
    };
    const timer = setTimeout(() => void readAll().catch(() => undefined), AFTER);
    return () => {
      clearTimeout(timer);
      stop.abort();
    };
  }, [ids]);
}
