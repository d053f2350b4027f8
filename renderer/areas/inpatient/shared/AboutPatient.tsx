import type { ReactNode } from 'react';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { useWholePatient } from '#areas/patients/shared/useWholePatient';
import { PatientTitle } from '#ui/people/PatientBar';
import type { InpatientPerson } from './admissionTypes';

/** The head of a dialog about one patient: who it is, with their allergies. A stay or a bed knows hardly more than a name. */
export const AboutPatient = ({ title, patient }: { title: ReactNode; patient: InpatientPerson }) => (
  <PatientTitle
    title={title}
    patient={useWholePatient(patient)}
    allergies={usePatientAllergies(patient).allergies}
  />
);
