import { areaViews, initialOptions } from '#ui/shell/areaViews';

declare module '#ui/shell/views' {
  interface Views {
    dataSharing: { referralId?: string };
    /** With a referral to open at once. */
    referrals: { referralId?: string };
  }
}

export const views = areaViews({
  dataSharing: {
    for: ['admin'],
    open: () => import('./centre/ReferralsCentrePage').then(m => m.ReferralsCentrePage),
    props: () => ({ tab: 'records' as const }),
  },
  referrals: {
    label: 'Referrals',
    icon: 'referral.svg',
    for: ['admin', 'doctor'],
    open: () => import('./centre/ReferralsCentrePage').then(m => m.ReferralsCentrePage),
    props: initialOptions('referrals'),
    afresh: options => Boolean(options?.referralId),
    once: true,
  },
});
