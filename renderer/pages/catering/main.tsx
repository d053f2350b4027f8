import { setSessionScope } from '#core/session/sessionStore';
import { mountPage } from '../mountPage';
import { NotBuiltYet } from '../NotBuiltYet';

setSessionScope('catering');
mountPage(() => <NotBuiltYet page="catering" roleLabel="Catering" />);
