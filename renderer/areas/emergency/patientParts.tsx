import { IconAmbulance } from '@tabler/icons-react';
import type { PatientParts } from '#areas/patients/services/patientParts';
import { getCurrentUser } from '#core/session/sessionStore';
import { mayTriage } from './services/emergencyRules';
import { TriageAssessmentModal } from './shared/emergencyDialogs';

export const parts: PatientParts = {
  actions: [
    {
      id: 'triage',
      label: 'Triage',
      Icon: IconAmbulance,
      color: 'urgent',
      isPressing: true,
      offered: ({ encounter, readOnly }) =>
        encounter.type === 'ED' && !readOnly && mayTriage(getCurrentUser()),
      draw: ({ patient, patientId, encounter }, { onClose, onDone }) => (
        <TriageAssessmentModal
          patient={{ ...patient, _id: patientId }}
          emergencyVisitId={encounter.emergencyVisitId ?? ''}
          onSuccess={() => onDone()}
          onClose={onClose}
        />
      ),
    },
  ],
};
