import { screen } from '#ui/shell/screen';

/** For the health authorities, in their console. */
export const ReferralKpisPanel = screen(() =>
  import('../kpis/ReferralKpisPanel').then(m => m.ReferralKpisPanel),
);
