/*
 * Checks the role that a page asks for against the known ones before the window is switched, and
 * answers only once the switch has finished.
 */
import { VALID_ROLES } from '../pages';
import { handle } from './handle';

export function registerDashboardHandlers(switchDashboard: (page: string) => Promise<void>): void {
  handle('dashboard:switch', async page => {
    if (typeof page !== 'string' || !VALID_ROLES.includes(page)) {
      return { success: false, error: `Invalid dashboard role: ${String(page)}` };
    }
    await switchDashboard(page);
    return { success: true, role: page };
  });
}
