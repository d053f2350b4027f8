/*
 * Checks the pure rules behind the composer: which steps appear, what each step demands, what the
 * request body contains, and how destinations and refusals are worded. Two small builders, one for
 * drafts and one for destination entries, supply valid defaults, and each case overrides just what
 * it is about. No rendering or network is involved.
 */
import { expect, test } from 'vitest';
import type { DestinationEntry } from '../services/destinations';
import { destinationStatus, destinationSubline, isMeant, routeNote } from './destinationRules';
import {
  buildReferralPayload,
  type ReferralDraft,
  referralCreateErrorMessage,
  validateReferralStep,
  visibleComposerSteps,
  vitalsSnapshot,
  vitalsSummaryLine,
} from './referralDraft';

/**
 * The defaults pass the reason and destination steps for mode "facility", so a message in a case
 * comes from its override. The spaces around "Hernia" are there to show the trimming in the body.
 */
const draft = (more: Partial<ReferralDraft>): ReferralDraft => ({
  patientId: 'p1',
  mode: 'facility',
  reasonForReferral: ' Hernia ',
  referralDate: '2026-04-05',
  facility: { id: 'f1', name: 'Coral Bay' },
  departmentId: 'd1',
  ...more,
});

// The rows cover both conditions of the transfer step: an emergency inside the facility has none,
// and neither has an urgent referral elsewhere.
test.each([
  ['internal', 'emergency', 'reason destination review'],
  ['facility', 'urgent', 'reason destination share review'],
  ['outside', 'emergency', 'reason destination share transfer review'],
] as const)('a referral to "%s", %s, takes its own steps', (mode, priority, steps) => {
  expect(
    visibleComposerSteps(mode, priority)
      .map(each => each.key)
      .join(' '),
  ).toBe(steps);
});

// An empty message means the step may be left. The outside clinic without a department passes
// because that mode returns before the department check, and "review" passes even with an empty
// reason since it has no checks of its own.
test.each<[string, Partial<ReferralDraft>, string]>([
  ['reason', { reasonForReferral: ' ' }, 'Please enter the reason for referral.'],
  ['destination', { facility: undefined }, 'Please select a facility.'],
  [
    'destination',
    { facilityStatus: { kind: 'blocked', selectable: false, message: 'Not there.' } },
    'Not there.',
  ],
  ['destination', { route: { reasonRequired: true } }, 'This referral skips a level: choose the reason.'],
  [
    'destination',
    { mode: 'internal', referringToOwnDept: true },
    'You serve this department — choose the specific doctor who should take over.',
  ],
  [
    'destination',
    { mode: 'outside', outsideTyped: { name: 'Clinic', email: 'desk@clinic' } },
    'Check the facility’s email address.',
  ],
  ['destination', { mode: 'outside', outsideTyped: { name: 'Clinic' }, departmentId: undefined }, ''],
  [
    'share',
    { historyScope: { preset: 'full', includeSensitive: ['gbv'] } },
    'Record the patient’s explicit consent to share the sensitive information, or untick it.',
  ],
  [
    'share',
    { historyScope: { preset: 'custom', sections: ['safety_summary'] } },
    'Choose at least one section, or pick “Minimum”.',
  ],
  ['review', { reasonForReferral: '' }, ''],
])('step %s says what is missing: %o', (step, more, message) => {
  expect(validateReferralStep(step, draft(more))).toBe(message);
});

test('the body names the place as its kind of destination needs it', () => {
  const scope = { preset: 'recent', liveUpdates: true };
  // An empty consent object is enough to produce a full patientConsent with its defaults; an
  // undefined one would leave the key out.
  const network = buildReferralPayload(draft({ adviceOnly: true, historyScope: scope, consent: {} }));
  // A date without a time is parsed as UTC midnight, so the expected timestamp holds in any time
  // zone. The unset priority becomes "routine".
  expect(network).toEqual({
    patientId: 'p1',
    type: 'external',
    referralToFacility: 'f1',
    referralToDepartment: 'd1',
    requestType: 'advice',
    reasonForReferral: 'Hernia',
    referralDate: '2026-04-05T00:00:00.000Z',
    priority: 'routine',
    historyScope: scope,
    patientConsent: { referral: true, history: true, method: 'verbal' },
  });
  // The name has spaces to trim and the phone is empty, which the builder drops. The overseas flag
  // is no text and takes a separate way into the body.
  const outside = draft({
    mode: 'outside',
    outsideTyped: { name: ' Heart Centre ', phone: '', isOverseas: true },
  });
  expect(buildReferralPayload(outside)).toMatchObject({
    externalFacility: { name: 'Heart Centre', isOverseas: true },
  });
  // The bypass reason and the advice flag are set on purpose, as if left over from mode
  // "facility".
  const back = buildReferralPayload(
    draft({
      mode: 'return',
      returnTarget: { facilityId: 'f2', referralId: 'r1' },
      bypassReasonCode: 'nearer',
      adviceOnly: true,
    }),
  );
  expect(back).toMatchObject({ referralToFacility: 'f2', parentReferralId: 'r1' });
  // The keys themselves are checked, because toMatchObject above would accept extra ones.
  expect(Object.keys(back)).not.toContain('bypassReasonCode');
  expect(Object.keys(back)).not.toContain('requestType');
});

