/*
 * Installs the request channels group by group and hands each group only what it needs. It must
 * run once per process, because ipcMain.handle throws when a channel already has a handler.
 */
import type { BrowserWindow } from 'electron';
import type { SettingsStore } from '../SettingsStore';
import { registerAuthHandlers } from './authHandlers';
import { registerDashboardHandlers } from './dashboardHandlers';
import { registerDataHandlers } from './dataHandlers';
import { registerInvoiceHandlers } from './invoiceHandlers';
import { registerPrintHandlers } from './printHandlers';
import { registerSystemHandlers } from './systemHandlers';

export interface HandlerDependencies {
  store: SettingsStore;
  /**
   * A getter, not a window, so that handlers see the window as it is when a request comes.
   */
  getMainWindow: () => BrowserWindow | undefined;
  switchDashboard: (page: string) => Promise<void>;
}

export function registerAllHandlers({ store, getMainWindow, switchDashboard }: HandlerDependencies): void {
  registerAuthHandlers(store);
  registerDashboardHandlers(switchDashboard);
  registerDataHandlers(store);
  registerInvoiceHandlers(getMainWindow);
  registerPrintHandlers(getMainWindow);
  registerSystemHandlers();
}
