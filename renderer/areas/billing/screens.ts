/*
 * Registers the billing screen behind a dynamic import that yields BillingPage.
 */
import { screen } from '#ui/shell/screen';

export const billingScreens = {
  billing: screen(() => import('./page/BillingPage').then(m => m.BillingPage)),
};
