/*
 * Sets the `maintenance` session scope, then mounts the maintenance dashboard as the page's root.
 */
import { setSessionScope } from '#core/session/sessionStore';
import { MaintenanceDashboard } from '#dashboards/maintenance/MaintenanceDashboard';
import { mountPage } from '../mountPage';

setSessionScope('maintenance');
mountPage(MaintenanceDashboard);
