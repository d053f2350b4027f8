import { liveChannel } from '#core/live/liveChannel';

/** An operation was booked, moved or begun, can go on, or has come to its next moment. */
export const theatreBoardNews = liveChannel('/theatre-board', [
  'booking-update',
  'blocker-update',
  'timestamp-update',
]);
