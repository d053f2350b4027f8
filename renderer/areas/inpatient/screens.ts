/*
 * Ties the inpatient screens to their pages through dynamic imports, so this table does not load a
 * page's module itself; each callback picks the page out of its module by its named export.
 */
import { screen } from '#ui/shell/screen';

export const inpatientScreens = {
  beds: screen(() => import('./beds/BedsAndWardsPage').then(m => m.BedsAndWardsPage)),
  worklist: screen(() => import('./worklist/PatientWorklistPage').then(m => m.PatientWorklistPage)),
  bedsManagement: screen(() => import('./setup/WardsAndBedsPage').then(m => m.WardsAndBedsPage)),
  icuRounds: screen(() => import('./icu/IcuRoundsPage').then(m => m.IcuRoundsPage)),
  icuAdmissions: screen(() => import('./icu/IcuAdmissionsPage').then(m => m.IcuAdmissionsPage)),
  newbornUnit: screen(() => import('./nicu/NewbornUnitPage').then(m => m.NewbornUnitPage)),
};
