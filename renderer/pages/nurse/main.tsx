import { setSessionScope } from '#core/session/sessionStore';
import { mountPage } from '../mountPage';
import { NotBuiltYet } from '../NotBuiltYet';

setSessionScope('nurse');
mountPage(() => <NotBuiltYet page="nurse" roleLabel="Nurse" />);
