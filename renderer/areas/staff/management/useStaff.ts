import { useDebouncedValue } from '@mantine/hooks';
import { useMemo } from 'react';
import { isOfflineError } from '#core/http/ApiError';
import { expectRecord } from '#core/kit/answers';
import { number } from '#core/kit/records';
import { holdsTyped } from '#core/kit/searchText';
import { getFacilityId } from '#core/session/sessionStore';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { loadPresence, type Presence, presenceByHours } from '../services/onShift';
import type { StaffMember } from '../services/staffMember';
import { staffMemberOf } from '../services/staffMember';
import { staffService } from '../services/staffService';

/** More are in the directory of all staff, which the server pages. */
export const LISTED = 100;
const TEN_MINUTES = 600_000;

const figure = number('totalStaff', 'total');
const figures = { doctors: number('doctors'), nurses: number('nurses'), onLeave: number('onLeave') };

/** The staff of the facility as the page shows them. */
export function useStaff() {
  const choice = [getFacilityId()];
  const first = useLoaded({
    choice,
    load: signal => staffService.getPage({ page: 1, limit: LISTED }, signal),
    changes: ['staff'],
    remember: 'staff.people',
  });
  const stats = useLoaded({
    choice,
    load: async signal => {
      const found = expectRecord(await staffService.getStats({}, signal));
      return {
        totalStaff: figure(found),
        doctors: figures.doctors(found),
        nurses: figures.nurses(found),
        onLeave: figures.onLeave(found),
      };
    },
    changes: ['staff'],
    remember: 'staff.stats',
  });
  const total = first.data?.total ?? first.data?.rows.length ?? 0;
  const hasMore = total > LISTED;
  // Who is listed, and whose licence has run out, must not depend on when somebody was hired.
  const all = useLoaded({
    choice,
    when: hasMore,
    load: signal => staffService.getAllPaginated({}, signal),
    every: TEN_MINUTES,
    changes: ['staff'],
    remember: 'staff.licences',
  });
  const everybody = useMemo(() => {
    if (!hasMore || !all.data) return first.data?.rows;
    // The first page also knows what was entered here and waits to be sent.
    const rows = [...all.data, ...(first.data?.rows ?? [])];
    return [...new Map(rows.map(person => [person._id, person])).values()];
  }, [hasMore, all.data, first.data]);
  /** Nobody may take the licences of the first hundred for those of everybody. */
  const isMissingLicences = hasMore && !all.data && Boolean(all.error);
  // Without the server, who was removed here is gone from the first page alone.
  const isPart = hasMore && (!all.data || first.fromCache);
  const people =
    hasMore && !isPart && first.data && everybody
      ? {
          ...first,
          data: { ...first.data, rows: everybody },
          reload: async () => void (await Promise.all([first.reload(), all.reload()])),
        }
      : first;
  const presence = usePresence(people.data?.rows);
  return { people, stats, total, isPart, all, isMissingLicences, everybody, presence };
}

const textOf = (person: StaffMember) =>
  [person.name, person.employeeId, person.department, person.email].join(' ');

/** A search asks the server, which knows everybody; without it, it looks through those who are known here. */
export function useFoundStaff(typed: string, { people, everybody }: ReturnType<typeof useStaff>) {
  const [search] = useDebouncedValue(typed.trim(), 250);
  const found = useLoaded({
    choice: [getFacilityId()],
    view: [search],
    when: search !== '',
    load: signal => staffService.getPage({ page: 1, limit: LISTED, search }, signal),
    changes: ['staff'],
  });
  const isOut = found.fromCache || (!found.data && isOfflineError(found.error));
  const copied = found.former ? undefined : found.data?.rows;
  const known = useMemo(() => {
    if (!isOut || !everybody) return;
    const matching = everybody.filter(person => holdsTyped(textOf(person), search));
    const rows = [...new Map([...matching, ...(copied ?? [])].map(person => [person._id, person])).values()];
    return { rows, total: rows.length };
  }, [isOut, copied, everybody, search]);
  if (!typed.trim() || !search) return { isSearching: false, found: people };
  if (known) return { isSearching: true, found: { ...people, data: known, error: null, fromCache: true } };
  return { isSearching: true, found: found.loading ? { ...people, former: true } : found };
}

/** Who is at work. Without the servers it is reckoned from usual hours, and says so. */
export function usePresence(
  staff: readonly StaffMember[] | undefined,
  { when = true }: { when?: boolean } = {},
): LoadedState<Presence> {
  const loaded = useLoaded({
    choice: [getFacilityId()],
    when,
    load: loadPresence,
    changes: ['staff'],
    remember: 'staff.presence',
  });
  if (loaded.data || !staff || !isOfflineError(loaded.error)) return loaded;
  return { ...loaded, data: presenceByHours(staff), error: null };
}

/** Whoever has left, newest first. */
export const loadDeleted = async (signal?: AbortSignal): Promise<StaffMember[]> =>
  staffMemberOf
    .list(await staffService.getInactive({}, signal))
    .filter(person => !person.isActive || person.deletedAt)
    .sort((a, b) => b.deletedAt.localeCompare(a.deletedAt));
