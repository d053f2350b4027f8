import { hasWards, useFacilityFeatures } from '#core/access/features';

/** Whether this facility has wards; it may be told otherwise while a screen is open. */
export function useHasWards(): boolean {
  useFacilityFeatures();
  return hasWards();
}
