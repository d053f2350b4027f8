import { setSessionScope } from '#core/session/sessionStore';
import { DashboardToCome } from '#dashboards/DashboardToCome';
import { mountPage } from '../mountPage';

setSessionScope('department');
mountPage(() => <DashboardToCome page="department" roleLabel="Department" />);
