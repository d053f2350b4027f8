import { setSessionScope } from '#core/session/sessionStore';
import { mountPage } from '../mountPage';
import { NotBuiltYet } from '../NotBuiltYet';

setSessionScope('surveillance');
mountPage(() => <NotBuiltYet page="surveillance" roleLabel="Surveillance" />);
