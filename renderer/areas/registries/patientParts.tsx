import { IconCertificate, IconVaccine } from '@tabler/icons-react';
import type { PatientParts } from '#areas/patients/services/patientParts';
import { isFeatureVisible } from '#core/access/features';
import { ageOf } from '#core/kit/dates';
import { isDeathManagementEnabled } from '#core/session/sessionStore';
import { lazyDialog } from '#ui/dialogs/lazyDialog';

const DeathOfPatientDialog = lazyDialog(() =>
  import('./deaths/record/DeathOfPatientDialog').then(m => m.DeathOfPatientDialog),
);

const VaccinePlanDialog = lazyDialog(() =>
  import('./vaccines/VaccinePlanDialog').then(m => m.VaccinePlanDialog),
);

/** Until then plans are made. */
const CHILD_YEARS = 6;

export const parts: PatientParts = {
  actions: [
    {
      id: 'vaccinePlan',
      label: 'Vaccine plan',
      Icon: IconVaccine,
      offered: ({ patient }) =>
        (ageOf(patient.dateOfBirth) ?? CHILD_YEARS) < CHILD_YEARS && isFeatureVisible('immunization'),
      draw: ({ patientId, name, patient }, { onClose }) => (
        <VaccinePlanDialog patientId={patientId} name={name} mrn={patient.mrn} onClose={onClose} />
      ),
    },
    {
      id: 'deathRecord',
      label: 'Death record',
      Icon: IconCertificate,
      offered: ({ patient }) => patient.isDeceased === true && isDeathManagementEnabled(),
      draw: ({ patientId, name }, { onClose }) => (
        <DeathOfPatientDialog patientId={patientId} name={name} onClose={onClose} />
      ),
    },
  ],
};
