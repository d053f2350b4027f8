/*
 * Checks the rules behind a referral case without drawing any of it: actions, timeline wording,
 * replies, transfers, overseas steps, papers and appointment times. The validators are asked for
 * their message, where an empty string means valid, and the payload builders for exactly what
 * would be sent. Dates are written either without an offset, to be read in the machine's own zone,
 * or in UTC, so the expectations hold wherever the tests run.
 */
import { expect, test } from 'vitest';
import { today } from '#core/kit/dates';
import { appointmentText } from '../shared/appointmentText';
import { buildCounterReferralPayload, validateCounterReferral } from '../shared/counterReferralRules';
import {
  buildReferralActionPayload,
  REFERRAL_ACTIONS,
  type ReferralActionForm,
  validateReferralAction,
} from '../shared/referralActions';
import { describeReferralEvent, EVENT_TITLES } from '../shared/referralEvents';
import { formatSlaClock } from '../shared/slaClock';
import { fhirFileName, referralDocumentFileName, referralDocumentKinds } from './documents/documentRules';
import {
  buildOverseasStepPayload,
  overseasFormOf,
  overseasSummaryRows,
  returnQuestion,
  validateOverseasStep,
} from './overseas/overseasRules';
import {
  buildTransferPayload,
  changedFields,
  EMPTY_TRANSFER,
  formatEtaRelative,
  transferRights,
  transferToForm,
  validateTransfer,
} from './transfer/transferRules';

/**
 * Gives a UTC date. Two days ahead is the smallest distance that is in the future everywhere:
 * local time runs up to 14 hours ahead of UTC, so tomorrow's UTC date may already be today's local
 * one.
 */
const dayFromNow = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString().slice(0, 10);

// Each row is action, form and expected message. A note of two spaces counts as empty, the scheme
// of a link may be in capitals, and an action nobody knows is refused instead of let through.
test.each<[string, ReferralActionForm, string]>([
  ['decline', { reasonCode: 'other', notes: '  ' }, 'Explain the reason in the note.'],
  ['decline', {}, 'Choose a reason.'],
  [
    'give_advice',
    { notes: 'Rest', teleconsultLink: 'meet.example' },
    'The consultation link must start with http:// or https://.',
  ],
  ['give_advice', { notes: 'Rest', teleconsultLink: 'HTTPS://meet.example' }, ''],
  ['give_advice', {}, 'Write the advice for the referring clinician.'],
  ['cancel', {}, 'Give the reason for cancelling.'],
  ['record_outcome', { outcomeCode: 'other' }, 'Describe the outcome in the note.'],
  ['complete', {}, 'Write the findings, the final diagnosis or the follow-up plan.'],
  ['accept', {}, ''],
  ['fly', {}, 'Unknown action.'],
])('%s with %o: "%s"', (action, form, message) => {
  expect(validateReferralAction(action, form)).toBe(message);
});

test('an action sends what was entered, with times that hold everywhere', () => {
  // Has no offset, so it means local time. The expected value goes through the same conversion
  // instead of a fixed UTC string, which would hold in one zone only.
  const scheduledAt = '2026-04-05T09:05';
  expect(buildReferralActionPayload('accept', { notes: ' ok ', assigneeId: '', scheduledAt })).toEqual({
    action: 'accept',
    notes: 'ok',
    scheduledAt: new Date(scheduledAt).toISOString(),
  });
  // The author's name is in the form but must not be in the payload.
  const reply = { finalDiagnosis: 'Hernia', returnForFollowUp: true, authorName: 'Dr Ravu' };
  expect(buildReferralActionPayload('complete', { counterReferral: reply }).counterReferral).toEqual({
    finalDiagnosis: 'Hernia',
    returnForFollowUp: true,
  });
});

test('every action has its words in the timeline', () => {
  // Lists the actions without a title, so a failure names the ones to add to `EVENT_TITLES`.
  expect(Object.keys(REFERRAL_ACTIONS).filter(action => !EVENT_TITLES[action])).toEqual([]);
});

// Codes in the metadata come out as words, and missing metadata gives an empty detail instead of
// an error. A decision that is not known, as "x" in the last row, still reads "decided".
test.each([
  [{ action: 'request_info', metadata: { question: 'Since when?' } }, '“Since when?”'],
  [{ action: 'decline', metadata: { reasonCode: 'no_capacity' } }, 'No bed or no appointment in time'],
  [{ action: 'redirect', metadata: { toReferralNumber: 'REF-9' } }, 'as REF-9'],
  [{ action: 'triage_overdue', metadata: { level: 2 } }, 'escalated to Super Admin'],
  [{ action: 'triage_overdue' }, ''],
  [
    { action: 'record_outcome', metadata: { outcomeCode: 'treated', outcomeSource: 'phone' } },
    'Treated · Call with the facility',
  ],
  [{ action: 'arrive', metadata: { source: 'front_desk_card' } }, 'registered (front desk card)'],
  [{ action: 'documents_emailed' }, 'to the patient'],
  [{ action: 'overseas_step', metadata: { step: 'decide', decision: 'x' } }, 'decided'],
])('the detail of %o', (event, detail) => {
  expect(describeReferralEvent(event).detail).toBe(detail);
});

