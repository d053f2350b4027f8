import { useCallback, useEffect, useRef, useState } from 'react';
import { serverNow } from '#core/http/serverTime';
import { expectKnown, type Fields } from '#core/kit/answers';
import { daysOfPeriod } from '#core/kit/periods';
import { useLoaded } from '#ui/data/useLoaded';
import { useToday } from '#ui/data/useToday';
import { ALERT_CHANGES, surveillanceAlertOf } from '../services/surveillanceAlert';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { greenwichDays } from '../services/surveillanceDays';
import { useGeoScope } from '../shared/useGeoScope';
import { usePaged } from '../shared/usePaged';
import {
  ALERT_PERIODS,
  type AlertFilters,
  alertCounts,
  alertQuery,
  countsAfter,
  isNarrowed,
  NO_FILTERS,
  olderOpen,
  type TakenStep,
  wantedFilters,
} from './alertRules';
import { lookForAlerts } from './lookForAlerts';

const POLL_MS = 30_000;

/**
 * The alerts of a period. News is looked for every half minute while somebody sees the page; what colleagues did with the
 * others comes a little later, with the list.
 */
export function useAlerts(wanted: Fields) {
  const { countryCode } = useGeoScope();
  const [filters, setFilters] = useState<AlertFilters>(NO_FILTERS);
  const [period, setPeriod] = useState('last-7');
  const [taken, setTaken] = useState<Fields>();
  if (wanted !== taken) {
    setTaken(wanted);
    const wish = wantedFilters(wanted);
    if (wish) {
      setFilters(wish);
      // Whoever has pressed an alert finds it here, however old it is.
      setPeriod('all');
    }
  }
  const today = useToday();
  const days = daysOfPeriod(period, ALERT_PERIODS, today);
  const [fromDate, toDate] = greenwichDays(days?.start, days?.end);
  const query = alertQuery(filters, fromDate, toDate);
  const narrowed = isNarrowed(filters);

  const counts = useLoaded({
    choice: [countryCode, fromDate, toDate],
    changes: ALERT_CHANGES,
    load: async signal => {
      const ask = async (which: Fields) =>
        alertCounts(expectKnown(await surveillanceApiClient.getAlertCards(which, { signal })));
      // Of one moment: else an alert that somebody takes up counts for a while among the older ones.
      const [shown, ever] = await Promise.all([
        ask({ fromDate, toDate }),
        ask({ limit: 1 }).catch(() => undefined),
      ]);
      return shown ? { shown, ever } : null;
    },
  });
  const [checkedAt, setCheckedAt] = useState<Date>();
  const askedAt = useRef<Date>(undefined);
  const list = usePaged({
    choice: [countryCode],
    view: [JSON.stringify(query)],
    changes: ALERT_CHANGES,
    ask: async (page, signal) => {
      // The time before the request: what is raised while it runs is news the next time.
      const at = serverNow();
      const answer = await surveillanceApiClient.getAlerts({ ...query, page }, { signal });
      if (!signal.aborted) askedAt.current = at;
      return answer;
    },
    read: surveillanceAlertOf.page,
  });

  const { loadedAt, fromCache } = list.loaded;
  useEffect(() => {
    // A copy on this device says nothing about now.
    if (loadedAt > 0 && !fromCache) setCheckedAt(askedAt.current);
  }, [loadedAt, fromCache]);

  const [reloadCounts, reloadList] = [counts.reload, list.loaded.reload];
  const reload = useCallback(async () => {
    await Promise.all([reloadCounts(), reloadList()]);
  }, [reloadCounts, reloadList]);

  const rows = list.loaded.data?.rows;
  const latest = useRef({ checkedAt, narrowed, rows });
  useEffect(() => {
    latest.current = { checkedAt, narrowed, rows };
  });
  const known = useRef(new Set<string>());
  useEffect(() => {
    const look = async () => {
      const { rows: shown = [], ...now } = latest.current;
      const at = await lookForAlerts(
        { ...now, shown, known: known.current },
        { isHidden: document.hidden, now: serverNow(), ask: surveillanceApiClient.getRealtimeAlerts, reload },
      );
      if (at) setCheckedAt(at);
    };
    const onVisible = () => {
      if (!document.hidden) void reload();
    };
    const timer = setInterval(() => void look(), POLL_MS);
    document.addEventListener('visibilitychange', onVisible);
    return () => {
      clearInterval(timer);
      document.removeEventListener('visibilitychange', onVisible);
    };
  }, [reload]);

  // A step stands in its row at once, until the server's next answer tells it by itself.
  const [steps, setSteps] = useState<readonly TakenStep[]>([]);
  const noteStep = useCallback((id: string, from: string, to: string) => {
    setSteps(before => [...before, { id, from, to, at: Date.now() }]);
  }, []);
  const figures = counts.data;
  return {
    filters,
    change: (changed: Partial<AlertFilters>) => setFilters(before => ({ ...before, ...changed })),
    narrowed,
    clear: () => setFilters(NO_FILTERS),
    period,
    setPeriod,
    days,
    query,
    counts: {
      ...counts,
      data:
        figures &&
        countsAfter(
          figures.shown,
          steps.filter(({ at }) => at > counts.loadedAt),
        ),
    },
    olderOpen: figures?.ever ? olderOpen(figures.ever, figures.shown) : 0,
    list,
    rows: rows?.map(alert => {
      const step = steps.findLast(({ id }) => id === alert._id);
      return step && step.at > loadedAt ? { ...alert, status: step.to } : alert;
    }),
    stepped: noteStep,
    checkedAt,
    reload,
  };
}
