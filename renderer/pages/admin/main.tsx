import { AppCrashBoundary } from '#areas/frontdesk/AppCrashBoundary';
import { AdminApp } from '#areas/frontdesk/FrontDeskApp';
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
