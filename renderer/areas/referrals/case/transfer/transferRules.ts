/*
 * Holds the rules of an emergency transfer apart from the screen. `transferToForm` turns the
 * server's record into editable text and local times, `buildTransferPayload` turns the form back
 * into trimmed text and ISO times, and `changedFields` reduces two such payloads to their
 * difference. Further functions check a form, put a transfer into words and decide from status and
 * facility who may record what. Nothing here keeps state or changes its arguments.
 */
import { hoursAndMinutes } from '#core/display/lengths';
import { asText, type Fields, firstOf, isRecord } from '#core/kit/answers';
import { type DateValue, formatDateTime, localMoment, parseMoment, timeNow } from '#core/kit/dates';
import type { RecordPart } from '#ui/dialogs/meanwhileRules';
import type { ReferralTransfer } from '../../services/referral';
import { dotted, joinedWith } from '../../shared/joinedText';
import {
  ARRIVAL_CONDITIONS,
  CALL_AHEAD_OUTCOMES,
  STABILISATION_CHECKS,
  TRANSPORT_MODES,
} from '../../vocabulary';

/**
 * A name added here joins the form type, the reading and the payload at once; showing it in the
 * summary takes a row of its own.
 */
const TEXTS = [
  'callAheadContactName',
  'callAheadContactRole',
  'callAheadPhone',
  'acceptingClinician',
  'callAheadOutcome',
  'callAheadNotes',
  'triageCategory',
  'transportMode',
  'transportProvider',
  'vehicle',
  'escortName',
  'escortCadre',
] as const;
/**
 * The order matters: `validateTransfer` takes the moments apart by position as call, departure and
 * ETA.
 */
const TIMES = ['callAheadAt', 'departedAt', 'etaAt'] as const;

/** A medicine given before the patient left; `at` is that of a date-time field. */
export interface TransferDrug {
  name: string;
  dose?: string;
  route?: string;
  at?: string;
}

/** The transfer as it is edited: every time is local, "YYYY-MM-DDTHH:MM". */
export type TransferForm = Partial<Record<(typeof TEXTS)[number] | (typeof TIMES)[number], string>> & {
  stabilisation: Record<string, boolean>;
  drugsGiven: TransferDrug[];
};

/**
 * One shared object for all blank forms, so an edit has to copy it and not write into it.
 */
export const EMPTY_TRANSFER: TransferForm = { stabilisation: {}, drugsGiven: [] };

/**
 * A date-time without a zone is read as local time: two hours ahead of UTC, "T10:00" becomes
 * "T08:00:00.000Z". An empty or unreadable text makes `toISOString` throw, so callers check for a
 * value first.
 */
export const isoOf = (local: string): string => new Date(local).toISOString();

/** With `clear` an emptied field is erased on the server; without, it is left as it is. */
export function buildTransferPayload(
  form: TransferForm,
  { clear = false }: { clear?: boolean } = {},
): Fields {
  // Text of nothing but spaces counts as empty and becomes null.
  const texts = TEXTS.map(name => [name, asText(form[name]).trim() || null]);
  const times = TIMES.map(name => [name, form[name] ? isoOf(form[name]) : null]);
  const given = [...texts, ...times].filter(([, value]) => clear || value !== null);
  // Unticked checks are left out rather than sent as false.
  const ticked = STABILISATION_CHECKS.codes.filter(check => form.stabilisation[check]);
  // A row without a name is dropped, even if it has a dose or a time.
  const drugsGiven = form.drugsGiven
    .filter(({ name }) => name.trim())
    .map(({ name, dose, route, at }) => ({
      name: name.trim(),
      ...(dose && { dose }),
      ...(route && { route }),
      ...(at && { at: isoOf(at) }),
    }));
  // With `clear` the checks and the drugs are present even when empty, as {} and [], so that
  // removing the last one shows up as a change. Without it, empty ones are left out.
  return {
    ...Object.fromEntries(given),
    ...((clear || ticked.length > 0) && {
      stabilisation: Object.fromEntries(ticked.map(check => [check, true])),
    }),
    ...((clear || drugsGiven.length > 0) && { drugsGiven }),
  };
}

