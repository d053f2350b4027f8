import { vocabulary } from '#ui/badges/vocabulary';

/** The statuses that lists can be filtered by, in the order of a referral's life. */
export const REFERRAL_STATUSES = vocabulary({
  sent: ['Sent'],
  pending: ['Pending'],
  received: ['Received', 'info'],
  seen: ['Seen', 'info'],
  delegated: ['Delegated', 'info'],
  info_requested: ['Info requested', 'warning'],
  accepted: ['Accepted'],
  scheduled: ['Scheduled'],
  arrived: ['Arrived', 'info'],
  in_care: ['In care', 'info'],
  no_show: ['No show'],
  completed: ['Completed'],
  discharged: ['Discharged'],
  declined: ['Declined'],
  rejected: ['Rejected'],
  cancelled: ['Cancelled'],
  expired: ['Expired'],
});

/** Records may carry these too; nobody filters by them. */
const OTHER_STATUSES = vocabulary({
  draft: ['Draft'],
  pending_share_approval: ['Waiting for approval', 'warning'],
  advice_given: ['Advice given', 'neutral'],
  redirected: ['Redirected', 'neutral'],
  closed: ['Closed'],
});

/** Word and colour of any status; an unknown one shows as it came. */
export function referralStatusStyle(status: unknown): { label: string; color: string } {
  const words = REFERRAL_STATUSES.has(status) ? REFERRAL_STATUSES : OTHER_STATUSES;
  return { label: words.label(status) || '—', color: words.color(status) };
}

export const REFERRAL_PRIORITY_STYLES = vocabulary({
  emergency: ['Emergency'],
  urgent: ['Urgent'],
  routine: ['Routine'],
});

/** The way from one facility level to another. */
export const LEVEL_DIRECTIONS: Readonly<Record<string, { arrow: string; label: string }>> = {
  up: { arrow: '↑', label: 'Higher level' },
  down: { arrow: '↓', label: 'Lower level' },
  lateral: { arrow: '→', label: 'Same level' },
  internal: { arrow: '⟲', label: 'Within this facility' },
  unknown: { arrow: '•', label: 'Level not known' },
};

export const levelDirection = (direction: string | undefined) =>
  LEVEL_DIRECTIONS[direction ?? ''] ?? LEVEL_DIRECTIONS.unknown!;

export const DECLINE_REASONS = vocabulary({
  no_capacity: ['No bed or no appointment in time'],
  service_unavailable: ['The service is not available here'],
  not_appropriate: ['Can be treated where the patient is'],
  incomplete: ['The referral lacks what is needed to decide'],
  duplicate: ['The same referral exists already'],
  other: ['Other'],
});

/** How a referral ended. */
export const REFERRAL_OUTCOMES = vocabulary({
  treated: ['Treated'],
  treated_follow_up: ['Treated, follow-up at the referring facility'],
  admitted: ['Admitted'],
  sent_on: ['Sent on to another facility'],
  not_needed: ['No treatment needed'],
  did_not_attend: ['Did not go there'],
  died: ['Died'],
  other: ['Other'],
});

/** From where the outcome at an outside facility was learnt. */
export const OUTCOME_SOURCES = vocabulary({
  reply_slip: ['Returned reply slip'],
  letter: ['Letter or discharge summary'],
  phone: ['Call with the facility'],
  patient: ['Patient or family'],
  other: ['Other source'],
});

/** Why a level is skipped. */
export const BYPASS_REASONS = vocabulary({
  service_unavailable: ['The next level does not offer the service'],
  no_capacity: ['The next level has no bed'],
  known_there: ['The patient is already treated there'],
  nearer: ['It is nearer to the patient'],
  other: ['Other'],
});

export const DOCUMENT_NAMES = vocabulary({
  letter: ['Referral letter'],
  history: ['Medical history'],
  'counter-referral': ['Counter-referral'],
});

export const TRANSPORT_MODES = vocabulary({
  ambulance: ['Ambulance'],
  boat: ['Boat'],
  air: ['Air'],
  police: ['Police vehicle'],
  own: ['Own transport'],
  other: ['Other'],
});

export const CALL_AHEAD_OUTCOMES = vocabulary({
  accepted: ['Accepted'],
  advised: ['Advice given'],
  declined: ['Declined'],
  no_answer: ['No answer'],
});

export const ARRIVAL_CONDITIONS = vocabulary({
  stable: ['Stable'],
  improved: ['Improved'],
  unchanged: ['Unchanged'],
  deteriorated: ['Deteriorated'],
  critical: ['Critical'],
  died: ['Died on the way'],
});

export const STABILISATION_CHECKS = vocabulary({
  airway: ['Airway secure'],
  breathing: ['Breathing supported / oxygen'],
  ivAccess: ['IV access'],
  fluids: ['Fluids running'],
  bleedingControlled: ['Bleeding controlled'],
  splinting: ['Fractures splinted / spine protected'],
  glucoseChecked: ['Blood glucose checked'],
  notesSent: ['Notes and results sent with the patient'],
});

/** In the order in which a case goes through them; a declined one has left it. */
export const OVERSEAS_STAGES = vocabulary({
  committee: ['Committee'],
  funding: ['Funding'],
  coordination: ['Travel'],
  abroad: ['Abroad'],
  returned: ['Back home'],
});

export const OVERSEAS_STEPS = vocabulary({
  decide: ['Committee decision'],
  fund: ['Record funding'],
  coordinate: ['Arrange travel'],
  depart: ['Patient travelled'],
  return: ['Patient back home'],
});

export const OVERSEAS_FUNDING_SOURCES = vocabulary({
  government: ['Government (overseas treatment scheme)'],
  insurance: ['Insurance'],
  self: ['Patient / family'],
  ngo: ['NGO / charity'],
  bilateral: ['Bilateral programme (e.g. visiting team)'],
  other: ['Other'],
});

export const VISA_STATUSES = vocabulary({
  not_needed: ['Not needed'],
  applied: ['Applied'],
  granted: ['Granted'],
  refused: ['Refused'],
});

/** How the patient agreed. */
export const CONSENT_METHODS = vocabulary({
  verbal: ['Verbally'],
  written: ['In writing'],
  guardian: ['By a guardian'],
  unable: ['Patient unable (emergency)'],
});

/** Whether the history may go along: "agreed in writing". */
export function historyConsentText({ history, method = 'verbal' }: { history?: boolean; method?: string }) {
  if (history === false) return 'the patient does not agree';
  return method === 'unable'
    ? 'patient unable to agree (emergency)'
    : `agreed ${CONSENT_METHODS.label(method).toLowerCase()}`;
}

/** Where a records request stands. */
export const SHARING_STATUSES = vocabulary({
  requested: ['Pending'],
  approved: ['Approved'],
  denied: ['Denied'],
  revoked: ['Revoked', 'neutral'],
  expired: ['Expired'],
  emergency: ['Emergency'],
});
