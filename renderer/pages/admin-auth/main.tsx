import { AdminAuthApp } from '#areas/auth/AdminAuthApp';
import { setSessionScope } from '#core/session/sessionStore';
import { mountPage } from '../mountPage';

setSessionScope('admin');
mountPage(AdminAuthApp);
