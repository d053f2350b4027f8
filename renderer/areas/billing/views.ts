import type { Fields } from '#core/kit/answers';
import { areaViews } from '#ui/shell/areaViews';

declare module '#ui/shell/views' {
  interface Views {
    billing: Fields;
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
