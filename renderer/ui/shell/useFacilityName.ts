import { useSyncExternalStore } from 'react';
import { listen } from '#core/events/windowEvents';
import { getFacilityName } from '#core/session/sessionStore';

const onRenamed = (heard: () => void) => listen('velto:facility-renamed', heard);

/** For frames: they stay while a screen in them renames the facility. */
export const useFacilityName = (): string | undefined => useSyncExternalStore(onRenamed, getFacilityName);
