import { IconFileUpload, IconFolderShare } from '@tabler/icons-react';
import { type Fields, firstOf } from '#core/kit/answers';
import { areaViews, backPage, given } from '#ui/shell/areaViews';

declare module '#ui/shell/views' {
  interface Views {
    documentUpload: NoOptions;
    myAssignedDocuments: NoOptions;
    /** The patient's record, or as much of it as the caller has: at least an identifier. */
    patientDetails: Fields;
  }
}

/** Their dashboards have no patient records. */
const withoutRecords = { props: () => ({ opensPatients: false }) };

export const views = areaViews({
  patientDetails: {
    for: ['admin', 'department'],
    open: () => import('./profile/FullPatientProfile').then(m => m.FullPatientProfile),
    props: context => ({ patient: given(context, 'patientDetails') ?? {}, backPage: backPage(context) }),
    // Nothing of one patient may stay on screen under the next one's name.
    fresh: context => {
      const { _id, id, patientId } = given(context, 'patientDetails') ?? {};
      return firstOf(_id, id, patientId);
    },
    keep: (options, former) => options ?? former,
  },
  documentUpload: {
    label: 'Document Upload',
    icon: IconFileUpload,
    for: ['admin', 'doctor', 'nurse'],
    open: () => import('./documents/DocumentUploadPage').then(m => m.DocumentUploadPage),
  },
  myAssignedDocuments: {
    label: 'My Assigned Documents',
    icon: IconFolderShare,
    for: ['admin', 'catering', 'department', 'doctor', 'maintenance', 'nurse', 'pharmacy', 'radiology'],
    open: () => import('./documents/AssignedDocumentsView').then(m => m.AssignedDocumentsView),
    but: {
      catering: withoutRecords,
      maintenance: withoutRecords,
      pharmacy: withoutRecords,
      radiology: withoutRecords,
    },
  },
});
