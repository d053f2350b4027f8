import { setSessionScope } from '#core/session/sessionStore';
import { mountPage } from '../mountPage';
import { NotBuiltYet } from '../NotBuiltYet';

setSessionScope('research');
mountPage(() => <NotBuiltYet page="research" roleLabel="Research" />);
