import { setSessionScope } from '#core/session/sessionStore';
import { mountPage } from '../mountPage';
import { NotBuiltYet } from '../NotBuiltYet';

setSessionScope('pharmacy');
mountPage(() => <NotBuiltYet page="pharmacy" roleLabel="Pharmacy" />);
