import { areaViews } from '#ui/shell/areaViews';

declare module '#ui/shell/views' {
  interface Views {
    billing: NoOptions;
  }
}

export const views = areaViews({
  billing: {
    label: 'Billing & Finance',
    icon: 'invoice-02.svg',
    for: ['admin'],
    open: () => import('./page/BillingPage').then(m => m.BillingPage),
  },
});
