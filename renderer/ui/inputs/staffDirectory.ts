import { apiClient } from '#core/http/apiClient';
import { asText, type Fields, firstOf, inside, listOf } from '#core/kit/answers';
import { getFacilityScope } from '#core/session/requestScope';

/** A member of staff as the directory lists them. */
export interface StaffEntry {
  /** The person's user account; missing where there is none. */
  userId?: string;
  firstName?: string;
  lastName?: string;
  displayName?: string;
  username?: string;
  email?: string;
  role?: unknown;
  department?: unknown;
}

/** First and last name, else whatever else names the person. */
export function staffDisplayName(person: StaffEntry | null | undefined): string {
  const full = [person?.firstName, person?.lastName].filter(Boolean).join(' ');
  return asText(firstOf(full, person?.displayName, person?.username, person?.email)) || '—';
}

/** What stands for a person in a list of whatever kind. */
export function defaultLabel(item: unknown): string {
  const { firstName, lastName, name, email } = inside(item);
  const full = [firstName, lastName].map(asText).filter(Boolean).join(' ').trim();
  return full || asText(firstOf(name, email)) || 'Unknown';
}

/** At most ten people of the current facility. */
export async function searchStaffDirectory(
  search: string,
  signal?: AbortSignal,
  role?: string,
): Promise<(StaffEntry & Fields)[]> {
  const query = { ...getFacilityScope(), search, role, limit: 10 };
  // The device's copies can't answer a search: without the server it fails instead of finding nobody.
  return listOf(await apiClient.get('/staff/all-staff', query, { noOffline: true, signal }), 'staff');
}