test('an unknown event shows what it led to, and an approval that it waits', () => {
  // The title falls back in steps: an unknown action shows the label of the status it led to and,
  // without a status, its own raw name.
  expect(describeReferralEvent({ action: 'x', toStatus: 'in_care' }).title).toBe('In care');
  expect(describeReferralEvent({ action: 'x' }).title).toBe('x');
  expect(describeReferralEvent({ action: 'created', toStatus: 'pending_share_approval' }).title).toBe(
    'Referral created — waiting for sharing approval',
  );
});

test('the day somebody was seen is a day of this place', () => {
  const seen = { findings: 'Well', seenAt: today() };
  expect(validateCounterReferral(seen)).toBe('');
  expect(validateCounterReferral({ ...seen, seenAt: dayFromNow(2) })).toContain('cannot be in the future');
  expect(validateCounterReferral({ ...seen, returnForFollowUp: true })).toContain('Write the follow-up plan');
  // A blank diagnosis and an unticked follow-up are left out, so what remains equals the two
  // fields that were filled in.
  expect(buildCounterReferralPayload({ ...seen, finalDiagnosis: ' ', returnForFollowUp: false })).toEqual(
    seen,
  );
});

test('a transfer: emptied fields are erased, impossible times refused', () => {
  // With `clear`, emptied fields are sent as null, or as an empty object or list, so that stored
  // values are erased. Without it they are left out, as the next check shows; the drug there has a
  // dose but a blank name, so its row is dropped too.
  const cleared = buildTransferPayload(EMPTY_TRANSFER, { clear: true });
  expect(cleared).toMatchObject({ callAheadNotes: null, etaAt: null, stabilisation: {}, drugsGiven: [] });
  expect(buildTransferPayload({ ...EMPTY_TRANSFER, drugsGiven: [{ name: ' ', dose: '1 g' }] })).toEqual({});
  const known = { etaAt: '2026-04-05T09:05:00.000Z', stabilisation: { airway: true }, vehicle: 'Boat 2' };
  // There and back: a saved transfer turned into a form and sent again must come out unchanged,
  // including the UTC time that the form holds differently.
  expect(buildTransferPayload(transferToForm(known))).toEqual(known);
  // Both sides are built with `clear`, so that the emptied vehicle is null in the second and shows
  // up as a difference. Comparing them leaves just the two fields that were touched.
  const [before, after] = [known, { ...known, vehicle: '', escortName: 'Ila Varo' }].map(each =>
    buildTransferPayload(transferToForm(each), { clear: true }),
  );
  expect(changedFields(before!, after!)).toEqual({ vehicle: null, escortName: 'Ila Varo' });

  // Read as local time, like the form values below. A call noted 9 minutes ahead passes and one 11
  // minutes ahead does not, which leaves room for clocks that disagree slightly.
  const now = Date.parse('2026-04-05T12:00:00');
  expect(validateTransfer({ callAheadAt: '2026-04-05T12:09' }, now)).toBe('');
  expect(validateTransfer({ callAheadAt: '2026-04-05T12:11' }, now)).toBe(
    'The call cannot be in the future.',
  );
  expect(validateTransfer({ departedAt: '2026-04-05T11:00', etaAt: '2026-04-05T10:59' }, now)).toBe(
    'The ETA is before the departure.',
  );
});

test.each([
  [2, 'due now'],
  [125, 'in 2 h 5 min'],
  [120, 'in 2 h'],
  [-45, '45 min late'],
])('%d minutes from now', (minutes, text) => {
  // One `now` serves both the time and the comparison, so no minute can tick over in between. 125
  // minutes is 2 h 5 min, while 120 drops the empty minutes.
  const now = new Date();
  expect(formatEtaRelative(new Date(now.getTime() + minutes * 60_000), now)).toBe(text);
  // The same distance on the other side of now: a deadline 125 minutes ago reads as late.
  if (minutes === 125) expect(formatSlaClock(now.getTime() - minutes * 60_000, now)).toBe('2 h 5 min late');
});

test('the sender describes the way, the receiver holds the bed, and nobody outside does either', () => {
  // Facility "a" sends and "b" receives. The external channel takes the receiver's rights away
  // even from "b".
  const way = { status: 'accepted', referredFromFacility: 'a', referredToFacility: 'b' };
  expect(transferRights(way, 'a')).toMatchObject({ mayDescribe: true, mayHoldBed: false });
  expect(transferRights(way, 'b')).toMatchObject({ mayDescribe: false, mayHoldBed: true });
  expect(transferRights({ ...way, channel: 'external' }, 'b')).toMatchObject({
    mayHoldBed: false,
    mayRecordArrival: false,
  });
});

