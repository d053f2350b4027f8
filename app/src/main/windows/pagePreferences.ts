import { join } from 'node:path';
import { app, type WebPreferences } from 'electron';

/** Settings that no window of the application may loosen. */
export const enforced = {
  nodeIntegration: false,
  contextIsolation: true,
  sandbox: true,
  webSecurity: true,
} satisfies WebPreferences;

/** A page with the bridge to the host. */
export function pagePreferences(): WebPreferences {
  return { preload: join(__dirname, 'bridge.cjs'), devTools: !app.isPackaged, ...enforced };
}
