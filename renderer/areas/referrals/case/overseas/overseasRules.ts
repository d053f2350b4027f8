/*
 * Holds the rules of an overseas case apart from its rendering: form values, checks, payloads and
 * summary texts. For a step, `overseasFormOf` makes the starting form, `validateOverseasStep`
 * refuses it or lets it pass, `returnQuestion` may ask about odd days, and
 * `buildOverseasStepPayload` turns it into what is sent. One form type serves all steps, and
 * `FIELDS` decides which of its values a step sends. Nothing here keeps state; only
 * `returnQuestion` looks at the clock, and a caller can pass the time instead.
 */
import type { StaffMember } from '#areas/staff/services/staffMember';
import { asNumber, asText, type Fields } from '#core/kit/answers';
import { type DateValue, dateOnly, formatDay, parseMoment, timeNow } from '#core/kit/dates';
import type { OverseasCase } from '../../services/referral';
import { dotted, isBlank } from '../../shared/joinedText';
import { OVERSEAS_FUNDING_SOURCES, VISA_STATUSES } from '../../vocabulary';

/**
 * `choice` is the wording in the select, `summary` the one for a decision already made. The order
 * of the keys is the order of the options.
 */
const DECISIONS: Readonly<Record<string, { choice: string; summary: string }>> = {
  approve: { choice: 'Approve', summary: 'Approved' },
  defer: { choice: 'Defer (more information needed)', summary: 'Deferred' },
  decline: { choice: 'Decline', summary: 'Declined' },
};
export const DECISION_OPTIONS = Object.entries(DECISIONS).map(([value, { choice }]) => ({
  value,
  label: choice,
}));

/** What the forms of all steps collect; days are "YYYY-MM-DD", times those of a date-time field. */
export interface OverseasStepForm {
  notes: string;
  decision: string;
  priorityCategory: string;
  fundingSource: string;
  estimatedCost: string | number;
  approvedCost: string | number;
  currency: string;
  coordinatorUserId: string;
  passportReady: boolean;
  visaStatus: string;
  escortName: string;
  accommodation: string;
  travelDate: string;
  returnDate: string;
  departedAt: string;
  returnedAt: string;
}

/** A step begins with what the case already knows; decisions and dates of travel begin empty. */
export function overseasFormOf(step: string, saved: OverseasCase): OverseasStepForm {
  // Gives the saved value only on the step the field belongs to: on `coordinate`, `of('fund',
  // 'currency')` is empty even if the case has a currency.
  const of = (on: string, name: string) => (step === on ? asText(saved[name]) : '');
  return {
    notes: '',
    decision: '',
    priorityCategory: '',
    fundingSource: of('fund', 'fundingSource'),
    estimatedCost: of('fund', 'estimatedCost'),
    approvedCost: of('fund', 'approvedCost'),
    currency: of('fund', 'currency'),
    coordinatorUserId: of('coordinate', 'coordinatorUserId'),
    passportReady: step === 'coordinate' && saved.passportReady === true,
    visaStatus: of('coordinate', 'visaStatus'),
    escortName: of('coordinate', 'escortName'),
    accommodation: of('coordinate', 'accommodation'),
    travelDate: of('coordinate', 'travelDate').slice(0, 10),
    returnDate: of('coordinate', 'returnDate').slice(0, 10),
    departedAt: '',
    returnedAt: '',
  };
}

/**
 * Blank passes because costs are optional, and so does 0. Text that is no number falls back to -1
 * and fails.
 */
const isCost = (value: unknown) => isBlank(value) || (asNumber(value) ?? -1) >= 0;

/**
 * An empty text means the step may be saved. `return` has no entry and so always passes; doubts
 * about its day are left to `returnQuestion`.
 */
