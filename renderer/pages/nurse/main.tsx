/*
 * Sets the `nurse` session scope, then mounts the nurse's app in its variant under a banner.
 */
import { setSessionScope } from '#core/session/sessionStore';
import { NurseAppUnderBanner } from '#dashboards/nurse/NurseApp';
import { mountPage } from '../mountPage';

setSessionScope('nurse');
mountPage(NurseAppUnderBanner);
