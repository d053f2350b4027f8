import { refuse } from '#servers/kit/answers';
import { paged } from '#servers/kit/query';
import { checkRequired, routes } from '#servers/kit/routes';
import type { Patient } from '#servers/sample/patients';
import { immunizations } from '#servers/sample/requests';

export default routes(ehr => {
  ehr.sample('immunization', immunizations);
  ehr.get('/immunization/patient/:patientId', call => {
    const rows = call.table('immunization').by('patientId', call.params.patientId);
    rows.sort((a, b) => String(b.administeredDate).localeCompare(String(a.administeredDate)));
    return paged(rows, call.query);
  });
  ehr.post('/immunization', call => {
    checkRequired(call.body, ['patientId', 'vaccineName', 'administeredDate']);
    const { _id: patientId } = call.table('patients').need(call.body.patientId);
    const administeredBy = { name: `${call.user.firstName} ${call.user.lastName}`, role: call.user.roles[0] };
    const record = { status: 'completed', fhirStatus: 'completed', administeredBy, ...call.body };
    return call.table('immunization').add({ ...record, patientId, facilityId: call.facilityId });
  });

  /** Papers with a number of their own: the same paper keeps its number however often it is printed. */
  ehr.post('/documents/generate', call => {
    checkRequired(call.body, ['documentType', 'sourceRecordId']);
    if (call.body.documentType !== 'vaccination_card') refuse(400, 'This document cannot be made here');
    const patient = call.table<Patient>('patients').need(call.body.sourceRecordId);
    const documents = call.table('generated-documents');
    const _id = `vaccination_card ${patient._id}`;
    const known = documents.get(_id);
    const documentNumber = known?.documentNumber ?? `VC-${String(documents.size + 1).padStart(6, '0')}`;
    const content = {
      facility: call.table('facilities').get(call.facilityId)?.name,
      patient: {
        name: patient.fullName,
        gender: patient.gender,
        dateOfBirth: patient.dateOfBirth,
        mrn: patient.mrn,
      },
    };
    const document = { documentType: 'vaccination_card', documentNumber, sourceRecordId: patient._id };
    if (!known) documents.add({ _id, ...document });
    return { ...document, generatedAt: new Date().toISOString(), content };
  });
});
