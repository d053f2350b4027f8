/*
 * Sets the `department` session scope, then mounts the department app.
 */
import { setSessionScope } from '#core/session/sessionStore';
import { DepartmentApp } from '#dashboards/department/DepartmentApp';
import { mountPage } from '../mountPage';

setSessionScope('department');
mountPage(DepartmentApp);