/** What somebody changed and nothing else: the other facility may have written the rest meanwhile. */
export const changedFields = (before: Fields, after: Fields): Fields =>
  Object.fromEntries(
    Object.entries(after).filter(
      ([name, value]) => JSON.stringify(value) !== JSON.stringify(before[name] ?? null),
    ),
  );

/**
 * Missing texts become empty, and the checks and drugs are copied, so editing the form cannot
 * reach into the loaded record.
 */
export function transferToForm(transfer: ReferralTransfer | null | undefined): TransferForm {
  if (!transfer) return EMPTY_TRANSFER;
  const texts = TEXTS.map(name => [name, asText(transfer[name])]);
  const times = TIMES.map(name => [name, localMoment(transfer[name] as DateValue)]);
  return {
    ...Object.fromEntries([...texts, ...times]),
    stabilisation: { ...transfer.stabilisation },
    drugsGiven: (transfer.drugsGiven ?? []).map(each => ({
      ...each,
      name: asText(each.name),
      at: localMoment(each.at as DateValue),
    })),
  };
}

/**
 * Ten minutes in milliseconds, the leeway for clocks that differ: at 12:00 a call noted for 12:10
 * passes and one for 12:11 is refused.
 */
const AHEAD = 10 * 60_000;

/** The first thing that is wrong, or an empty text. */
export function validateTransfer(form: Partial<TransferForm>, now: number = timeNow().getTime()): string {
  // A blank time gives no moment, and the checks that need it are skipped.
  const momentOf = (name: (typeof TIMES)[number]) => parseMoment(form[name])?.getTime();
  const [called, left, expected] = TIMES.map(momentOf);
  if (called && called > now + AHEAD) return 'The call cannot be in the future.';
  if (left && left > now + AHEAD) return 'Departure cannot be in the future.';
  // An ETA equal to the departure passes, and without a departure the ETA is not checked.
  if (left && expected && expected < left) return 'The ETA is before the departure.';
  return '';
}

/** "in 2 h 5 min", "due now", "45 min late" */
export function formatEtaRelative(eta: DateValue, now: DateValue = timeNow()): string {
  const [expected, moment] = [parseMoment(eta), parseMoment(now)];
  if (!expected || !moment) return '';
  // Positive means still to come: 125 minutes ahead reads "in 2 h 5 min", and -45 reads "45 min
  // late".
  const minutes = Math.round((expected.getTime() - moment.getTime()) / 60_000);
  const length = Math.abs(minutes);
  // Covers two minutes either side of the expected time, after rounding.
  if (length < 3) return 'due now';
  const text = hoursAndMinutes(length);
  return minutes > 0 ? `in ${text}` : `${text} late`;
}

/**
 * An empty value gives no brackets, so a missing role does not leave "()" in the line.
 */
const bracketed = (value: unknown) => (asText(value) ? `(${asText(value)})` : '');
const at = (value: unknown) => (value ? formatDateTime(value as DateValue) : '');

/**
 * The checks are listed in the order of the vocabulary, not in that of ticking.
 */
const checksText = (done: Readonly<Record<string, unknown>>) =>
  STABILISATION_CHECKS.codes
    .filter(check => done[check])
    .map(STABILISATION_CHECKS.label)
    .join(', ');
const drugsText = (drugs: readonly Fields[]) =>
  drugs.map(each => joinedWith(' ', each.name, each.dose, each.route, at(each.at))).join('; ');

/** What a colleague may have changed too, in words. */
export const TRANSFER_PARTS: readonly RecordPart<TransferForm>[] = [
  {
    label: 'Outcome of the call',
    fields: ['callAheadOutcome'],
    // Codes are put into words, so that whoever chooses between two versions reads labels.
    text: form => CALL_AHEAD_OUTCOMES.label(form.callAheadOutcome),
  },
  { label: 'Mode', fields: ['transportMode'], text: form => TRANSPORT_MODES.label(form.transportMode) },
  { label: 'Before transfer', fields: ['stabilisation'], text: form => checksText(form.stabilisation) },
  {
    label: 'Drugs given before transfer',
    fields: ['drugsGiven'],
    // The copy gives each drug a plain object type, which the general field record accepts where
    // the interface would not.
    text: form => drugsText(form.drugsGiven.map(drug => ({ ...drug }))),
  },
  { label: 'ETA', fields: ['etaAt'] },
];

