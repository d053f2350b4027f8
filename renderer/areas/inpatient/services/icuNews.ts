import { liveChannel } from '#core/live/liveChannel';

/** Values that call for somebody at once, told by the server as they are recorded. */
export const icuLiveUpdates = liveChannel('/icu', ['icu:critical-alert']);
