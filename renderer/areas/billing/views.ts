/*
 * Registers billing as a view for admins, importing its page only when opened and handing it the
 * `part` that was asked for.
 */
import { areaViews, given } from '#ui/shell/areaViews';

declare module '#ui/shell/views' {
  interface Views {
    billing: { part?: 'creditNotes' | 'writeOffs' };
  }
}

export const views = areaViews({
  billing: {
    label: 'Billing & Finance',
    icon: 'invoice-02.svg',
    for: ['admin'],
    open: () => import('./page/BillingPage').then(m => m.BillingPage),
    props: context => ({ asked: given(context, 'billing')?.part }),
    afresh: options => options?.part !== undefined,
  },
});
