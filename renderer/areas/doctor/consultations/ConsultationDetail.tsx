/*
 * Shows one consultation request in a dialog, with the freshly loaded record laid over the one
 * that the caller handed in. The merged record feeds the facts, the badges and the forms below
 * them. The forms panel reports through setFilling whether a form is open; while one is, the chart
 * button is hidden and closing has to pass mayLeave first. With readOnly both blocks of forms are
 * left out and only the reading part remains.
 */
import { Button, Text } from '@mantine/core';
import { useState } from 'react';
import { PatientFormsBar } from '#areas/forms/shared/PatientFormsBar';
import { asText, type Fields, idOf } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { getCurrentUser } from '#core/session/sessionStore';
import { Oldness } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { LeavesNothing } from '#ui/dialogs/keptTyping';
import { mayLeave } from '#ui/dialogs/unsaved';
import { type Fact, FactList } from '#ui/page/FactList';
import {
  type ConsultationRequest,
  consultationRequestsService,
} from '../services/consultationRequestsService';
import { consultationStatusOf, objectivesInWords } from '../vocabulary';
import { ConsultationFormsPanel } from './ConsultationFormsPanel';
import { ConsultationStatus, ConsultationUrgency } from './consultationBadges';
import { stepsOf } from './consultationRules';
import './consultations.css';

interface ConsultationDetailProps {
  /**
   * Shown at once, before the server has answered, so the dialog does not open empty.
   */
  consultation: ConsultationRequest;
  /** Where the patient's chart is not open already. */
  onOpenPatient?: (patient: Fields) => void;
  /** Nothing is filled in from here. */
  readOnly?: boolean;
  onClose: () => void;
}

/** One request with its answer. */
export function ConsultationDetail(props: ConsultationDetailProps) {
  const { consultation: given, onOpenPatient, readOnly = false, onClose } = props;
  const [isFilling, setFilling] = useState(false);
  // A request without an id, or with one that starts with "local_", is not asked for on the
  // server; it is shown just as it was given.
  const id = idOf(given);
  // The department answers while it is open.
  const latest = useLoaded({
    choice: [id],
    when: id !== '' && !id.startsWith('local_'),
    load: signal => consultationRequestsService.getById(id, signal),
    changes: ['consultation-requests'],
  });
  // The loaded fields win, and a field that the answer does not carry keeps the given value.
  // Before the answer is there, spreading undefined adds nothing.
  const consultation = { ...given, ...latest.data };
  const patientId = asText(consultation.patientId);
  const status = consultationStatusOf(consultation.status);
  // Affects only the hint about the Department dashboard: whoever sent the request does not get
  // it, even while the status is pending.
  const isOwn = consultation.requestingDoctorId === idOf(getCurrentUser());
  // The last row takes its label from the status but its text from whichever field is filled,
  // declineReason before consultantReport. A declined request with a reason therefore shows that
  // text under "Reason".
  const facts: Fact[] = [
    ['Patient', consultation.patientName],
    ['Requested', formatDateTime(consultation.createdAt, 'short', '--')],
    ['Requested by', consultation.requestingDoctorName],
    ['Consultant', consultation.consultantName],
    ...stepsOf(consultation),
    ['Provisional diagnosis', consultation.provisionalDiagnosis, true],
    ['Object of consultation', objectivesInWords(consultation.objectOfConsultation), true],
    ['Clinical notes', consultation.clinicalNotes, true],
    [
      status === 'declined' ? 'Reason' : 'Report',
      consultation.declineReason || consultation.consultantReport,
      true,
    ],
  ];
  return (
    <Dialog
      title={`${consultation.departmentName || 'Department'} Consultation`}
      sub={consultation.consultationNumber}
      size={720}
      onClose={onClose}
      onLeave={async close => {
        // The question is put only while a form is open. If mayLeave answers no, close is not
        // called and the dialog stays as it is.
        if (!isFilling || (await mayLeave())) close();
      }}
      foot={leave => (
        <>
          <Button variant="default" onClick={leave}>
            Close
          </Button>
          {onOpenPatient && patientId && !isFilling && (
            <Button onClick={() => onOpenPatient({ _id: patientId, name: consultation.patientName })}>
              Open chart
            </Button>
          )}
        </>
      )}
    >
      <Oldness from={latest} />
      <div className="cr-row cr-head">
        <ConsultationStatus of={consultation.status} />
        <ConsultationUrgency of={consultation.urgency} />
      </div>
      <FactList facts={facts} />
      {['pending', 'under_review'].includes(status) && !isOwn && (
        <Text size="sm" mt="md">
          It is accepted or declined on the Department dashboard, under “For you to decide”.
        </Text>
      )}
      {!readOnly && (
        <LeavesNothing value={consultation.confidential === true}>
          <div className="cr-forms">
            <ConsultationFormsPanel
              consultationId={idOf(consultation)}
              patientId={patientId}
              admissionId={consultation.admissionId}
              consultation={consultation}
              onFilling={setFilling}
            />
            <PatientFormsBar
              touchpoint="department.workspace"
              patientId={patientId}
              encounterId={consultation.encounterId}
              admissionId={consultation.admissionId}
              departmentId={consultation.departmentId}
            />
          </div>
        </LeavesNothing>
      )}
    </Dialog>
  );
}
