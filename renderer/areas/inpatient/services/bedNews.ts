import { liveChannel } from '#core/live/liveChannel';

/** What others do with beds, told at once. Each event names its bed: `bedId`, else `id`. */
export const bedManagementLiveUpdates = liveChannel('/bed-management', [
  'bed:status-changed',
  'bed:assigned',
  'bed:released',
]);
