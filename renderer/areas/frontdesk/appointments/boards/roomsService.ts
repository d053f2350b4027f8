import { type ReadQuery, readAsSent } from '#core/session/facilityReads';

/** The consultation rooms, and who is seeing patients in them now. */
export const getRoomsStatus = (query?: ReadQuery, signal?: AbortSignal): Promise<unknown> =>
  readAsSent('/rooms/status', query, signal);