/** What is known of a transfer, in the order in which it happens. */
export function transferSummaryRows(transfer: ReferralTransfer): [label: string, text: string][] {
  const { stabilisation = {}, drugsGiven = [], reservedBed } = transfer;
  const outcome = CALL_AHEAD_OUTCOMES.label(transfer.callAheadOutcome).toLowerCase();
  const called = at(transfer.callAheadAt);
  // The bed may come without details; the number is read only from a record.
  const number = isRecord(reservedBed) ? asText(reservedBed.bedNumber) : '';
  const rows: [string, string][] = [
    ['Triage', asText(transfer.triageCategory)],
    [
      'Call-ahead',
      joinedWith(
        ' ',
        transfer.callAheadContactName,
        bracketed(transfer.callAheadContactRole),
        transfer.callAheadPhone,
        called && `at ${called}`,
        outcome && `— ${outcome}`,
      ),
    ],
    ['Accepting clinician', asText(transfer.acceptingClinician)],
    ['Call notes', asText(transfer.callAheadNotes)],
    ['Before transfer', checksText(stabilisation)],
    ['Drugs given', drugsText(drugsGiven)],
    [
      'Transport',
      dotted(TRANSPORT_MODES.label(transfer.transportMode), transfer.transportProvider, transfer.vehicle),
    ],
    ['Escort', joinedWith(' ', transfer.escortName, bracketed(transfer.escortCadre))],
    ['Left', at(transfer.departedAt)],
    ['ETA', at(transfer.etaAt)],
    ['Bed held', dotted(reservedBed?.wardName, number && `bed ${number}`)],
    [
      'Arrived',
      dotted(at(transfer.arrivedAt), ARRIVAL_CONDITIONS.label(transfer.conditionOnArrival).toLowerCase()),
    ],
    ['Arrival notes', asText(transfer.arrivalNotes)],
  ];
  // Rows without text are dropped, so an empty transfer gives an empty list and the section can
  // show its hint instead.
  return rows.filter(([, text]) => text !== '');
}

/** Nobody may arrange the way of somebody who is there already, or does not come. */
export const TRAVELLING: readonly string[] = [
  'pending',
  'sent',
  'received',
  'seen',
  'delegated',
  'info_requested',
  'accepted',
  'scheduled',
];
/**
 * The arrival is barred by this list rather than allowed by one: it can still be recorded or
 * corrected after the travelling statuses are over.
 */
const NOT_COMING = ['declined', 'cancelled', 'redirected', 'expired'];

interface TransferSides {
  status?: string;
  channel?: string;
  priority?: string;
  tag?: string;
  referredFromFacility?: string;
  referredToFacility?: string;
}

/** What each side records: the sender the way, the receiver the bed and the arrival. */
export function transferRights(referral: TransferSides, facilityId: string | null | undefined) {
  const { status = '', channel, referredFromFacility, referredToFacility } = referral;
  // Without a facility, two missing ids would be equal and grant rights; the check on `facilityId`
  // prevents that here and for the receiver. An external referral has no receiver within the
  // system, so nobody gets the bed or arrival steps for it.
  const sends = Boolean(facilityId) && referredFromFacility === facilityId;
  const receives = Boolean(facilityId) && channel !== 'external' && referredToFacility === facilityId;
  const travels = TRAVELLING.includes(status);
  return {
    sends,
    mayDescribe: sends && travels,
    mayHoldBed: receives && travels,
    mayRecordArrival: receives && !NOT_COMING.includes(status),
  };
}

/**
 * Either sign is enough: a referral tagged as an emergency transfer counts whatever its priority.
 */
export const isEmergency = ({ priority, tag }: TransferSides): boolean =>
  priority === 'emergency' || tag === 'emergency_transfer';

/**
 * The order of the arguments is the order of preference, and the present moment stands in when
 * none has a value.
 */
export const firstTime = (...values: unknown[]): string =>
  localMoment((firstOf(...(values as string[])) as DateValue) ?? timeNow());
