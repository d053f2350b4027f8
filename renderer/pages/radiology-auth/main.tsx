/*
 * Sets the session scope to radiology before the app is mounted.
 */
import { setSessionScope } from '#core/session/sessionStore';
import { RadiologyApp } from '#dashboards/radiology/RadiologyApp';
import { mountPage } from '../mountPage';

setSessionScope('radiology');
mountPage(RadiologyApp);
