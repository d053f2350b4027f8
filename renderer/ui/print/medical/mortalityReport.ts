/*
 * Defines the mortality report as data: its fields, what it starts with and how it is saved. The
 * starting values come from the patient record and, where there is one, the admission; their keys
 * must match the field names, since both are merged by name and only listed fields are saved.
 */
import { asText } from '#core/kit/answers';
import { dateOnly, localMoment } from '#core/kit/dates';
import { medicalReportsService } from '../services/medicalReportsService';
import { fieldsOf, firstText, type MedicalDocument } from './medicalDocument';

/** A clinician's account of a death: what somebody came with, what was done, and what they died of. */
export const mortalityReport: MedicalDocument = {
  title: 'Mortality Report',
  filePrefix: 'Mortality_Report_',
  // An empty ward falls through to the place noted on the patient, while a known ward wins over
  // it.
  start: ({ patient, admission }) => ({
    dateOfDeath: localMoment(asText(patient.deceasedDate)),
    placeOfDeath: admission?.ward || asText(patient.placeOfDeath),
    admissionDate: dateOnly(admission?.admissionDate),
    admittingDiagnosis: admission?.admittingDiagnosis ?? '',
  }),
  sections: [
    {
      title: 'Death',
      fields: fieldsOf(`
        dateOfDeath moment Died
        placeOfDeath text Place of death
        admissionDate day Admitted
        admittingDiagnosis text Admitting diagnosis`),
    },
    {
      title: 'Cause of death',
      fields: fieldsOf(`
        causeOfDeath text Cause of death
        underlyingCause text Underlying cause
        contributingConditions long Contributing conditions
        mannerOfDeath choice Manner of death: Natural, Accident, Suicide, Homicide, Undetermined
        autopsyPerformed choice Autopsy performed: Yes, No`),
    },
    { title: 'Care', fields: fieldsOf('summaryOfCare long Summary of care') },
  ],
  save: {
    // Nobody has to have been admitted to die here.
    create: (patientId, { admissionId, ...report }) =>
      medicalReportsService.createMortality(patientId, { ...report, ...(admissionId && { admissionId }) }),
    // The typed values do not matter here; the title needs only the name.
    title: (_, patientName) => `Mortality Report — ${patientName}`,
    // While no cause of death is typed, the admitting diagnosis stands in, which may have been
    // filled in from the admission.
    summary: ({ causeOfDeath, admittingDiagnosis }) =>
      firstText(causeOfDeath) || firstText(admittingDiagnosis),
    of: 'admission',
  },
};
