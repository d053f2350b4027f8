import { screen } from '#ui/shell/screen';

export const registryScreens = {
  births: screen(() => import('./births/BirthsPage').then(m => m.BirthsPage)),
  deceased: screen(() => import('./deaths/DeceasedManagementPage').then(m => m.DeceasedManagementPage)),
  nurseDeceased: screen(() => import('./deaths/DeceasedManagementPage').then(m => m.NurseDeceasedPage)),
};
