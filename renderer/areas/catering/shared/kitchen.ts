import { createContext, useContext } from 'react';
import type { LoadedState } from '#ui/data/useLoaded';
import type { Navigate } from '#ui/shell/views';
import { type CateringBootstrap, readSettings } from '../services/cateringRecords';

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

/** Opens a conversation with somebody, with a text that says what it is about. */
export function messageTo(
  onNavigate: Navigate,
  { userId, displayName, about }: { userId: string; displayName: string; about?: string },
): void {
  if (!userId) return;
  const draft = about ? `About: ${about}. ` : '';
  onNavigate('messages', { openDirectWith: { userId, displayName, draft } });
}
