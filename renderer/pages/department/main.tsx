import { setSessionScope } from '#core/session/sessionStore';
import { mountPage } from '../mountPage';
import { NotBuiltYet } from '../NotBuiltYet';

setSessionScope('department');
mountPage(() => <NotBuiltYet page="department" roleLabel="Department" />);
