/*
 * Describes each step that can be taken on a referral, checks what its form collected and builds
 * the request for the server. `REFERRAL_ACTIONS` is the shared table: `fields` says what the form
 * asks and `required` what must be filled in. `validateReferralAction` goes through the
 * requirements of one action and returns the first message, or an empty text.
 * `buildReferralActionPayload` checks nothing itself, so validation has to come before it. The
 * reply sent on completion has its own rules in `counterReferralRules`, which both functions call.
 */
import { asText, type Fields } from '#core/kit/answers';
import type { CounterReferral } from '../services/referral';
import { buildCounterReferralPayload, validateCounterReferral } from './counterReferralRules';
import { isBlank } from './joinedText';

/**
 * Names the parts of a form, which are not always keys of `ReferralActionForm`: "teleconsult"
 * covers a time and a link, and "destination" a facility and a department.
 */
export type ActionField =
  | 'notes'
  | 'reasonCode'
  | 'question'
  | 'answer'
  | 'assigneeId'
  | 'scheduledAt'
  | 'destination'
  | 'outcomeCode'
  | 'outcomeSource'
  | 'teleconsult'
  | 'counterReferral';

/**
 * Kept apart from the fields because one does not follow from the other: "when" is met by
 * `scheduledAt`, and `notes` is optional in most actions but required as "note" in some.
 */
type Requirement =
  | 'reason'
  | 'question'
  | 'answer'
  | 'assignee'
  | 'when'
  | 'destination'
  | 'note'
  | 'outcome'
  | 'counter_referral';

/**
 * The labels and texts are for display; the code of an action is its key in `REFERRAL_ACTIONS`,
 * and that key is what gets sent.
 */
export interface ReferralAction {
  label: string;
  desc: string;
  tone: 'main' | 'good' | 'plain' | 'warning' | 'critical';
  /**
   * Has to equal a key of `ACTION_GROUPS`. The type is a plain string, so the compiler does not
   * catch a misspelt one.
   */
  group?: string;
  /** None: it is done at once. */
  fields: readonly ActionField[];
  /**
   * What is required here must also be asked for in `fields`; otherwise the user is told to fill
   * in something the form does not show.
   */
  required: readonly Requirement[];
  /** What its note is called, where "Note" says too little. */
  noteLabel?: string;
  /** Said in its form where nothing undoes it. */
  warn?: string;
}

/** In the order in which they are shown. An action without a group answers the referral. */
export const ACTION_GROUPS = [
  { key: 'respond', label: 'Answer this referral' },
  { key: 'plan', label: 'Plan' },
  { key: 'care', label: 'Visit and treatment' },
  { key: 'follow_up', label: 'Follow up' },
  { key: 'end', label: 'End' },
] as const;

/**
 * Spread at the start of an entry, so the entry's own keys are added after it and would win.
 */
const NOTHING: Pick<ReferralAction, 'fields' | 'required'> = { fields: [], required: [] };
const WITH_NOTE: Pick<ReferralAction, 'fields' | 'required'> = { fields: ['notes'], required: [] };

