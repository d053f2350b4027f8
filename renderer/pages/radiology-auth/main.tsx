import { setSessionScope } from '#core/session/sessionStore';
import { DashboardToCome } from '#dashboards/DashboardToCome';
import { mountPage } from '../mountPage';

setSessionScope('radiology');
mountPage(() => <DashboardToCome page="radiology" roleLabel="Radiology" />);
