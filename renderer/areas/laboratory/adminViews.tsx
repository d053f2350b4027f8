/*
 * Every view name here opens the same external diagnostics screen and differs only in the section
 * it starts at; `externalDiagnostics` and `providers` both start at 'providers'.
 */
import { type ViewTable, view } from '#ui/shell/viewTable';
import { externalScreens } from './external/screens';

const diagnostics = (initialSection: string) =>
  view(externalScreens.externalDiagnostics, { props: () => ({ initialSection }) });

export const views: ViewTable = {
  externalDiagnostics: diagnostics('providers'),
  providers: diagnostics('providers'),
  providerCatalog: diagnostics('catalog'),
  integration: diagnostics('integration'),
  tracking: diagnostics('tracking'),
  worklists: diagnostics('worklists'),
  mpi: diagnostics('mpi'),
};
