import { isFeatureVisible, useFacilityFeatures } from '#core/access/features';
import { getFacilityType, isBirthManagementEnabled } from '#core/session/sessionStore';

/** Where the facility's features say nothing of it, only a clinic that delivers no babies has no wards. */
export function useHasWards(): boolean {
  useFacilityFeatures();
  const isClinic = getFacilityType()?.toLowerCase() === 'clinic';
  return isFeatureVisible('ipd', !isClinic || isBirthManagementEnabled());
}
