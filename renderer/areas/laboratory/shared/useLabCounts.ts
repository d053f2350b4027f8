import { useLoaded } from '#ui/data/useLoaded';
import { labRequestsService } from '../services/labRequestsService';

/** What waits for somebody of the laboratory, for the numbers beside its entries. */
export function useLabCounts(): { pending: number; awaiting: number } {
  const changes = ['lab-requests', 'lab-samples'];
  const requests = useLoaded({
    load: signal => labRequestsService.getStatistics({ timeRange: 'today' }, signal),
    changes,
  });
  const samples = useLoaded({ load: signal => labRequestsService.getSampleStats({}, signal), changes });
  return {
    pending: requests.data?.pending ?? 0,
    awaiting: samples.data?.awaitingCollection ?? 0,
  };
}
