import { AdminAuthApp } from '#auth/AdminAuthApp';
import { setSessionScope } from '#core/session/sessionStore';
import { mountPage } from '../mountPage';

setSessionScope('admin');
mountPage(AdminAuthApp);
