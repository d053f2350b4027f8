import { setSessionScope } from '#core/session/sessionStore';
import { DashboardToCome } from '#dashboards/DashboardToCome';
import { mountPage } from '../mountPage';

setSessionScope('maintenance');
mountPage(() => <DashboardToCome page="maintenance" roleLabel="Maintenance" />);
