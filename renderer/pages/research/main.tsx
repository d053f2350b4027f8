/*
 * Sets the session scope to research before the app is mounted.
 */
import { setSessionScope } from '#core/session/sessionStore';
import { ResearchApp } from '#dashboards/research/ResearchApp';
import { mountPage } from '../mountPage';

setSessionScope('research');
mountPage(ResearchApp);
