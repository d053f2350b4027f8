/*
 * Starts the admin page: the session scope and the cache's source for the facility id are set
 * before anything is drawn, and a crash boundary of its own wraps the app.
 */
import { localCache } from '#core/cache/localCache';
import { getFacilityId, setSessionScope } from '#core/session/sessionStore';
import { AppCrashBoundary } from '#dashboards/admin/AppCrashBoundary';
import { AdminApp } from '#dashboards/admin/FrontDeskApp';
import { mountPage } from '../mountPage';

setSessionScope('admin');
localCache.setFacilityIdGetter(getFacilityId);
mountPage(() => (
  <AppCrashBoundary>
    <AdminApp />
  </AppCrashBoundary>
));
