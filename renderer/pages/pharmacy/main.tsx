import { PharmacyApp } from '#areas/auth/pharmacy/PharmacyApp';
import { PharmacyOfflineBanner } from '#ui/shell/OfflineBar';
import { mountPage } from '../mountPage';

mountPage(() => (
  <PharmacyOfflineBanner>
    <PharmacyApp />
  </PharmacyOfflineBanner>
));
