import { lazily, type Sections, section } from '../shared/sections';

export const sections: Sections = {
  referrals: section(
    lazily(() => import('./ReferralsMovementPage').then(module => module.ReferralsMovementPage)),
  ),
};
