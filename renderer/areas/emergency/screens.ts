import { screen } from '#ui/shell/screen';

export const emergencyScreens = {
  emergency: screen(() => import('./board/EmergencyPage').then(m => m.EmergencyPage)),
};
