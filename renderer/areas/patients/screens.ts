import { screen } from '#ui/shell/screen';
import { watchReviewDrafts } from './documents/drafts/watchDrafts';
import { watchPendingPhotos } from './shared/pendingPhotos';
import { watchRefusedVitals } from './shared/refusedVitals';

/** The views of patients among the administrators'. */
export const patientScreens = {
  documentUpload: screen(() => import('./documents/DocumentUploadPage').then(m => m.DocumentUploadPage)),
  patientDetails: screen(() => import('./profile/FullPatientProfile').then(m => m.FullPatientProfile)),
};

// Whoever promised that a photo goes up by itself may have closed the profile long ago.
if (typeof window !== 'undefined') {
  watchPendingPhotos();
  watchRefusedVitals();
}

watchReviewDrafts();
