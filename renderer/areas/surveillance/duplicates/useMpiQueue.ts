import { useState } from 'react';
import { useLoaded } from '#ui/data/useLoaded';
import { patientIdentityPairOf } from '../services/patientIdentityPair';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { pagesIn } from '../shared/pagesIn';
import { useGeoScope } from '../shared/useGeoScope';
import { mpiCountsOf } from './mpiRules';

const SIZE = 20;

/** The queue of pairs: one page of one status, with its counts. */
export function useMpiQueue() {
  const { countryCode } = useGeoScope();
  const [status, setStatus] = useState('all');
  const [page, setPage] = useState(1);
  const [decided, setDecided] = useState<ReadonlyMap<string, number>>(new Map());

  const counts = useLoaded({
    choice: [countryCode],
    remember: 'surveillance pair counts',
    load: async signal => mpiCountsOf(await surveillanceApiClient.getMpiStats({}, { signal })),
  });
  const queue = useLoaded({
    choice: [countryCode, status],
    view: [page],
    load: async signal => {
      const query = { page, limit: SIZE, ...(status !== 'all' && { status }) };
      const answer = await surveillanceApiClient.getPmiReviewQueue(query, { signal });
      const { rows, total = rows.length } = patientIdentityPairOf.page(answer);
      return { rows, total, totalPages: pagesIn(answer) };
    },
  });
  // What was decided here leaves the rows at once; the next answer of the server tells it by itself.
  const rows = queue.data?.rows.filter(pair => (decided.get(pair._id) ?? 0) < queue.loadedAt) ?? [];

  return {
    status,
    setStatus: (chosen: string) => {
      setStatus(chosen);
      setPage(1);
    },
    page,
    setPage,
    counts,
    queue,
    rows,
    resolved: (pairId: string) => {
      setDecided(new Map(decided).set(pairId, Date.now()));
      void counts.reload();
      // A page that is empty by now says nothing of the others.
      if (rows.every(pair => pair._id === pairId)) {
        if (page > 1 && page === queue.data?.totalPages) setPage(page - 1);
        else void queue.reload();
      }
    },
    reload: () => void Promise.all([counts.reload(), queue.reload()]),
  };
}