test('history stays here without the patient’s agreement', () => {
  const refused = draft({ historyScope: { preset: 'full' }, consent: { history: false } });
  const body = buildReferralPayload(refused);
  expect(body.historyScope).toBeUndefined();
  // The refusal itself is still sent, so the body records it although the scope is gone.
  expect(body.patientConsent).toMatchObject({ history: false });
});

test('vital signs go along with what was measured', () => {
  // A numeric string becomes a number, the empty temperature disappears instead of turning into 0,
  // and the time is passed on unparsed.
  const vitals = vitalsSnapshot({ heartRate: '88', temperature: '', systolicBP: 120, recordedAt: 'then' });
  expect(vitals).toEqual({ heartRate: 88, systolicBP: 120, recordedAt: 'then' });
  // Systolic pressure alone gives no BP part, so only the heart rate remains.
  expect(vitalsSummaryLine(vitals)).toBe('HR 88');
  expect(vitalsSummaryLine({})).toBeNull();
});

const place = (more: Partial<DestinationEntry>): DestinationEntry => ({ id: 'f', name: 'F', ...more });

test('a forbidden destination can be chosen as long as the rule is only recorded', () => {
  const blocked = place({ routing: { effect: 'block', message: 'Too high' } });
  expect(destinationStatus(blocked)).toMatchObject({ kind: 'blocked', selectable: true });
  // The same entry loses its selectability once the second argument says that rules are enforced;
  // its message stays.
  expect(destinationStatus(blocked, true)).toMatchObject({ selectable: false, message: 'Too high' });
  // The level's refusal comes before any advice.
  const small = place({ receivesReferrals: false, routing: { effect: 'warn' } });
  expect(destinationStatus(small, true).kind).toBe('blocked');
  // The route carries no enforcing flag, which counts as not enforced and adds the suffix.
  expect(routeNote({ effect: 'block', message: 'Too high', direction: 'up' })?.message).toBe(
    'Too high (not enforced yet — it will be recorded)',
  );
  expect(destinationSubline(place({ tier: 4, direction: 'up', distanceKm: 7.54 }))).toBe(
    'Level 4 · ↑ Higher level · 7.5 km',
  );
});

// The first two rows match through the specialty derived from the department, as neither has the
// wanted template code. The third matches by its template code, whatever its name suggests.
test.each([
  [{ name: 'ART Clinic', templateCode: 'ART' }, true],
  [{ name: 'Ward 7', specialtyCode: 'HIV_CARE' }, true],
  [{ name: 'Day Care Centre', templateCode: 'HIV_CARE' }, true],
  [{ name: 'Sexual Health Clinic', templateCode: 'STI' }, false],
  [{ name: 'Records' }, false],
])('a referral for HIV care means %o: %s', (department, expected) => {
  expect(isMeant(department, ['HIV_CARE'])).toBe(expected);
});

test('a refused referral says which rule of the way it met', () => {
  // Builds an Error with the server's answer under "data", one of the two places where the message
  // function looks.
  const refusal = (data: object) => Object.assign(new Error('HTTP 422'), { data });
  expect(referralCreateErrorMessage(refusal({ code: 'ROUTING_BLOCKED' }))).toBe(
    'Referrals to this facility are not allowed.',
  );
  // An unknown code falls back to the error's own message.
  expect(referralCreateErrorMessage(refusal({ code: 'X' }))).toBe('HTTP 422');
});
