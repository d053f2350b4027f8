/*
 * Turns the codes of an enrolled patient's record into words for the screen. The tables built with
 * `vocabulary` pair each code with its label, while `historyText` handles timeline events, whose
 * title or detail may arrive as a code. It sends titles of coded kinds through `spoken` and
 * details of risk events through `riskValue`; other text passes through `asText` alone.
 */
import { asText } from '#core/kit/answers';
import { capital } from '#core/kit/words';
import { vocabulary } from '#ui/badges/vocabulary';

/** How an enrolment can end. */
export const ENROLMENT_CLOSE_OUTCOMES = [
  'completed',
  'discharged',
  'transferred',
  'lost_to_follow_up',
  'deceased',
] as const;
/** Of whoever leaves in one of these ways, the required forms are wanted first. */
export const CLOSE_STATUSES_NEEDING_FORMS: readonly string[] = ['discharged', 'completed', 'transferred'];

export const TREATMENT_ITEM_TYPES = vocabulary({
  procedure: ['Procedure'],
  drug_regimen: ['Drug regimen'],
  therapy: ['Therapy'],
  investigation: ['Investigation'],
  surgery: ['Surgery'],
  other: ['Other'],
});

export const TREATMENT_PLAN_STATUSES = vocabulary({
  recommended: ['Recommended'],
  scheduled: ['Scheduled'],
  in_progress: ['In progress'],
  completed: ['Completed'],
  cancelled: ['Cancelled'],
  declined: ['Declined'],
});

export const DEPARTMENT_HISTORY_TYPES = vocabulary({
  appointment: ['Appointment'],
  visit: ['Visit'],
  admission: ['Admission'],
  treatment: ['Treatment'],
  follow_up: ['Follow-up'],
  contact: ['Contact'],
  risk: ['Risk factor'],
  dental: ['Dental chart'],
  ncd_review: ['Chronic care review'],
  oncology: ['Oncology'],
});

export const FOLLOW_UP_TYPES = vocabulary({
  visit: ['Visit'],
  call: ['Call'],
  home_visit: ['Home visit'],
  result_review: ['Result review'],
});

export const FOLLOW_UP_STATUSES = vocabulary({
  due: ['Due'],
  done: ['Done'],
  missed: ['Missed'],
  rescheduled: ['Rescheduled'],
  cancelled: ['Cancelled'],
});

export { CONTACT_CHANNELS, CONTACT_OUTCOMES } from '../vocabulary';

/**
 * Underscores become spaces before `capital` sees the text, so "home_visit" reaches it as "home
 * visit".
 */
const spoken = (code: unknown) => capital(asText(code).replaceAll('_', ' '));

/**
 * A risk value arrives as JSON text: "true" gives "yes", "false" gives "no", and "9.4" is parsed
 * and turned back into text.
 */
function riskValue(detail: unknown): string {
  try {
    const value: unknown = JSON.parse(asText(detail));
    return value === true ? 'yes' : value === false ? 'no' : asText(value);
  } catch {
    // Free text such as "ex-smoker" is not JSON and makes the parser throw; an empty text does
    // too. Both are then shown as they came.
    return asText(detail);
  }
}

/** Title and detail of an event: some kinds come as codes. */
export function historyText({ type, title, detail }: { type?: unknown; title?: unknown; detail?: unknown }) {
  const isCoded = type === 'dental' || type === 'risk' || type === 'follow_up' || type === 'contact';
  return {
    title: (isCoded ? spoken(title) : asText(title)) || '—',
    detail: type === 'risk' ? riskValue(detail) : asText(detail),
  };
}
