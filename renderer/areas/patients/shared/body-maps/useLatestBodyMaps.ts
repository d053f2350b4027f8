import { useLoaded } from '#ui/data/useLoaded';
import type { BodyMap } from '../../services/bodyMap';
import { type BodyMapFilters, bodyMapsService } from '../../services/bodyMapsService';

const none: BodyMap[] = [];

/**
 * The newest version of each of a patient's maps, for documents that print them. Undefined while they load,
 * and null when they could not be loaded: `PrintableBodyMaps` then says so, where "none" would be a guess.
 */
export function useLatestBodyMaps(
  patientId: string | null | undefined,
  filters: BodyMapFilters = {},
  { enabled = true }: { enabled?: boolean } = {},
): BodyMap[] | null | undefined {
  const maps = useLoaded({
    choice: [patientId, filters],
    when: enabled && Boolean(patientId),
    load: signal => bodyMapsService.list(patientId!, { ...filters, latestOnly: true }, signal),
  });
  if (maps.waiting) return none;
  return maps.data ?? (maps.error && !maps.loading ? null : undefined);
}
