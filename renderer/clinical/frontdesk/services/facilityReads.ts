import { apiClient, getBrowserTz } from '#core/http/apiClient';
import { getFacilityId } from '#core/session/sessionStore';

/** Filters of a list; a `facilityId` or `tz` given here takes the place of the page's own. */
export type ReadQuery = Readonly<Record<string, unknown>>;

const ownFacility = () => ({ facilityId: getFacilityId() });
const ownDay = () => ({ ...ownFacility(), tz: getBrowserTz() });

function read(address: string, query: ReadQuery, signal?: AbortSignal): Promise<unknown> {
  // These lists are cut to a day, a doctor or a page: records of another must not be added to them.
  return apiClient.get(address, query, { _noMerge: true, signal });
}

/** Reads a list of the current facility, exactly as the server cut it. */
export const readOfFacility = (address: string, query?: ReadQuery, signal?: AbortSignal) =>
  read(address, { ...ownFacility(), ...query }, signal);

/** The same for lists by calendar day: the server must know where this day begins. */
export const readOfDay = (address: string, query?: ReadQuery, signal?: AbortSignal) =>
  read(address, { ...ownDay(), ...query }, signal);
