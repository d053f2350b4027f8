/*
 * Turns an unchecked profile answer into a typed list. choiceOf judges one membership and returns
 * undefined for a row that does not count; switchableFacilities collects the rest by id and sorts
 * them.
 */
import { asText, type Fields, idOf, isRecord, recordOf } from '#core/kit/answers';

/** Where people work with these screens; pharmacies and laboratories have dashboards of their own. */
const SWITCHABLE_FACILITY_TYPES = ['hospital', 'clinic'];

export interface SwitchableFacility {
  id: string;
  name: string;
  type: 'Hospital' | 'Clinic';
  births: boolean;
  deaths: boolean;
}

function choiceOf(membership: unknown): SwitchableFacility | undefined {
  // Only an explicit false ends a membership; a missing isActive passes.
  if (!isRecord(membership) || membership.isActive === false || membership.deletedAt) return undefined;
  const facility: Fields | undefined = isRecord(membership.facility) ? membership.facility : undefined;
  const id = idOf(facility?.id) || idOf(facility);
  const type = asText(facility?.organizationType);
  if (!facility || !id || facility.isActive === false || !SWITCHABLE_FACILITY_TYPES.includes(type))
    return undefined;
  // The module flags default in opposite ways: births need an explicit true, while deaths stay on
  // unless they are explicitly false.
  return {
    id,
    name: asText(facility.name),
    type: type === 'clinic' ? 'Clinic' : 'Hospital',
    births: facility.hasBirthManagement === true,
    deaths: facility.hasDeathManagement !== false,
  };
}

/** The hospitals and clinics in which a person works, each once, by name. */
export function switchableFacilities(profile: unknown): SwitchableFacility[] {
  const memberships = recordOf(profile)?.userFacilities;
  const byId = new Map<string, SwitchableFacility>();
  for (const membership of Array.isArray(memberships) ? memberships : []) {
    const choice = choiceOf(membership);
    // The first row of a facility wins; later ones with its id are ignored.
    if (choice && !byId.has(choice.id)) byId.set(choice.id, choice);
  }
  return [...byId.values()].sort((one, other) => one.name.localeCompare(other.name));
}
