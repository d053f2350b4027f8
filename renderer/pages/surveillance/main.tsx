/*
 * Mounts the surveillance page. The error boundary is outermost, so that it covers the offline
 * banner's rendering as well as that of the app and its dashboard.
 */
import { SurveillanceApp } from '#areas/auth/surveillance/SurveillanceApp';
import { SurveillanceDashboard } from '#dashboards/surveillance/SurveillanceDashboard';
import {
  SurveillanceErrorBoundary,
  SurveillanceOfflineBanner,
} from '#dashboards/surveillance/SurveillancePage';
import { mountPage } from '../mountPage';

mountPage(() => (
  <SurveillanceErrorBoundary>
    <SurveillanceOfflineBanner>
      <SurveillanceApp Dashboard={SurveillanceDashboard} />
    </SurveillanceOfflineBanner>
  </SurveillanceErrorBoundary>
));
