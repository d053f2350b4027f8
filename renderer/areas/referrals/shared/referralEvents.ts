/*
 * Turns an entry of a referral's history into the words shown in its timeline.
 * `describeReferralEvent` takes the title from `EVENT_TITLES` and the detail from `DETAILS`, where
 * each action names the one fact it needs and a function that words it. Facts come from the
 * event's metadata, which may be missing or incomplete; a missing fact leaves the detail empty.
 * Codes without an entry still get a title, so an event that this code does not know does not
 * break the list.
 */
import { asText, type Fields, firstOf, isRecord } from '#core/kit/answers';
import { type DateValue, formatDateTime } from '#core/kit/dates';
import type { ReferralEvent } from '../services/referral';
import {
  DECLINE_REASONS,
  DOCUMENT_NAMES,
  OUTCOME_SOURCES,
  REFERRAL_OUTCOMES,
  referralStatusStyle,
} from '../vocabulary';
import { appointmentText } from './appointmentText';

/** What happened, for each action and for what else the server notes. */
export const EVENT_TITLES: Readonly<Record<string, string>> = {
  created: 'Referral sent',
  acknowledge: 'Opened by the receiving side',
  approve_share: 'Sharing approved, referral sent',
  accept: 'Accepted',
  decline: 'Declined',
  request_info: 'Question asked',
  answer_info: 'Question answered',
  redirect: 'Redirected',
  assign: 'Assigned',
  schedule: 'Appointment given',
  give_advice: 'Advice given',
  convert_to_referral: 'Referred after advice',
  arrive: 'Patient arrived',
  start_care: 'Treatment started',
  no_show: 'Patient did not come',
  not_arrived: 'Patient has not arrived yet',
  appointment_cancelled: 'Appointment cancelled',
  complete: 'Completed with a reply',
  record_outcome: 'Outcome recorded',
  close: 'Closed',
  cancel: 'Cancelled',
  mark_lost: 'Lost to follow-up',
  document_issued: 'Document issued',
  back_referred: 'Patient returned for follow-up',
  created_from_advice: 'Referral sent',
  overseas_step: 'Overseas treatment',
  documents_emailed: 'Documents e-mailed',
  triage_overdue: 'No answer in time',
};

/**
 * A step has either one fixed text or, for "decide", one text for each decision.
 */
const OVERSEAS_TEXTS: Readonly<Record<string, string | Readonly<Record<string, string>>>> = {
  decide: {
    approve: 'approved by the committee',
    decline: 'declined by the committee',
    defer: 'the committee needs more information',
  },
  fund: 'funding recorded',
  coordinate: 'travel arranged',
  depart: 'patient travelled',
  return: 'patient back home',
};

/**
 * "decide" with "defer" gives "the committee needs more information", and with a decision not
 * listed "decided". A step that is not in the table is shown by its own code.
 */
function overseasText(step: string, decision: string): string {
  const text = OVERSEAS_TEXTS[step] ?? step;
  return typeof text === 'string' ? text : (text[decision] ?? 'decided');
}

const quoted = (text: string) => `“${text}”`;

/** Each needs its own fact; without it the event has no detail. */
const DETAILS: Readonly<Record<string, [fact: string, word: (text: string, facts: Fields) => string]>> = {
  request_info: ['question', quoted],
  answer_info: ['answer', quoted],
  decline: ['reasonCode', code => DECLINE_REASONS.label(code)],
  redirect: ['toReferralNumber', number => `as ${number}`],
  back_referred: ['toReferralNumber', number => `as ${number}`],
  convert_to_referral: ['toReferralNumber', number => `as ${number}`],
  schedule: ['scheduledAt', (_, facts) => appointmentText(facts)],
  complete: ['outcomeCode', code => REFERRAL_OUTCOMES.label(code)],
  record_outcome: [
    'outcomeCode',
    (code, { outcomeSource }) =>
      [
        REFERRAL_OUTCOMES.label(code),
        OUTCOME_SOURCES.has(outcomeSource) && OUTCOME_SOURCES.label(outcomeSource),
      ]
        .filter(Boolean)
        .join(' · '),
  ],
  document_issued: [
    'document',
    (kind, { copy }) => DOCUMENT_NAMES.label(kind) + (copy === 'patient' ? ' (patient copy)' : ''),
  ],
  created_from_advice: ['fromReferralNumber', number => `after the advice on ${number}`],
  give_advice: ['teleconsultAt', at => `consultation ${formatDateTime(at)}`],
  overseas_step: ['step', (step, { decision }) => overseasText(step, asText(decision))],
  triage_overdue: ['level', level => (level === '2' ? 'escalated to Super Admin' : 'reminder sent')],
  arrive: [
    'source',
    source =>
      source === 'transfer' ? 'recorded on the transfer' : `registered (${source.replaceAll('_', ' ')})`,
  ],
};

/**
 * Finds the detail for one action; an empty text means there is none to show.
 */
function detailOf(action: string, facts: Fields): string {
  // Handled outside the table, because here a missing fact has a wording too: anything but
  // "facility" reads as sent to the patient.
  if (action === 'documents_emailed') return facts.to === 'facility' ? 'to the facility' : 'to the patient';
  // An action without an entry yields an empty pair, so both parts are undefined and the result is
  // an empty text.
  const [fact, word] = DETAILS[action] ?? [];
  // The fact is made a text before it is worded, which is why `DETAILS` compares the overdue level
  // with "2" and not with a number.
  const text = fact ? asText(facts[fact]) : '';
  // The wording function gets all facts besides its own, for details that need a second one: an
  // outcome adds its source, an appointment its zone.
  return text && word ? word(text, facts) : '';
}

export interface EventTexts {
  title: string;
  detail: string;
  who: string;
  note: string;
  at: DateValue;
}

/** The words of one entry in a referral's timeline. */
export function describeReferralEvent(event: ReferralEvent): EventTexts {
  const { action = '', toStatus, actorName, facilityName, notes } = event;
  // Metadata that is no record counts as empty, so the lookups below need no checks of their own.
  const facts = isRecord(event.metadata) ? event.metadata : {};
  // A referral held back for approval has not gone out yet, so the usual title "Referral sent"
  // would be untrue.
  const waits = action === 'created' && toStatus === 'pending_share_approval';
  // For an unknown action the title falls back to the label of the status it led to, and without a
  // status to the bare action code. An event marked `system` reads "automatic" even if it names an
  // actor; otherwise person and facility are joined, and a missing one leaves no stray comma. The
  // time may stand under any of three names, tried in order.
  return {
    title: waits
      ? 'Referral created — waiting for sharing approval'
      : (EVENT_TITLES[action] ?? (toStatus ? referralStatusStyle(toStatus).label : action)),
    detail: detailOf(action, facts),
    who: facts.system ? 'automatic' : [actorName, facilityName].filter(Boolean).join(', '),
    note: notes ?? '',
    at: firstOf(event.createdAt, event.at, event.occurredAt) as DateValue,
  };
}