const CHECKS: Readonly<Record<string, (form: OverseasStepForm, saved: OverseasCase) => string>> = {
  decide: ({ decision, notes }) => {
    if (!decision) return 'Choose the decision.';
    if (decision === 'approve' || !isBlank(notes)) return '';
    return decision === 'decline'
      ? 'Give the reason for declining.'
      : 'Say what the committee needs before it decides.';
  },
  fund: ({ fundingSource, currency, estimatedCost, approvedCost }) => {
    if (!fundingSource) return 'Choose the funding source.';
    // Spaces around the code and small letters are accepted, since the payload evens them out: "
    // wst " is sent as "WST".
    if (!isBlank(currency) && !/^[a-z]{3}$/i.test(currency.trim()))
      return 'The currency is a 3-letter code (e.g. WST, FJD, NZD).';
    return isCost(estimatedCost) && isCost(approvedCost) ? '' : 'Costs must be positive numbers.';
  },
  // Days written as "YYYY-MM-DD" sort as text in the order of the calendar, so no parsing is
  // needed. The same day for both passes, and so does a missing one.
  coordinate: ({ travelDate, returnDate }) =>
    travelDate && returnDate && returnDate < travelDate ? 'The return date is before the travel date.' : '',
  // Whether somebody may leave follows from what was recorded before.
  depart: (_form, { coordinatorUserId, passportReady, visaStatus = '' }) => {
    // The first gap found is the one reported: coordinator, then passport, then visa. A case
    // without a visa status passes, as only `applied` and `refused` hold the patient back.
    if (!coordinatorUserId) return 'Assign the coordinator before the patient travels.';
    if (!passportReady) return 'Record that the passport is ready before the patient travels.';
    return ['applied', 'refused'].includes(visaStatus) ? 'The visa is not granted yet.' : '';
  },
};

/** The first thing that keeps a step from being saved, or an empty text. */
export const validateOverseasStep = (step: string, form: OverseasStepForm, saved: OverseasCase): string =>
  CHECKS[step]?.(form, saved) ?? '';

/** What nothing could correct later, where a day of return looks like a slip. */
export function returnQuestion(
  { returnedAt }: OverseasStepForm,
  { departedAt }: OverseasCase,
  now = timeNow().getTime(),
): string | undefined {
  const back = parseMoment(returnedAt);
  const left = parseMoment(departedAt as DateValue);
  if (!back) return undefined;
  if (left && back < left) return `Left on ${formatDay(left)}, back on ${formatDay(back)}?`;
  // 600,000 ms leave ten minutes for clocks that differ: at 12:00 a return at 12:10 passes without
  // a question, and one at 12:11 is asked about.
  return back.getTime() > now + 600_000 ? `Back on ${formatDay(back)}, which is still to come?` : undefined;
}

/**
 * A field added to a step's form must be named here as well, or it is collected but not sent.
 * `notes` is missing because the payload adds it to every step.
 */
const FIELDS: Readonly<Record<string, readonly (keyof OverseasStepForm)[]>> = {
  decide: ['decision', 'priorityCategory'],
  fund: ['fundingSource', 'estimatedCost', 'approvedCost', 'currency'],
  coordinate: [
    'coordinatorUserId',
    'visaStatus',
    'escortName',
    'accommodation',
    'travelDate',
    'returnDate',
    'passportReady',
  ],
  depart: ['departedAt'],
  return: ['returnedAt'],
};

/**
 * These get trimmed text that is not empty; `Number('')` would otherwise turn a blank cost into 0.
 */
const SENT: Partial<Record<keyof OverseasStepForm, (value: string) => unknown>> = {
  estimatedCost: Number,
  approvedCost: Number,
  currency: value => value.toUpperCase(),
  // A day abroad is a day everywhere: no time zone may move it.
  travelDate: day => `${day}T00:00:00.000Z`,
  returnDate: day => `${day}T00:00:00.000Z`,
  // A date-time without a zone is read in the zone of this computer: 09:05 on 5 April at UTC+13 is
  // sent as 20:05 on 4 April, universal time.
  departedAt: local => new Date(local).toISOString(),
  returnedAt: local => new Date(local).toISOString(),
};

