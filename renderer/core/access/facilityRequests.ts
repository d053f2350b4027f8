import { getFacilityType, getParentFacilityId } from '#core/session/sessionStore';
import { isFeatureVisible } from './features';

/** Where the facility's features say nothing of it, only a type written exactly "clinic" goes without. */
const isOn = (feature: string) => isFeatureVisible(feature, getFacilityType() !== 'clinic');

/** Whether staff may ask maintenance for something here. */
export const isMaintenanceRequestsOn = (): boolean => isOn('maintenance');

/** Whether staff may ask the kitchen for something here. */
export const isCateringRequestsOn = (): boolean => isOn('catering');

const STANDALONE = ['pharmacy', 'laboratory', 'lab', 'radiology'];

/** Whether there is anybody to ask at all: a laboratory or pharmacy that stands alone has no such teams. */
export function canSeeFacilityRequests(): boolean {
  const type = (getFacilityType() ?? '').toLowerCase();
  if (STANDALONE.includes(type) && !getParentFacilityId()) return false;
  return isMaintenanceRequestsOn() || isCateringRequestsOn();
}
