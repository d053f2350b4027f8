import type { NicuCapacity } from '#areas/registries/services/nicuCalls';
import { registryService } from '#areas/registries/services/registryService';
import { useLoaded } from '#ui/data/useLoaded';
import { withoutPromisedCots } from './nicuPlaces';

export interface NicuCapacityState {
  /** Nothing while it loads, and where it could not be read: that is not "no newborn unit". */
  capacity: NicuCapacity | undefined;
  loading: boolean;
  reload: () => Promise<void>;
}

export function useNicuCapacity(enabled = true): NicuCapacityState {
  const { data, loading, reload } = useLoaded({
    when: enabled,
    load: async signal => withoutPromisedCots(await registryService.getNicuCapacity(signal)),
    changes: ['beds', 'wards', 'nicu-admissions', 'births'],
  });
  return { capacity: typeof data?.hasNicuWard === 'boolean' ? data : undefined, loading, reload };
}
