import { screen } from '#ui/shell/screen';

export const referralScreens = {
  centre: screen(() => import('./centre/ReferralsCentrePage').then(module => module.ReferralsCentrePage)),
};
