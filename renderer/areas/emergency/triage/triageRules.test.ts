/*
 * Pins down the rules around triage without rendering anything: what a form turns into, which
 * values are refused, how an entry reads in words, and what counts as critical. Most cases feed
 * plain objects through the same step fields that the form uses, so a change to the fields shows
 * up here too.
 */
import { expect, test } from 'vitest';
import { criticalFindings, criticalIn, criticalSigns } from '../services/criticalFindings';
import { emergencyVisitOf } from '../services/emergencyVisit';
import { triageSteps } from '../services/triageFields';
import { byUrgency } from '../shared/waiting';
import { groupsOf, triageFacts } from './historyRules';
import { EMPTY_TRIAGE, rangeProblem, triageRecordOf } from './triageRules';

/**
 * Made without an age or a pregnancy, as for a patient of whom neither is known.
 */
const fields = triageSteps().flatMap(step => step.fields);
const at = '2026-01-01T08:00:00.000Z';

test('only what was entered is recorded; a part of the coma scale has no total', () => {
  // One text for each trap: a decimal comma, a zero that must survive, a lone part of the coma
  // scale, and an empty text that must vanish.
  const texts = { temperature: '38,5', painScore: '0', eye: '3', weight: '' };
  const record = triageRecordOf({ ...EMPTY_TRIAGE, texts, avpu: 'voice' }, fields, at);
  expect(record).toEqual({
    recordedAt: at,
    vitals: { temperature: 38.5, painScore: 0, consciousnessLevel: 'voice' },
    triageAssessment: { gcs: { eye: 3 }, avpu: 'voice' },
  });
  // All three parts are there, so the total appears: 3 + 4 + 6 = 13.
  const whole = { ...EMPTY_TRIAGE, texts: { eye: '3', verbal: '4', motor: '6' } };
  expect(triageRecordOf(whole, fields, at).triageAssessment?.gcs?.total).toBe(13);
});

test('what is done while waiting belongs to the lower categories', () => {
  const form = { ...EMPTY_TRIAGE, actions: ['Wound covered'] };
  // Only the category differs between the two calls; the ticked action is dropped for cat2, though
  // it stays in the form.
  const actions = (category: string) =>
    triageRecordOf({ ...form, category }, fields, at).triageAssessment?.cat3Actions;
  expect([actions('cat2'), actions('cat4')]).toEqual([undefined, ['Wound covered']]);
});

test.each([
  [{ painScore: '11' }, 'Pain must be between 0 and 10.'],
  [{ eye: '0' }, 'GCS eyes must be between 1 and 4.'],
  [{ painScore: '10', heartRate: '210' }, undefined],
])('%o is answered with "%s"', (texts, message) => {
  // In the last row 10 is the upper bound itself and still allowed, and a heart rate of 210 is
  // alarming but possible: refusing is for impossible values only.
  expect(rangeProblem(fields, texts)).toBe(message);
});

test('a triage in words says nothing that nobody entered', () => {
  // The cast gets a null past the types, as a server may send one; it is spread in last.
  const nothing = { triageAssessment: null as never };
  const entry = {
    emergencyVisitId: 'v1',
    vitals: { bloodPressureSystolic: 90 },
    priority: 'level_2',
    ...nothing,
  };
  expect(triageFacts(entry)).toMatchObject({
    time: 'Time not recorded',
    chips: ['BP 90/—'],
    consciousness: '',
    foot: 'Priority: Level 2',
  });
  // The same entry is passed twice around another visit, so grouping has to bring together what
  // isn't adjacent.
  expect(groupsOf([entry, { emergencyVisitId: 'v2' }, entry]).map(group => group.entries.length)).toEqual([
    2, 1,
  ]);
});

// Eye 1 and verbal 1 suffice without the motor part: even its best score of 6 gives only 8. A weak
// pulse and a seizure aren't in the expected answer, as only the grave signs count unless a wider
// list is passed.
test.each([
  [{ avpu: 'pain' }, ['Answers to pain only']],
  [{ avpu: 'voice', gcs: { eye: 3, verbal: 3, motor: 5 } }, []],
  [{ gcs: { eye: 1, verbal: 1 } }, ['GCS under 9']],
  [
    { clinicalSigns: { circulatory: ['Heavy bleeding', 'Weak pulse'], disability: ['Seizure'] } },
    ['Heavy bleeding'],
  ],
])('%o can not wait because of %o', (found, signs) => {
  expect(criticalSigns(found)).toEqual(signs);
});

test('critical values of the newest triage stand on the board, whatever category was chosen', () => {
  const visit = (_id: string, priority: string, triageVitals: object, dateOfBirth = '1980-01-01') =>
    emergencyVisitOf({
      _id,
      priority,
      triageVitals,
      patient: { id: _id, dateOfBirth },
      triageTime: '2026-01-02',
    });
  const worse = visit('worse', 'level_5', { oxygenSaturation: 82, respiratoryRate: 40, heartRate: 90 });
  expect(criticalFindings(worse)).toEqual(['Breaths 40/min', 'SpO₂ 82\u00a0%']);
  // A newer reading replaces only what it holds: breaths fall from 40 to 16 and are no longer
  // critical, while the missing saturation leaves the 82 standing.
  const notSince = { oxygenSaturation: undefined, respiratoryRate: 16 };
  expect(criticalFindings({ ...worse, latestVitals: notSince })).toEqual(['SpO₂ 82\u00a0%']);
  // Usual for a baby.
  expect(criticalFindings(visit('baby', 'level_4', { heartRate: 150 }, '2025-12-30'))).toEqual([]);
  const limp = visit('limp', 'level_5', { heartRate: 90, consciousnessLevel: 'unresponsive' });
  // Two visits of level 5 come before one of level 2 because of their critical values, but not
  // before level 1.
  const order = byUrgency([visit('well', 'level_2', {}), limp, worse, visit('first', 'level_1', {})]);
  expect(order.map(({ _id }) => _id)).toEqual(['first', 'limp', 'worse', 'well']);
});

test('a pressure that is only high in others is critical in a pregnancy', () => {
  // Both halves lie under the usual critical limits and over those for a pregnancy, so the second
  // count is 2. The 10,000 days make an adult of about 27 years.
  const texts = { bloodPressureSystolic: '168', bloodPressureDiastolic: '112' };
  const found = (isPregnant: boolean) =>
    criticalIn(
      triageSteps(10_000, isPregnant).flatMap(step => step.fields),
      texts,
    );
  expect(found(false)).toEqual([]);
  expect(found(true)).toHaveLength(2);
});
