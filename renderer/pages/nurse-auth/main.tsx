/*
 * Sets the `nurse` session scope, then mounts the nurse's app.
 */
import { setSessionScope } from '#core/session/sessionStore';
import { NurseApp } from '#dashboards/nurse/NurseApp';
import { mountPage } from '../mountPage';

setSessionScope('nurse');
mountPage(NurseApp);
