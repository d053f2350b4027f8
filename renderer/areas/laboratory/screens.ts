import { screen } from '#ui/shell/screen';

export const laboratoryScreens = {
  home: screen(() => import('./home/LabHome').then(m => m.LabHome)),
  incomingRequests: screen(() =>
    import('./incoming/IncomingRequestsInbox').then(m => m.IncomingRequestsInbox),
  ),
  sampleCollections: screen(() =>
    import('./collection/SampleCollectionsView').then(m => m.SampleCollectionsView),
  ),
  resultsDispatch: screen(() => import('./dispatch/ResultsDispatchView').then(m => m.ResultsDispatchView)),
  patientHistory: screen(() => import('./patients/LabPatientHistory').then(m => m.LabPatientHistory)),
  patientDetail: screen(() => import('./patients/LabPatientDetail').then(m => m.LabPatientDetail)),
  equipmentAndTests: screen(() =>
    import('./equipment/EquipmentAndTestsView').then(m => m.EquipmentAndTestsView),
  ),
};
