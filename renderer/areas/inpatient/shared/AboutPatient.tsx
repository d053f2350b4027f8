import type { ReactNode } from 'react';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { PatientTitle } from '#ui/people/PatientBar';
import type { InpatientPerson } from './admissionTypes';

/** The head of a dialog about one patient: who it is, with their allergies. */
export const AboutPatient = ({ title, patient }: { title: ReactNode; patient: InpatientPerson }) => (
  <PatientTitle title={title} patient={patient} allergies={usePatientAllergies(patient).allergies} />
);
