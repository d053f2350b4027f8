import { setSessionScope } from '#core/session/sessionStore';
import { DashboardToCome } from '#dashboards/DashboardToCome';
import { mountPage } from '../mountPage';

setSessionScope('catering');
mountPage(() => <DashboardToCome page="catering" roleLabel="Catering" />);