test('overseas steps look at the form, and the departure at what was recorded before', () => {
  const blank = overseasFormOf('decide', {});
  // The third argument stands for what is already recorded, the second for what is typed now.
  const check = (step: string, more: object, saved = {}) =>
    validateOverseasStep(step, { ...blank, ...more }, saved);
  expect(check('decide', { decision: 'decline' })).toBe('Give the reason for declining.');
  expect(check('decide', { decision: 'approve' })).toBe('');
  expect(check('fund', { fundingSource: 'self', currency: 'WS' })).toContain('3-letter code');
  expect(check('fund', { fundingSource: 'self', approvedCost: -5 })).toBe('Costs must be positive numbers.');
  // Zero is a valid cost and must not be taken for a missing one; the currency may be typed in
  // small letters.
  expect(check('fund', { fundingSource: 'self', approvedCost: 0, currency: 'wst' })).toBe('');
  const ready = { coordinatorUserId: 'u', passportReady: true, visaStatus: 'granted' };
  expect(check('depart', {}, ready)).toBe('');
  // The form says granted but the record says applied, and the record wins: a departure is judged
  // by what was saved before it.
  expect(check('depart', { visaStatus: 'granted' }, { ...ready, visaStatus: 'applied' })).toBe(
    'The visa is not granted yet.',
  );
  // The currency is put in capitals and the typed "0" is sent as the number 0.
  expect(buildOverseasStepPayload('fund', { ...blank, currency: 'wst', approvedCost: '0' })).toEqual({
    currency: 'WST',
    approvedCost: 0,
  });
  // A day without a time is sent as midnight UTC. The untouched passport box goes along as false,
  // while other blank fields are left out.
  expect(buildOverseasStepPayload('coordinate', { ...blank, travelDate: '2026-04-05' })).toEqual({
    travelDate: '2026-04-05T00:00:00.000Z',
    passportReady: false,
  });
  // The earlier form is what tells an emptied field from one never filled: the travel date was
  // there before, so it is sent as null. The coordinator is sent again although unchanged.
  const before = overseasFormOf('coordinate', {
    coordinatorUserId: 'u1',
    travelDate: '2026-04-05T00:00:00Z',
  });
  expect(
    buildOverseasStepPayload('coordinate', { ...before, travelDate: '', escortName: 'Ada' }, before),
  ).toEqual({
    coordinatorUserId: 'u1',
    travelDate: null,
    escortName: 'Ada',
    passportReady: false,
  });
  expect(overseasSummaryRows({ fundingSource: 'self', approvedCost: 40000, currency: 'AUD' })).toEqual([
    ['Funding', 'Patient / family · approved 40,000 AUD'],
  ]);
});

test('papers follow from where a referral goes and stands', () => {
  const kinds = (more: object) =>
    referralDocumentKinds({ status: 'accepted', ...more }).map(each => each.kind);
  expect(kinds({ status: 'pending_share_approval' })).toEqual([]);
  // An internal referral offers no history even when it has a packet.
  expect(kinds({ pathway: 'internal', currentPacketId: 'x' })).toEqual(['letter']);
  expect(kinds({ channel: 'external', currentPacketId: 'x' })).toEqual([
    'letter',
    'history',
    'counter-referral',
  ]);
  // A run of characters that do not belong in a file name becomes one underscore; hyphens stay.
  expect(referralDocumentFileName('letter', 'REF/2025 001', 'patient')).toBe(
    'referral-letter-REF_2025_001-patient-copy.pdf',
  );
  expect(fhirFileName({ _id: 'r1' })).toBe('referral-r1.fhir.json');
});

test.each([
  ['before they left', '2026-12-01T09:00', 'Left on 11 Dec 2026, back on 1 Dec 2026?'],
  ['tomorrow', '2026-12-21T09:00', 'Back on 21 Dec 2026, which is still to come?'],
  ['today', '2026-12-20T09:00', undefined],
])('a return %s is asked about where nothing could correct it', (_, returnedAt, question) => {
  const form = { ...overseasFormOf('return', {}), returnedAt };
  // Ten in the morning on 20 December, as local time. A return at 09:00 that day is past and
  // raises no question, 21 December is still ahead, and 1 December lies before the departure on
  // the 11th.
  const now = new Date('2026-12-20T10:00').getTime();
  expect(returnQuestion(form, { departedAt: '2026-12-11T08:00' }, now)).toBe(question);
});

test('an appointment in another time zone is told by the clock of the place that the patient goes to', () => {
  // Chosen so that the day changes: the Chatham Islands are 13 h 45 min ahead of UTC in January,
  // which makes 23:30 on the 11th into 13:15 on the 12th.
  const scheduledAt = '2027-01-11T23:30:00.000Z';
  const { timeZone } = Intl.DateTimeFormat().resolvedOptions();
  expect(appointmentText({ scheduledAt, scheduledZone: timeZone })).toBe(appointmentText({ scheduledAt }));
  expect(appointmentText({ scheduledAt, scheduledZone: 'Pacific/Chatham' })).toMatch(/^12 Jan 2027, 13:15/);
  // `Intl` throws on a zone name it does not know, so the text has to fall back to the local clock
  // and say so.
  expect(appointmentText({ scheduledAt, scheduledZone: 'Nowhere' })).toMatch(/by this computer's clock$/);
  expect(appointmentText({})).toBe('');
});
