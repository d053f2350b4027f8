import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { serverNow } from '#core/http/serverTime';
import { idOf } from '#core/kit/answers';
import { addDays, toIsoDay } from '#core/kit/dates';
import { useLoaded } from '#ui/data/useLoaded';
import { appointmentsService } from '../services/appointmentsService';
import { keepOnDevice, type ListRequest, loadAppointments, rowsOnDevice } from './appointmentList';
import {
  addPatch,
  missedAppointments,
  type Patch,
  type Patches,
  settlePatches,
  withPatches,
} from './listRules';

/** Colleagues at other desks change the same lists, and no server tells us of it. */
export const REFRESH_MS = 15_000;

/** The appointments on screen: the server's, with what was just done here laid over them. */
export function useAppointmentList(request: ListRequest) {
  const { filter, page, limit, whole } = request;
  const [patches, setPatches] = useState<Patches>({});
  const list = useLoaded({
    choice: [filter.range.start, filter.range.end, filter.providerId, whole],
    view: [filter.status, filter.search, ...(whole ? [] : [page, limit])],
    load: signal => loadAppointments(request, signal),
    every: REFRESH_MS,
  });
  const { data, loadedAt } = list;

  // biome-ignore lint/correctness/useExhaustiveDependencies: the same rows loaded later settle older patches too
  useEffect(() => {
    if (data) setPatches(before => settlePatches(before, data.rows));
  }, [data, loadedAt]);
  useEffect(() => {
    if (data) keepOnDevice(data);
  }, [data]);

  const failed = !data && Boolean(list.error);
  // biome-ignore lint/correctness/useExhaustiveDependencies: read once for each failure, not at every keystroke
  const fallback = useMemo(() => (failed ? rowsOnDevice(filter) : []), [failed]);
  const rows = useMemo(
    () => withPatches(data?.rows ?? fallback, patches).filter(row => !row._isRemoved),
    [data, fallback, patches],
  );
  const applyOptimisticPatch = useCallback(
    (id: string, fields: Patch) => setPatches(before => addPatch(before, id, fields)),
    [],
  );
  // Only until the lists are loaded anew: a removal that the server refuses later must not hide the row.
  const remove = useCallback(
    (id: string) => applyOptimisticPatch(id, { _isRemoved: true }),
    [applyOptimisticPatch],
  );

  return {
    state: list,
    rows,
    total: data?.total ?? fallback.length,
    failed,
    live: data?.live === true,
    loadedAt,
    applyOptimisticPatch,
    remove,
    reload: list.reload,
  };
}

export type ShownAppointments = ReturnType<typeof useAppointmentList>;

const HOURLY = 3_600_000;

const sinceYesterday = (signal?: AbortSignal) => {
  const end = toIsoDay(serverNow());
  const filter = { range: { start: addDays(end, -1), end }, status: 'all', search: '', providerId: '' };
  return loadAppointments({ filter, page: 1, limit: 100, whole: true }, signal);
};

/**
 * Closes the appointments of people who did not come, once each, and only on the server's word of now. Answers whether it is
 * about to: nobody at this desk has done that, and it may push no row away from under their pointer.
 */
export function useMissedAppointments(list: ShownAppointments, onMarked: () => void): boolean {
  const [running, setRunning] = useState(0);
  const { applyOptimisticPatch } = list;
  // Whoever was expected yesterday afternoon stands on no page that anybody still opens.
  const overdue = useLoaded({ load: sinceYesterday, every: HOURLY });
  const rows = [...(list.live ? list.rows : []), ...(overdue.data?.live ? overdue.data.rows : [])];
  const live = list.live || overdue.data?.live === true;
  const loadedAt = Math.max(Number(list.loadedAt ?? 0), Number(overdue.loadedAt ?? 0));
  const sent = useRef(new Set<string>());
  const latest = useRef({ rows, applyOptimisticPatch, onMarked });
  useEffect(() => {
    latest.current = { rows, applyOptimisticPatch, onMarked };
  });
  useEffect(() => {
    if (!live || !loadedAt) return;
    const missed = missedAppointments(latest.current.rows)
      .map(idOf)
      .filter(id => !sent.current.has(id));
    if (missed.length === 0) return;
    for (const id of missed) sent.current.add(id);
    const mark = async (id: string) => {
      // What was read since yesterday may be an hour old: they may have come, or have another time.
      const now = await appointmentsService.getById(id);
      if (missedAppointments([now]).length === 0) return sent.current.delete(id);
      // Never from the queue: by then they may have come.
      await appointmentsService.noShow(id, {}, { noOffline: true });
      latest.current.applyOptimisticPatch(id, { status: 'no_show' });
    };
    setRunning(count => count + 1);
    void Promise.allSettled(missed.map(mark)).then(results => {
      setRunning(count => count - 1);
      if (results.some(({ status }) => status === 'fulfilled')) latest.current.onMarked();
    });
  }, [live, loadedAt]);
  return running > 0;
}
