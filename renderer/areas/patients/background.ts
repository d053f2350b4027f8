import { provideCardScanner } from '#ui/inputs/ScanCardButton';
import './documents/sharedDocumentCount';
import { watchReviewDrafts } from './documents/drafts/watchDrafts';
import { HealthIdScanner } from './shared/patientDialogs';
import { watchPendingPhotos } from './shared/pendingPhotos';
import { watchRefusedVitals } from './shared/refusedVitals';

// Whoever promised that a photo goes up by itself may have closed the profile long ago.
watchPendingPhotos();
watchRefusedVitals();
watchReviewDrafts();
provideCardScanner(HealthIdScanner);
