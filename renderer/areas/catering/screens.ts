import './views';
import { screen } from '#ui/shell/screen';

/** The kitchen's screens, and the ward's half of it. */
export const cateringScreens = {
  today: screen(() => import('./today/CateringTodayPage').then(module => module.CateringTodayPage)),
};
