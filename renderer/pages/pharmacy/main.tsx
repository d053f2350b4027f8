/*
 * Mounts the pharmacy page: the dashboard is handed to the app as a component, and the offline
 * banner wraps both.
 */
import { PharmacyApp } from '#areas/auth/pharmacy/PharmacyApp';
import { PharmacyDashboard } from '#dashboards/pharmacy/PharmacyDashboard';
import { PharmacyOfflineBanner } from '#ui/shell/OfflineBar';
import { mountPage } from '../mountPage';

mountPage(() => (
  <PharmacyOfflineBanner>
    <PharmacyApp Dashboard={PharmacyDashboard} />
  </PharmacyOfflineBanner>
));
