import { asText, firstOf, inside } from '#core/kit/answers';
import { lazily, type Sections, section } from '../shared/sections';

export const sections: Sections = {
  patients: section(
    lazily(() => import('./SurveillancePatientsPage').then(module => module.SurveillancePatientsPage)),
    ({ user, open }) => ({ user, onViewPatient: patient => open('patient-details', { patient }) }),
  ),
  'patient-details': section(
    lazily(() =>
      import('./SurveillancePatientDetailsView').then(module => module.SurveillancePatientDetailsView),
    ),
    ({ options, back }) => ({ patient: inside(options.patient), onBack: back }),
    {
      over: ['patients'],
      isOfCountry: true,
      // A child without a record is told from others by its entry in the register.
      record: ({ patient }) => {
        const { id, mrn, registrationNumber, name } = inside(patient);
        return asText(firstOf(id, registrationNumber, mrn, name));
      },
    },
  ),
};
