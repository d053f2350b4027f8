/*
 * Checks the wording and the review rules of stiWords against small records. The fixtures pass
 * through stiCatalogueOf and stiPatientOf, so the functions under test receive the shape those
 * readers produce, with id turned into _id. Most cases compare whole sentences, which means that a
 * change of wording must be made here too.
 */
import { expect, test } from 'vitest';
import { stiCatalogueOf, stiPatientOf } from '../services/stiRecords';
import {
  dosesAtClose,
  episodeSummary,
  hctText,
  prescribedLines,
  reviewBody,
  reviewRules,
  shownVisit,
  summariseLabSync,
} from './stiWords';

const catalogue = stiCatalogueOf({
  syndromes: [{ value: 'SYPHILIS', label: 'Syphilis' }],
  referredFrom: [{ value: 'anc', label: 'Antenatal clinic' }],
});
/**
 * Every visit carries the same syndrome, which lets the summary test show that repeats are merged.
 */
const visit = (id: string, more: object = {}) => ({ id, diagnoses: [{ syndrome: 'SYPHILIS' }], ...more });
/**
 * The closed episode stands first and the last visit of the open one is voided, so neither taking
 * the first episode nor taking the last visit would pass.
 */
const record = stiPatientOf({
  episodes: [
    { id: 'e2', status: 'closed', visits: [visit('v0')] },
    {
      id: 'e1',
      status: 'open',
      sexRecorded: 'F',
      reasonForVisit: 'referred',
      referredFrom: 'anc',
      reinfectionOfEpisodeId: 'e2',
      visits: [visit('v1'), visit('v2'), visit('v3', { voided: true })],
    },
  ],
});

// Covers three paths: a visit found by id in a closed episode, the fallback to v2 because v3 is
// voided, and no visit when no episode is open.
test('a chosen visit is shown wherever it stands; without one the last that counts of the open episode', () => {
  expect(shownVisit(record, 'v0')?.episode._id).toBe('e2');
  expect(shownVisit(record, '')?.visit._id).toBe('v2');
  expect(
    shownVisit(stiPatientOf({ episodes: [{ id: 'e', status: 'closed', visits: [visit('v')] }] }), ''),
  ).toBeUndefined();
});

test('an episode says who, why and what', () =>
  expect(episodeSummary(record.episodes[1]!, catalogue)).toBe(
    'Female · Referred (Antenatal clinic) · Syphilis · likely re-infection',
  ));

// The notes carry ": late" after the count to show that only "dose 2 of 3" is kept. An empty
// outcome means nothing has been chosen yet and gives no text.
test('doses that are due are called off with a death alone', () => {
  const dose = (n: number) => ({ _id: String(n), notes: `STI dose ${n} of 3: late`, due: `2026-12-0${n}` });
  expect(dosesAtClose('died', [dose(2), dose(3)])).toBe(
    'The 2 remaining doses (dose 2 of 3 on 2 Dec 2026, dose 3 of 3 on 3 Dec 2026) will be cancelled.',
  );
  expect(dosesAtClose('resolved_discharged', [dose(3)])).toBe(
    '1 dose still due (dose 3 of 3 on 3 Dec 2026) stay on the Doses list.',
  );
  expect(dosesAtClose('referred_out', [dose(3)])).toContain('make sure they are given');
  expect(dosesAtClose('', [dose(3)])).toBe('');
});

test('what the pharmacy could not take is said, line by line', () =>
  expect(
    prescribedLines({
      created: [{ medicationName: 'Metronidazole', orderNumber: 'RX-1', status: 'stock_unavailable' }],
      laterDoses: [],
      failed: [{ medicationName: 'Cefixime', error: 'unknown' }],
    }),
  ).toEqual([
    'Sent to pharmacy: Metronidazole → RX-1 (out of stock at pharmacy)',
    'Cefixime NOT sent: unknown',
  ]));

// The last row matters most: a final result outweighs a refusal in another session of the same
// visit.
test.each([
  [[], 'Not done at this visit'],
  [[{ serialNo: 'HCT-1' }], 'Begun, no result yet'],
  [[{ testingDeclined: true }], 'Declined'],
  [[{ testingDeclined: true }, { finalResult: 'negative' }], 'Done at this visit'],
])('HIV testing with the sessions %j: %s', (hct, text) => {
  const [episode] = stiPatientOf({ episodes: [{ id: 'e', visits: [visit('v', { hct })] }] }).episodes;
  expect(hctText(episode!.visits[0]!.hct)).toBe(text);
});

test.each([
  [{}, 'No new results from the laboratory yet.'],
  [{ updated: ['a'], needsReview: [] }, '1 lab result came back'],
  [{ updated: ['a', 'b'], needsReview: ['c'] }, '2 lab results came back · 1 to check'],
])('%j is "%s"', (answer, text) => expect(summariseLabSync(answer)).toBe(text));

// Infertility offers obgyn even for a male client, which the sex alone would rule out.
test.each([
  ['persistent', '', 'F', ['obgyn', 'other']],
  ['persistent', '', 'M', ['emergency', 'other']],
  ['complication', 'infertility', 'M', ['obgyn', 'emergency', 'other']],
  ['resolved', '', 'F', []],
])('after %s %s a client of sex %s is offered %j', (reviewAssessment, complicationType, sex, referrals) =>
  expect(reviewRules({ reviewAssessment, complicationType }, sex).referrals).toEqual(referrals),
);

// The type "pid" is cleared because the review is no complication, while couple counselling passes
// through untouched. Keeping the episode open sends closeEpisode as false; a persistent review
// must leave the key out altogether.
test('only a resolved review closes the episode, and what was not asked is cleared', () => {
  const values = {
    reviewAssessment: 'resolved',
    complicationType: 'pid',
    reviewDate: '2026-12-01',
    coupleCounselling: true,
  };
  expect(reviewBody(values, false)).toEqual({
    fields: { ...values, reviewDate: null, complicationType: null, fertilityCounselling: null },
    closeEpisode: true,
  });
  expect(reviewBody(values, true).closeEpisode).toBe(false);
  expect(reviewBody({ reviewAssessment: 'persistent' }, false)).not.toHaveProperty('closeEpisode');
});
