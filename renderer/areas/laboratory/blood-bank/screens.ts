/*
 * Hands `screen` a loader, so importing this map does not import the page.
 */
import { screen } from '#ui/shell/screen';

export const bloodBankScreens = {
  bloodBank: screen(() => import('./BloodBankPage').then(m => m.BloodBankPage)),
};
