/*
 * Sets the `doctor` session scope and mounts the placeholder for a dashboard to come.
 */
import { setSessionScope } from '#core/session/sessionStore';
import { mountPage } from '../mountPage';
import { NotBuiltYet } from '../NotBuiltYet';

setSessionScope('doctor');
mountPage(() => <NotBuiltYet page="doctor" roleLabel="Doctor" />);
