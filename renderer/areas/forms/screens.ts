import { screen } from '#ui/shell/screen';

export const formScreens = {
  builder: screen(() => import('./workspace/FormBuilderPage').then(module => module.FormBuilderPage)),
};
