import { screen } from '#ui/shell/screen';

/** The views of patients among the administrators'. */
export const patientScreens = {
  assignedDocuments: screen(() =>
    import('./documents/AssignedDocumentsView').then(m => m.AssignedDocumentsView),
  ),
  documentUpload: screen(() => import('./documents/DocumentUploadPage').then(m => m.DocumentUploadPage)),
  patientDetails: screen(() => import('./profile/FullPatientProfile').then(m => m.FullPatientProfile)),
};
