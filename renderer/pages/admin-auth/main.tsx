/*
 * Starts the admin sign-in page under the `admin` session scope; the dashboard's code is imported
 * only when `loadDashboard` is called.
 */
import { AdminAuthApp } from '#areas/auth/AdminAuthApp';
import { setSessionScope } from '#core/session/sessionStore';
import { mountPage } from '../mountPage';

setSessionScope('admin');
const loadDashboard = () => import('#dashboards/admin/AdminDashboard').then(m => m.AdminDashboard);
mountPage(() => <AdminAuthApp loadDashboard={loadDashboard} />);
