/*
 * Offers the outside diagnostics page as a screen behind a dynamic import.
 */
import { screen } from '#ui/shell/screen';

export const externalScreens = {
  externalDiagnostics: screen(() => import('./ExternalDiagnosticsPage').then(m => m.ExternalDiagnosticsPage)),
};
