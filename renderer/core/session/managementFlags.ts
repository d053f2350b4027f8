/*
 * Keeps two stored switches of the current facility in step with the server and announces changes
 * as window events. A watch refreshes at once and again whenever the window regains focus. One
 * table ties record field, storage key and event together, and drives both the refresh and the
 * listeners.
 */
import { listen, raise } from '#core/events/windowEvents';
import { apiClient } from '#core/http/apiClient';
import { recordOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { getFacilityId } from './facilityContext';
import type { FacilityRecord } from './facilityRecord';
import { readKey, writeKey } from './sessionKeys';

export const managementFlags = [
  { field: 'hasBirthManagement', key: 'velto_birth_management', event: 'velto:birth-management-changed' },
  { field: 'hasDeathManagement', key: 'velto_death_management', event: 'velto:death-management-changed' },
] as const;

async function refreshFacilityManagementFlags(): Promise<void> {
  const facilityId = getFacilityId();
  if (!facilityId) return;
  try {
    const answer = await apiClient.get(path`/facilities/${facilityId}`, {}, { noOffline: true });
    const facility = recordOf<FacilityRecord>(answer);
    // The user may have moved to another facility while the request ran, whose switches must not
    // take the former one's values.
    if (!facility || getFacilityId() !== facilityId) return;
    for (const { field, key, event } of managementFlags) {
      const value = facility[field];
      // A missing value leaves the stored one in force, whereas false is an answer. Equal values
      // raise nothing, so listeners stay quiet on an ordinary focus.
      if (value === undefined || value === null || readKey(key) === String(Boolean(value))) continue;
      // Written before the event, so that a listener reading the stored switch finds the new
      // value.
      writeKey(key, String(Boolean(value)));
      raise(event, { enabled: Boolean(value) });
    }
  } catch {
    // Out of reach: what is stored stays in force.
  }
}

/** Keeps the birth and death registration flags in step with the server until the returned function is called. */
export function watchFacilityManagementFlags(callback: (change: { enabled: boolean }) => void): () => void {
  const refresh = () => void refreshFacilityManagementFlags();
  refresh();
  window.addEventListener('focus', refresh);
  const stops = managementFlags.map(({ event }) => listen(event, callback));
  return () => {
    window.removeEventListener('focus', refresh);
    for (const stop of stops) stop();
  };
}
