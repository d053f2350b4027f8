import { screen } from '#ui/shell/screen';

export const registryScreens = {
  births: screen(() => import('./births/BirthsPage').then(m => m.BirthsPage)),
};
