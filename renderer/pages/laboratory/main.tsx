import { setSessionScope } from '#core/session/sessionStore';
import { mountPage } from '../mountPage';
import { NotBuiltYet } from '../NotBuiltYet';

setSessionScope('laboratory');
mountPage(() => <NotBuiltYet page="laboratory" roleLabel="Laboratory" />);
