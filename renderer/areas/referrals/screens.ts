import { screen } from '#ui/shell/screen';

export const referralScreens = {
  centre: screen(() => import('./centre/ReferralsCentrePage').then(module => module.ReferralsCentrePage)),
  /** For the health authorities, in their console. */
  platformKpis: screen(() => import('./kpis/ReferralKpisPanel').then(module => module.ReferralKpisPanel)),
};
