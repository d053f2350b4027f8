/*
 * Sets the `doctor` session scope, then mounts the doctor's app.
 */
import { setSessionScope } from '#core/session/sessionStore';
import { DoctorApp } from '#dashboards/doctor/DoctorApp';
import { mountPage } from '../mountPage';

setSessionScope('doctor');
mountPage(DoctorApp);
