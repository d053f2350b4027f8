import { initialOptions, type ViewTable, view, visits } from '#ui/shell/viewTable';
import { referralScreens } from './screens';

declare module '#ui/shell/views' {
  interface Views {
    /** With a referral to open at once. */
    referrals: { referralId?: string };
    dataSharing: { referralId?: string };
  }
}

/** The same for everybody who works with referrals; what each may do the server says. */
export const referralViews: ViewTable = {
  referrals: view(referralScreens.centre, {
    props: initialOptions('referrals'),
    fresh: visits('referrals'),
    afresh: options => Boolean(options?.referralId),
    once: true,
  }),
};
