import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { formatDateTime, formatDay, timeNow } from '#core/kit/dates';
import { StatusActions } from '#ui/dialogs/StatusActions';
import { statusActionOf } from '#ui/dialogs/statusActions';
import { IdentityLine } from '#ui/people/IdentityLine';
import { PatientLine } from '#ui/people/PatientBar';
import type { AmsRequest } from '../services/antimicrobialCalls';
import { allergyWarnings } from '../services/medicineChecks';
import { inWords, pharmacyErrorMessage } from '../services/pharmacyErrors';
import { pharmacyService } from '../services/pharmacyService';
import { MedicineConcerns } from '../shared/MedicineConcerns';
import {
  AMS_REVIEW_OUTCOMES,
  AMS_STATUSES,
  approvalOf,
  rejectionOf,
  reviewedText,
  reviewOf,
} from './amsRules';

const step = statusActionOf<AmsRequest>();
const said = inWords(pharmacyErrorMessage);
const medicineOf = ({ medicineName }: AmsRequest) => medicineName || 'Medicine';

/** Whoever decides sees whose medicine it is, and what this person must not have. */
function Whose({ request }: { request: AmsRequest }) {
  const { allergies } = usePatientAllergies(request.patient);
  return (
    <div className="ams-whose">
      <PatientLine patient={request.patient} allergies={allergies} />
      <p>
        <b>{medicineOf(request)}</b>
        {request.dose && ` · ${request.dose}`}
      </p>
      <MedicineConcerns of={allergyWarnings({ drug: request.medicineName }, allergies)} />
      {request.clinicalJustification && <p>{request.clinicalJustification}</p>}
    </div>
  );
}

const approve = step({
  label: 'Approve',
  title: 'Approve request',
  tone: 'main',
  warn: false,
  show: request => <Whose request={request} />,
  ask: {
    days: { kind: 'number', label: 'Approved duration (days)', unit: 'days', min: 1, required: false },
    hours: {
      kind: 'number',
      label: 'Review interval (hours)',
      unit: 'hours',
      min: 1,
      first: 48,
      required: false,
    },
    ddd: { kind: 'number', label: 'DDD total', min: 0, required: false },
    notes: { kind: 'note' },
  },
  needsConnection: true,
  send: (request, answers) =>
    pharmacyService.decideAntimicrobialRequest(request.id, approvalOf(answers)).catch(said),
  done: request => `${medicineOf(request)} approved for ${request.patientName}`,
});

/** Nobody stops a medicine from here: the ward would go on giving it, and nobody would know. */
const GOES_ON = 'A course that is being given goes on until its prescriber stops it.';

const reject = step({
  label: 'Reject',
  title: 'Reject request',
  tone: 'critical',
  keep: 'Keep request',
  warn: request =>
    `${medicineOf(request)} is not approved for ${request.patientName}, and none of it is dispensed. The prescriber is told at once. ${GOES_ON}`,
  show: request => <Whose request={request} />,
  ask: { notes: { kind: 'note', label: 'Reason / notes' } },
  needsConnection: true,
  send: (request, { notes }) =>
    pharmacyService.decideAntimicrobialRequest(request.id, rejectionOf(notes)).catch(said),
  done: request => `${medicineOf(request)} rejected for ${request.patientName}`,
});

const review = step({
  label: 'Review',
  title: 'Review course',
  tone: 'main',
  warn: () => GOES_ON,
  show: request => <Whose request={request} />,
  ask: {
    outcome: { kind: 'choice', label: 'Outcome', options: AMS_REVIEW_OUTCOMES, first: 'continue' },
    days: {
      kind: 'number',
      label: 'Extend by (days)',
      unit: 'days',
      min: 1,
      required: false,
      when: { outcome: 'continue' },
    },
    notes: { kind: 'note' },
  },
  submit: 'Submit review',
  needsConnection: true,
  send: (request, { outcome, days, notes }) =>
    pharmacyService
      .reviewAntimicrobialCourse(request.id, reviewOf(outcome, days, notes), request)
      .catch(said),
  done: request => `Review of ${medicineOf(request)} recorded`,
});

interface AmsRequestCardProps {
  request: AmsRequest;
  /** Whether the person may decide. */
  mayDecide: boolean;
  reload: readonly { reload: () => Promise<void> }[];
}

/** One request: for whom, what, why, and how it stands. */
export function AmsRequestCard({ request, mayDecide, reload }: AmsRequestCardProps) {
  const { status, dose, prescriberName, requestedAt, stopDate, reviewDueAt, decisionNotes } = request;
  const steps = status === 'pending' ? [approve, reject] : status === 'approved' ? [review] : [];
  const isDue = status === 'approved' && reviewDueAt !== '' && Date.parse(reviewDueAt) <= timeNow().getTime();
  return (
    <article className="ams-card" data-due={isDue || undefined}>
      <div>
        <h3>
          {request.patientName}{' '}
          <small>
            <IdentityLine of={request.patient} />
          </small>
          <AMS_STATUSES.Badge of={status} />
        </h3>
        <p>
          <b>{request.medicineName || '—'}</b>
          {dose && ` · ${dose}`}
        </p>
        {request.clinicalJustification && <p>{request.clinicalJustification}</p>}
        <small>
          Prescriber: {prescriberName || '—'} · Requested: {formatDay(requestedAt)}
          {status === 'approved' && (
            <>
              {' '}
              · Stop date: {formatDay(stopDate)} · Review due: {formatDateTime(reviewDueAt)}
              {isDue && <b> · overdue</b>}
            </>
          )}
        </small>
        {decisionNotes && <small>{[request.decidedByName, decisionNotes].filter(Boolean).join(': ')}</small>}
        {request.reviews.map(each => (
          <small key={each.at}>{reviewedText(each)}</small>
        ))}
      </div>
      {mayDecide && (
        <StatusActions
          of={request}
          actions={steps}
          about={`${request.patientName} · ${medicineOf(request)}`}
          reload={reload}
        />
      )}
    </article>
  );
}
