import { createContext, useContext } from 'react';
import { isCateringRequestsOn } from '#core/access/facilityRequests';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { type CateringBootstrap, readSettings } from '../services/cateringRecords';
import { cateringService } from '../services/cateringService';

export { messageTo } from '#ui/messaging/messageTo';

/** What the server said of the kitchen at the start; stands around every view of its dashboard. */
export const CateringStart = createContext<LoadedState<CateringBootstrap> | undefined>(undefined);

/** The same for screens outside of the kitchen: whether it works with Velto yet, and by which clock. */
export const useKitchenStart = (): LoadedState<CateringBootstrap> =>
  useLoaded({
    load: cateringService.bootstrap,
    when: isCateringRequestsOn(),
    changes: ['catering'],
    remember: 'catering start',
  });

/** As long as its supervisor has not opened it to the wards. */
export const isKitchenClosed = (boot: CateringBootstrap | undefined): boolean =>
  boot !== undefined && !boot.settings.liveAt;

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
    boot,
    settings,
    tz: settings.timeZone,
    isSupervisor: boot?.user.isSupervisor === true,
    userName: boot?.user.name || 'you',
    reloadBoot: async () => start?.reload(),
  };
}
