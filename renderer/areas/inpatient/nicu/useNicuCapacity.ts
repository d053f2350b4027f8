import type { NicuCapacity } from '#areas/registries/services/nicuCalls';
import { registryService } from '#areas/registries/services/registryService';
import { useLoaded } from '#ui/data/useLoaded';

export interface NicuCapacityState {
  /** Nothing while it loads, and where it could not be read: that is not "no newborn unit". */
  capacity: NicuCapacity | undefined;
  loading: boolean;
  reload: () => Promise<void>;
}

export function useNicuCapacity(enabled = true): NicuCapacityState {
  const { data, loading, reload } = useLoaded({
    when: enabled,
    load: registryService.getNicuCapacity,
    changes: ['beds', 'wards', 'nicu-admissions'],
  });
  return { capacity: typeof data?.hasNicuWard === 'boolean' ? data : undefined, loading, reload };
}