/** How each step looks and what it asks. Which of them somebody may take, the server says. */
export const REFERRAL_ACTIONS: Readonly<Record<string, ReferralAction>> = {
  approve_share: {
    ...WITH_NOTE,
    label: 'Approve sharing and send',
    desc: 'The referral goes out with the history that it asks to share.',
    tone: 'good',
    warn: 'The receiving facility sees the shared history at once.',
  },
  accept: {
    ...WITH_NOTE,
    label: 'Accept',
    desc: 'This side takes the patient.',
    tone: 'good',
  },
  request_info: {
    label: 'Ask a question',
    desc: 'The other side answers before anything is decided.',
    tone: 'plain',
    fields: ['question'],
    required: ['question'],
  },
  answer_info: {
    label: 'Answer the question',
    desc: 'The other side waits for it.',
    tone: 'main',
    fields: ['answer'],
    required: ['answer'],
  },
  give_advice: {
    label: 'Give advice instead',
    desc: 'The patient stays where they are; the referring clinician gets your advice.',
    tone: 'plain',
    fields: ['notes', 'teleconsult'],
    required: ['note'],
    noteLabel: 'Advice',
  },
  redirect: {
    label: 'Redirect',
    desc: 'Another department or facility is the better place.',
    tone: 'warning',
    fields: ['destination', 'notes'],
    required: ['destination'],
    warn: 'This referral ends here. The other side gets one with a number of its own.',
  },
  decline: {
    label: 'Decline',
    desc: 'The patient cannot be taken; the referring side is told why.',
    tone: 'critical',
    fields: ['reasonCode', 'notes'],
    required: ['reason'],
    warn: 'The referring side is told at once and has to find another place.',
  },
  assign: {
    label: 'Assign',
    desc: 'One person looks after it from here on.',
    tone: 'plain',
    group: 'plan',
    fields: ['assigneeId', 'notes'],
    required: ['assignee'],
  },
  schedule: {
    label: 'Give an appointment',
    desc: 'When the patient should come.',
    tone: 'main',
    group: 'plan',
    fields: ['scheduledAt', 'notes'],
    required: ['when'],
  },
  arrive: {
    ...WITH_NOTE,
    label: 'Patient has arrived',
    desc: 'The referring side sees it too.',
    tone: 'main',
    group: 'care',
  },
  start_care: {
    ...NOTHING,
    label: 'Start treatment',
    desc: 'The patient is being looked after.',
    tone: 'main',
    group: 'care',
  },
  complete: {
    label: 'Complete and reply',
    desc: 'What was found and done goes back to the referring side.',
    tone: 'good',
    group: 'care',
    fields: ['counterReferral', 'notes'],
    required: ['counter_referral'],
  },
  no_show: {
    ...WITH_NOTE,
    label: 'Patient did not come',
    desc: 'The referring side can look for the patient.',
    tone: 'warning',
    group: 'care',
    warn: 'The referring side is told that the patient did not come.',
  },
  record_outcome: {
    label: 'Record the outcome',
    desc: 'What became of the patient, and how you know.',
    tone: 'main',
    group: 'follow_up',
    fields: ['outcomeCode', 'outcomeSource', 'notes'],
    required: ['outcome'],
  },
  convert_to_referral: {
    ...WITH_NOTE,
    label: 'Refer the patient after all',
    desc: 'The advice was not enough: a full referral follows.',
    tone: 'plain',
    group: 'follow_up',
    warn: 'A new referral is sent to the same place.',
  },
  close: {
    ...WITH_NOTE,
    label: 'Acknowledge and close',
    desc: 'You have read the outcome; nothing is left to do.',
    tone: 'good',
    group: 'follow_up',
    warn: 'Nothing more can be done with a closed referral.',
  },
  mark_lost: {
    ...WITH_NOTE,
    label: 'Lost to follow-up',
    desc: 'Nobody could find out what became of the patient.',
    tone: 'warning',
    group: 'end',
    warn: 'The referral ends without an outcome.',
  },
  cancel: {
    label: 'Cancel the referral',
    desc: 'The patient does not need it any more.',
    tone: 'critical',
    group: 'end',
    fields: ['notes'],
    required: ['note'],
    noteLabel: 'Reason',
    warn: 'The receiving side is told that the patient does not come.',
  },
};

/** What the form of an action collects; times are those of a date-time field. */
export interface ReferralActionForm {
  notes?: string;
  reasonCode?: string;
  question?: string;
  answer?: string;
  assigneeId?: string;
  toFacilityId?: string;
  /**
   * May stay empty: the "destination" requirement looks at the facility alone.
   */
  toDepartmentId?: string;
  outcomeCode?: string;
  /**
   * Optional even when an outcome is recorded; only `outcomeCode` is required.
   */
  outcomeSource?: string;
  seenAt?: string;
  bypassReasonCode?: string;
  bypassNote?: string;
  /**
   * Local time without a zone, as a date-time field gives it; it becomes UTC only in the payload.
   */
  scheduledAt?: string;
  teleconsultAt?: string;
  teleconsultLink?: string;
  /**
   * Checked and sent for "complete" alone, and reduced to its filled-in fields on the way.
   */
  counterReferral?: CounterReferral;
  /** What had been written when its form was opened. */
  savedReply?: CounterReferral;
}

/**
 * Only actions whose note has a special meaning need an entry; the others get "Add a note."
 */
const NOTE_MISSING: Record<string, string> = {
  cancel: 'Give the reason for cancelling.',
  give_advice: 'Write the advice for the referring clinician.',
};

/**
 * Pairs each simple requirement with the form field that meets it and the message when that is
 * blank. The two excluded ones need more than a blank check. Since the rest of the union is the
 * key type, a new requirement without an entry here does not compile.
 */
