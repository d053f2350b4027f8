/*
 * Maps each registry screen to a dynamic import wrapped in a function, so a page's module is
 * requested when that function runs, not when this map loads. Both deceased entries share one
 * module but pick different exports.
 */
import { screen } from '#ui/shell/screen';

export const registryScreens = {
  births: screen(() => import('./births/BirthsPage').then(m => m.BirthsPage)),
  vaccineSettings: screen(() =>
    import('./vaccines/settings/VaccinationSettingsPage').then(m => m.VaccinationSettingsPage),
  ),
  deceased: screen(() => import('./deaths/DeceasedManagementPage').then(m => m.DeceasedManagementPage)),
  postmortems: screen(() =>
    import('./postmortem/cases/AutopsyManagementPage').then(m => m.AutopsyManagementPage),
  ),
  doctorPostmortems: screen(() =>
    import('./postmortem/DoctorPostmortemsPage').then(m => m.DoctorPostmortemsPage),
  ),
  nurseDeceased: screen(() => import('./deaths/DeceasedManagementPage').then(m => m.NurseDeceasedPage)),
};
