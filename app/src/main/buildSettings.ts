import { app } from 'electron';
import { type BuildSettings, readBuildSettings } from './buildSettingsOf';

declare const __BUILD_SETTINGS__: BuildSettings;

/** An installed application has its settings from its build, one in development from the environment. */
export function buildSettings(): BuildSettings {
  return app.isPackaged ? __BUILD_SETTINGS__ : readBuildSettings(process.env);
}
