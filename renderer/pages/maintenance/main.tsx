import { setSessionScope } from '#core/session/sessionStore';
import { mountPage } from '../mountPage';
import { NotBuiltYet } from '../NotBuiltYet';

setSessionScope('maintenance');
mountPage(() => <NotBuiltYet page="maintenance" roleLabel="Maintenance" />);
