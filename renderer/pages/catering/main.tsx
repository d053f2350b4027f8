/*
 * Sets the `catering` session scope, then mounts the catering dashboard as the page's root.
 */
import { setSessionScope } from '#core/session/sessionStore';
import { CateringDashboard } from '#dashboards/catering/CateringDashboard';
import { mountPage } from '../mountPage';

setSessionScope('catering');
mountPage(CateringDashboard);