const REQUIREMENTS: Record<
  Exclude<Requirement, 'counter_referral' | 'note'>,
  [keyof ReferralActionForm, string]
> = {
  reason: ['reasonCode', 'Choose a reason.'],
  question: ['question', 'Write the question.'],
  answer: ['answer', 'Write the answer.'],
  assignee: ['assigneeId', 'Choose who takes the referral.'],
  when: ['scheduledAt', 'Give the appointment date and time.'],
  destination: ['toFacilityId', 'Choose the facility to redirect to.'],
  outcome: ['outcomeCode', 'Choose the outcome.'],
};

/**
 * Returns the message for one unmet requirement, or an empty text when it is met.
 */
function missing(requirement: Requirement, code: string, form: ReferralActionForm): string {
  // A form without a reply is checked as an empty one, so the user reads what to write first
  // instead of the code failing on undefined.
  if (requirement === 'counter_referral') return validateCounterReferral(form.counterReferral ?? {});
  if (requirement === 'note') return isBlank(form.notes) ? (NOTE_MISSING[code] ?? 'Add a note.') : '';
  const [field, message] = REQUIREMENTS[requirement];
  return isBlank(form[field]) ? message : '';
}

/** The first thing that keeps an action from being sent, or an empty text. */
export function validateReferralAction(code: string, form: ReferralActionForm): string {
  // The code is any string, so a step that this table does not know ends here and is not sent on
  // unchecked.
  const action = REFERRAL_ACTIONS[code];
  if (!action) return 'Unknown action.';
  // The order of `required` decides which message comes first; later gaps show only once the
  // earlier ones are filled.
  for (const requirement of action.required) {
    const message = missing(requirement, code, form);
    if (message) return message;
  }
  // The rules from here on depend on what was entered, which the table of requirements cannot
  // express. The choice "other" says nothing by itself, so it makes the otherwise optional note
  // compulsory.
  const noNote = isBlank(form.notes);
  if (code === 'record_outcome' && form.outcomeCode === 'other' && noNote)
    return 'Describe the outcome in the note.';
  if (code === 'give_advice' && !/^(https?:\/\/|$)/i.test(asText(form.teleconsultLink).trim()))
    return 'The consultation link must start with http:// or https://.';
  if (code === 'decline' && form.reasonCode === 'other' && noNote) return 'Explain the reason in the note.';
  return '';
}

/**
 * Plain texts that are copied under their own name. A new text field of the form has to be added
 * here, or it is collected but never sent.
 */
const TEXTS = [
  'notes',
  'reasonCode',
  'question',
  'answer',
  'assigneeId',
  'toFacilityId',
  'toDepartmentId',
  'outcomeCode',
  'outcomeSource',
  'seenAt',
  'bypassReasonCode',
  'bypassNote',
] as const;

/**
 * A date-time without a zone is read in the workstation's zone: 09:30 at UTC+2 becomes 07:30 in
 * UTC. Text that is no valid date makes `toISOString` throw a RangeError, so empty values are kept
 * away by the callers.
 */
const isoOf = (local: string) => new Date(local).toISOString();

/**
 * Sends only what has content, so the server can tell a field left empty from one that was filled
 * in.
 */
export function buildReferralActionPayload(
  code: string,
  form: ReferralActionForm,
): { action: string } & Fields {
  // Trimming comes before the filter below, so a note of nothing but spaces is left out.
  const texts = TEXTS.map(name => [name, asText(form[name]).trim()] as const);
  const link = asText(form.teleconsultLink).trim();
  const isAdvice = code === 'give_advice';
  // Each condition that fails spreads a falsy value, which adds no key. The reply goes only with
  // "complete" and the consultation only with "give_advice", so leftovers of another action in the
  // form are not sent; the plain texts and `scheduledAt` go with any action that has them.
  // `savedReply` is never sent.
  return {
    action: code,
    ...Object.fromEntries(texts.filter(([, text]) => text !== '')),
    ...(code === 'complete' &&
      form.counterReferral && { counterReferral: buildCounterReferralPayload(form.counterReferral) }),
    ...(isAdvice && link && { teleconsultLink: link }),
    ...(isAdvice && form.teleconsultAt && { teleconsultAt: isoOf(form.teleconsultAt) }),
    ...(form.scheduledAt && { scheduledAt: isoOf(form.scheduledAt) }),
  };
}
