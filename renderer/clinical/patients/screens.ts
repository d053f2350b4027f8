import { screen } from '#ui/shell/screen';

/** The views of patients among the administrators'. */
export const patientScreens = {
  patientDetails: screen(() => import('./profile/FullPatientProfile').then(m => m.FullPatientProfile)),
};
