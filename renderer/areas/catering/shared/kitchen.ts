import { createContext, useContext } from 'react';
import type { LoadedState } from '#ui/data/useLoaded';
import { type CateringBootstrap, readSettings } from '../services/cateringRecords';

export { messageTo } from '#ui/messaging/messageTo';

/** What the server said of the kitchen at the start; stands around every view of its dashboard. */
export const CateringStart = createContext<LoadedState<CateringBootstrap> | undefined>(undefined);

const NO_SETTINGS = readSettings({});

/** What every screen of the kitchen knows. */
export interface OpsPageContext {
  boot: CateringBootstrap | undefined;
  /** The facility's time zone; without one, times are this computer's. */
  tz: string | undefined;
  settings: CateringBootstrap['settings'];
  isSupervisor: boolean;
  /** Who signs, as the server knows them. */
  userName: string;
  /** Reads it anew, after the settings were saved. */
  reloadBoot: () => Promise<void>;
}

export function useKitchen(): OpsPageContext {
  const start = useContext(CateringStart);
  const boot = start?.data;
  const settings = boot?.settings ?? NO_SETTINGS;
  return {
    ...{ boot, settings, tz: settings.timeZone, isSupervisor: boot?.user.isSupervisor === true },
    userName: boot?.user.name || 'you',
    reloadBoot: async () => start?.reload(),
  };
}
