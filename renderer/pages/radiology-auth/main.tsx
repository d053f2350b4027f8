import { setSessionScope } from '#core/session/sessionStore';
import { mountPage } from '../mountPage';
import { NotBuiltYet } from '../NotBuiltYet';

setSessionScope('radiology');
mountPage(() => <NotBuiltYet page="radiology" roleLabel="Radiology" />);
