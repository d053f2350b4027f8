import { setSessionScope } from '#core/session/sessionStore';
import { DashboardToCome } from '#dashboards/DashboardToCome';
import { mountPage } from '../mountPage';

setSessionScope('research');
mountPage(() => <DashboardToCome page="research" roleLabel="Research" />);
