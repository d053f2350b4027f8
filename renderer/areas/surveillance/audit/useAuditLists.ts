/*
 * Keeps the tab, page and filters of the audit screen and loads the list that belongs to the tab.
 * One set of filters is turned into query values, undefined where nothing is chosen, which feed
 * the requests and the `view` of three loaders. The `when` of a loader is true for its own tab, so
 * one of them is active at a time. Changing the tab or a filter goes back to page 1, since a later
 * page may not exist in the new list.
 */
import { useDebouncedValue } from '@mantine/hooks';
import { useState } from 'react';
import { getBrowserTz } from '#core/http/timeZone';
import type { Page } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';
import { breachDeclarationOf } from '../services/breachDeclaration';
import { patientIdentityPairOf } from '../services/patientIdentityPair';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { surveillanceAuditLogOf } from '../services/surveillanceAuditLog';
import { pagesIn } from '../shared/pagesIn';
import { useGeoScope } from '../shared/useGeoScope';

export type AuditTab = 'audit-logs' | 'conflicts' | 'breach-declarations';

const SIZE = 10;
const ALL = 'All';
const NO_FILTERS = { kind: ALL, location: '', date: '', module: '' };
export type AuditFilters = typeof NO_FILTERS;

/**
 * Joins the parsed rows with the page count, which is read from the raw answer.
 */
const paged = <Row>(answer: unknown, { rows }: Page<Row>) => ({ rows, totalPages: pagesIn(answer) });

/** The three lists of the audit, each with the filters that its server knows. */
export function useAuditLists() {
  const { countryCode } = useGeoScope();
  const [tab, setTab] = useState<AuditTab>('audit-logs');
  const [page, setPage] = useState(1);
  const [filters, setFilters] = useState(NO_FILTERS);
  // Typing reaches the requests after a rest of 300 ms, and spaces around the text do not count.
  const [location] = useDebouncedValue(filters.location.trim(), 300);

  // One field has two meanings: the type of facility for the log and the severity for breaches.
  // "All" becomes undefined, and another choice is sent in lower case, "High" as "high".
  const kind = filters.kind === ALL ? undefined : filters.kind.toLowerCase();
  const place = location || undefined;
  const logFilters = {
    facilityType: kind,
    location: place,
    date: filters.date || undefined,
    // The day as its reader has it: east of Greenwich a morning belongs to yesterday there.
    tz: filters.date ? getBrowserTz() : undefined,
    module: filters.module || undefined,
  };
  const sizes = { page, limit: SIZE };
  // What a request varies by has to stand here too, or a change of it would not be seen as another
  // view.
  const view = [page, kind, place, filters.date, filters.module];

  const logs = useLoaded({
    when: tab === 'audit-logs',
    choice: [countryCode],
    remember: 'surveillance audit log',
    view,
    load: async signal => {
      const answer = await surveillanceApiClient.getAuditLogs({ ...sizes, ...logFilters }, { signal });
      return paged(answer, surveillanceAuditLogOf.page(answer));
    },
  });
  const conflicts = useLoaded({
    when: tab === 'conflicts',
    choice: [countryCode],
    view,
    // This queue is asked by page and location alone; the other filters have no part in its query.
    load: async signal => {
      const answer = await surveillanceApiClient.getPmiReviewQueue({ ...sizes, location: place }, { signal });
      return paged(answer, patientIdentityPairOf.page(answer));
    },
  });
  const breaches = useLoaded({
    when: tab === 'breach-declarations',
    choice: [countryCode],
    view,
    load: async signal => {
      const query = { ...sizes, severity: kind, location: place };
      const answer = await surveillanceApiClient.listBreachDeclarations(query, { signal });
      return paged(answer, breachDeclarationOf.page(answer));
    },
  });
  // The page count and `reload` that are handed out follow the open tab through this lookup.
  const current = { 'audit-logs': logs, conflicts, 'breach-declarations': breaches }[tab];

  return {
    tab,
    // Location, date and module outlive a change of tab. Date and module count as filters on the
    // log tab alone, as the other two requests leave them out.
    choose: (next: AuditTab) => {
      setTab(next);
      setPage(1);
      // A type of facility is no severity.
      setFilters({ ...filters, kind: ALL });
    },
    page,
    setPage,
    filters,
    // Changes are laid over the filters of this render, so fields that change together belong in
    // one call.
    set: (changes: Partial<AuditFilters>) => {
      setFilters({ ...filters, ...changes });
      setPage(1);
    },
    isFiltered: [kind, place, ...(tab === 'audit-logs' ? [filters.date, filters.module] : [])].some(Boolean),
    // The tab stays as it is, and the location leaves the requests after the same 300 ms.
    clear: () => {
      setFilters(NO_FILTERS);
      setPage(1);
    },
    /** What the file of the audit log is asked for. */
    logFilters,
    logs,
    conflicts,
    breaches,
    totalPages: current.data?.totalPages ?? 1,
    reload: current.reload,
  };
}
