/*
 * Contributes a triage history view and a triage action to the patient record. The declaration
 * gives the view its props under the same key that `parts` uses, so the two have to be renamed
 * together.
 */
import { IconAmbulance } from '@tabler/icons-react';
import type { ComponentProps } from 'react';
import type { PatientParts } from '#areas/patients/services/patientParts';
import { getCurrentUser } from '#core/session/sessionStore';
import { mayTriage } from './services/emergencyRules';
import { TriageAssessmentModal, TriageHistoryTimeline } from './shared/emergencyDialogs';

declare module '#areas/patients/services/patientParts' {
  interface PatientViews {
    triageHistory: ComponentProps<typeof TriageHistoryTimeline>;
  }
}

export const parts: PatientParts = {
  views: { triageHistory: TriageHistoryTimeline },
  actions: [
    {
      id: 'triage',
      label: 'Triage',
      Icon: IconAmbulance,
      color: 'urgent',
      isPressing: true,
      // Offered only during an emergency visit that can be written to, and only to a user who may
      // triage. The user is read at the time of asking, not when the module loads.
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
