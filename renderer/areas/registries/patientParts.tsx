import { IconCertificate } from '@tabler/icons-react';
import type { PatientParts } from '#areas/patients/services/patientParts';
import { isDeathManagementEnabled } from '#core/session/sessionStore';
import { lazyDialog } from '#ui/dialogs/lazyDialog';

const DeathOfPatientDialog = lazyDialog(() =>
  import('./deaths/record/DeathOfPatientDialog').then(m => m.DeathOfPatientDialog),
);

export const parts: PatientParts = {
  actions: [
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
