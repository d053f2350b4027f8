import { createContext, useContext } from 'react';
import type { LoadedState } from '#ui/data/useLoaded';
import { type MaintenanceBootstrap, readBootstrap, readSettings } from '../services/maintenanceRecords';
import { formatMaintenanceMoney } from '../services/maintenanceWords';

/** What the server said of the workshop at the start; stands around every view of its dashboard. */
export const MaintenanceStart = createContext<LoadedState<MaintenanceBootstrap> | undefined>(undefined);

const NOBODY = readBootstrap({});
const NO_SETTINGS = readSettings({});

/** What every screen of the workshop knows. */
export function useWorkshop() {
  const start = useContext(MaintenanceStart);
  const boot = start?.data;
  const { user, workers, suppliers, places, admins, numbers, steps } = boot ?? NOBODY;
  const settings = boot?.settings ?? NO_SETTINGS;
  return {
    boot,
    settings,
    me: user,
    workers,
    suppliers,
    places,
    admins,
    numbers,
    steps,
    /** The facility's time zone; without one, times are this computer's. */
    tz: settings.timeZone,
    currency: settings.currency,
    money: (value: number | '' | undefined) => formatMaintenanceMoney(value, settings.currency),
    isSupervisor: user.isSupervisor,
    isApprover: user.isApprover,
    /** Reads it anew, after the settings were saved. */
    reloadBoot: async () => start?.reload(),
  };
}
export type Workshop = ReturnType<typeof useWorkshop>;