/** What a step sends: what was filled in, and `null` for what the case held and somebody has emptied. */
export function buildOverseasStepPayload(
  step: string,
  form: OverseasStepForm,
  before?: OverseasStepForm,
): Fields {
  const names: (keyof OverseasStepForm)[] = ['notes', ...(FIELDS[step] ?? [])];
  return Object.fromEntries(
    names.flatMap((name): [string, unknown][] => {
      const value = form[name];
      // Sent even when `false`, so that unticking the box can take back an earlier yes.
      if (typeof value === 'boolean') return [[name, value]];
      const text = asText(value).trim();
      // `??` keeps a converted 0, which `||` would replace with the text "0". Fields without a
      // converter go as trimmed text.
      if (text) return [[name, SENT[name]?.(text) ?? text]];
      // An accommodation that was filled before and is blank now goes as `null`; one that was
      // blank all along is left out.
      return before?.[name] ? [[name, null]] : [];
    }),
  );
}

const money = new Intl.NumberFormat('en-GB', { maximumFractionDigits: 2 });

export const amountText = (value: unknown, currency: unknown): string => {
  const amount = asNumber(value);
  // 1234.5 with "WST" gives "1,234.5 WST", and without a currency just the number. An amount of 0
  // is shown; only a missing one gives an empty text.
  return amount === undefined ? '' : [money.format(amount), asText(currency)].filter(Boolean).join(' ');
};

const day = (value: unknown) => (value ? formatDay(value as DateValue) : '');
/** Planned days are stored as midnight of universal time. */
const plannedDay = (value: unknown) => day(dateOnly(value as DateValue));
/**
 * Leaves the word out with its text, so no lone "approved" or "visa" is left behind.
 */
const after = (word: string, text: string) => (text ? `${word} ${text}` : '');

/** What is known of a case, in the order of its stages. */
export function overseasSummaryRows(found: OverseasCase): [label: string, text: string][] {
  const { currency, coordinatorUserId, coordinatorName, passportReady, visaStatus } = found;
  // "passport not ready" is worth saying only once somebody coordinates the case; before that, an
  // unset flag just means that nobody has looked.
  const hasCoordinator = Boolean(coordinatorUserId || coordinatorName);
  // A known status is put in small letters because it follows the word "visa"; an unknown code is
  // shown as it came.
  const visa =
    visaStatus &&
    (VISA_STATUSES.has(visaStatus) ? VISA_STATUSES.label(visaStatus).toLowerCase() : visaStatus);
  const rows: [string, string][] = [
    ['Destination', dotted(found.destination, found.destinationCountry)],
    [
      'Committee',
      dotted(
        DECISIONS[asText(found.committeeDecision)]?.summary,
        found.priorityCategory,
        day(found.committeeDecidedAt),
        found.committeeNotes,
      ),
    ],
    [
      'Funding',
      dotted(
        OVERSEAS_FUNDING_SOURCES.label(found.fundingSource),
        after('approved', amountText(found.approvedCost, currency)),
        after('estimated', amountText(found.estimatedCost, currency)),
      ),
    ],
    ['Coordinator', asText(coordinatorName)],
    [
      'Documents',
      dotted(
        passportReady ? 'passport ready' : hasCoordinator && 'passport not ready',
        after('visa', asText(visa)),
      ),
    ],
    ['Escort', asText(found.escortName)],
    [
      'Travel',
      dotted(
        after('out', plannedDay(found.travelDate)),
        after('back', plannedDay(found.returnDate)),
        found.accommodation,
      ),
    ],
    ['Left', day(found.departedAt)],
    ['Back', dotted(day(found.returnedAt), found.returnNotes)],
  ];
  return rows.filter(([, text]) => text !== '');
}

/** Who can look after a case: doctors with an account, and whoever does it now. */
export function coordinatorOptions(
  doctors: readonly Pick<StaffMember, 'userId' | 'name'>[],
  saved: OverseasCase,
) {
  const options = doctors.flatMap(({ userId: value, name: label }) =>
    value && label ? [{ value, label }] : [],
  );
  const { coordinatorUserId: own, coordinatorName } = saved;
  // Whoever has the case now is put first if the doctors do not include them, as while the list is
  // still loading; without this the select would have no option for its own value.
  return own && !options.some(each => each.value === own)
    ? [{ value: own, label: coordinatorName || 'Current coordinator' }, ...options]
    : options;
}
