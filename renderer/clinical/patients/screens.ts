import { screen } from '#ui/shell/screen';
import { watchPendingPhotos } from './shared/pendingPhotos';

/** The views of patients among the administrators'. */
export const patientScreens = {
  patientDetails: screen(() => import('./profile/FullPatientProfile').then(m => m.FullPatientProfile)),
};

// Whoever promised that a photo goes up by itself may have closed the profile long ago.
if (typeof window !== 'undefined') watchPendingPhotos();
