/*
 * Picks the visits that may have results and fetches their reports side by side into one map,
 * keyed by visit id.
 */
import { useLoaded } from '#ui/data/useLoaded';
import type { LabReport } from '../services/labReport';
import { labRequestsService } from '../services/labRequestsService';
import type { HistoryRow, VisitResults } from './historyRules';

const MOST = 40;

export const mayHaveResults = ({ status, dispatchedAt }: HistoryRow) =>
  Boolean(dispatchedAt) || ['completed', 'dispatched', 'in_progress'].includes(status);

/** The results of a patient's visits; null for one whose results could not be loaded. */
export function useVisitResults(patientKey: string, rows: readonly HistoryRow[]) {
  // Visits past the fortieth that qualifies are never asked for, so they are absent from the map,
  // which differs from the null of a report that failed.
  const wanted = rows.filter(mayHaveResults).slice(0, MOST);
  return useLoaded({
    choice: [patientKey],
    view: [wanted.map(({ id, status }) => `${id} ${status}`).join()],
    when: wanted.length > 0,
    load: async (signal): Promise<VisitResults> => {
      // Each request catches its own failure; otherwise one rejected report would lose all the
      // others.
      const found = await Promise.all(
        wanted.map(
          async ({ id }): Promise<[string, LabReport | null]> => [
            id,
            await labRequestsService.getReport(id, undefined, signal).catch(() => null),
          ],
        ),
      );
      return new Map(found);
    },
  });
}
