import { useLoaded } from '#ui/data/useLoaded';
import { type BodyMapFilters, bodyMapsService } from '../../services/bodyMapsService';
import type { BodyMap } from './bodyMap';

const none: BodyMap[] = [];

/** The newest version of each of a patient's maps, for documents that print them. */
export function useLatestBodyMaps(
  patientId: string | null | undefined,
  filters: BodyMapFilters = {},
  { enabled = true }: { enabled?: boolean } = {},
): BodyMap[] {
  const maps = useLoaded({
    choice: [patientId, filters],
    when: enabled && Boolean(patientId),
    load: signal => bodyMapsService.list(patientId!, { ...filters, latestOnly: true }, signal),
  });
  return maps.data ?? none;
}
