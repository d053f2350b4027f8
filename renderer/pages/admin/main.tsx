import { AppCrashBoundary } from '#clinical/frontdesk/AppCrashBoundary';
import { AdminApp } from '#clinical/frontdesk/FrontDeskApp';
import { localCache } from '#core/cache/localCache';
import { getFacilityId, setSessionScope } from '#core/session/sessionStore';
import { mountPage } from '../mountPage';

setSessionScope('admin');
localCache.setFacilityIdGetter(getFacilityId);
mountPage(() => (
  <AppCrashBoundary>
    <AdminApp />
  </AppCrashBoundary>
));
