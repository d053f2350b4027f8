/*
 * Checks which questions come up before pictures are taken, for the facility's own examinations
 * and for those of outside providers. Small helpers build what is known of allergies; tables then
 * pair an examination and a patient with a piece of the expected sentence. An empty expectation
 * means that no doubt at all may be raised, so these rows also guard against needless warnings.
 */
import { expect, test } from 'vitest';
import type { ImagingRequest } from '#areas/laboratory/services/imagingRequestsService';
import { type AllergyState, allergyState } from '#core/clinical/allergyState';
import { HIDDEN_ALLERGY, UNNAMED_ALLERGY } from '#core/clinical/allergyWords';
import { imagingDoubts, outsideImagingDoubts } from './imagingDoubts';

/**
 * The reaction is part of the entry, so the sentence ends in "Iodine (Hives)".
 */
const allergicTo = (allergen: string): AllergyState =>
  allergyState({ entries: [{ _id: '1', allergen, reaction: 'Hives' }], listed: [] });
const none = allergyState({ entries: [], listed: ['No known allergies'] });
/**
 * The list itself says that there are none, and a form names one all the same. It has no reaction,
 * so no brackets follow the name.
 */
const besideList = (allergen: string): AllergyState => ({ ...none, beside: [{ allergen }] });
const ct = { modality: 'ct_scan', bodyPart: 'Head', laterality: '', requiresContrast: true };
/**
 * A fixed moment keeps the limit of one day countable in the tests that hand it over.
 */
const NOW = Date.parse('2026-12-31T12:00:00Z');

test.each([
  ['contrast after iodine', ct, allergicTo('Iodine'), 'Iodine (Hives)'],
  ['contrast after iodine that a form alone tells of', ct, besideList('Iodine'), 'Iodine'],
  ['contrast after penicillin', ct, allergicTo('Penicillin'), ''],
  ['contrast for somebody nobody asked', ct, { kind: 'notAsked' }, 'not known'],
  ['contrast after an allergy that nobody has named', ct, besideList(UNNAMED_ALLERGY), 'not known'],
  ['contrast after one whose name is kept elsewhere', ct, besideList(HIDDEN_ALLERGY), 'not known'],
  [
    'contrast while the list cannot be read, and a form names something else',
    ct,
    { kind: 'failed', beside: [{ allergen: 'Penicillin' }] },
    'not known',
  ],
  ['no contrast', { ...ct, requiresContrast: false }, allergicTo('X-ray dye'), ''],
] as [string, typeof ct, AllergyState, string][])('%s', (_, wanted, allergies, said) => {
  const doubts = imagingDoubts(wanted, allergies, [], {}, NOW).join(' ');
  if (said) expect(doubts).toContain(said);
  else expect(doubts).toBe('');
});

// An X-ray without a body part counts as one that may reach the womb, while a wrist does not. In
// the row with a birth the child was born twenty days before NOW, and nothing is asked any more.
test.each([
  ['ct_scan', 'Pelvis', { weeks: 36, days: 0 }, 'Pregnant, 36 weeks'],
  ['x_ray', '', { weeks: 36, days: 0 }, 'Pregnant, 36 weeks'],
  ['x_ray', 'Wrist', { weeks: 36, days: 0 }, ''],
  ['ultrasound', 'Pelvis', { weeks: 36, days: 0 }, ''],
  ['ct_scan', 'Pelvis', { bornAt: '2026-12-11' }, ''],
  ['ct_scan', 'Pelvis', undefined, ''],
])('%s of %s, %j', (modality, bodyPart, pregnancy, said) => {
  const wanted = { modality, bodyPart, laterality: '', requiresContrast: false };
  const doubts = imagingDoubts(wanted, none, [], { pregnancy }, NOW).join(' ');
  if (said) expect(doubts).toContain(said);
  else expect(doubts).toBe('');
});

test('a magnet is asked about, with what the record knows to be in the body', () => {
  const mri = { ...ct, modality: 'mri' };
  // Contrast is wanted here too, but an allergy to iodine does not speak against the contrast
  // medium of a magnet. Exactly one sentence is therefore expected.
  const ask = (implants?: string[]) => imagingDoubts(mri, allergicTo('Iodine'), [], { implants }, NOW);
  expect(ask()).toEqual([expect.stringMatching(/^Has the patient a pacemaker/)]);
  expect(ask(['Pacemaker', 'Hip replacement'])).toEqual([
    expect.stringContaining('Pacemaker, Hip replacement'),
  ]);
});

// An empty patient is a record that was read and tells of nothing; undefined is one that could not
// be read. Only the latter brings the question about a pregnancy, and only where the rays reach
// the womb. A pacemaker on record is named even though the provider's form asks about implants.
test.each([
  ['CT of the abdomen', 'CT', { pregnancy: { weeks: 20, days: 0 } }, /^CT of the abdomen: Pregnant/],
  ['CT of the abdomen', 'CT', {}, undefined],
  ['CT of the abdomen', 'CT', undefined, /Is a pregnancy ruled out/],
  ['CT of the head', 'CT', undefined, undefined],
  ['MRI of the brain', 'MR', { implants: ['Pacemaker'] }, /Pacemaker/],
  // The provider's own form asks.
  ['MRI of the brain', 'MR', {}, undefined],
  ['Ferritin', '2276-4', { pregnancy: { weeks: 20, days: 0 }, implants: ['Pacemaker'] }, undefined],
])('%s by an outside provider, %s, of %j', (name, standardCode, patient, said) => {
  const item = { id: 'a', name, standardCode, aoeQuestions: ['Implants or pacemaker?'] };
  const doubts = outsideImagingDoubts(item, none, patient);
  expect(doubts).toEqual(said ? [expect.stringMatching(said)] : []);
});

// The number says how many doubts are expected: one if any series uses contrast, none if the name
// only rules it out.
test.each([
  ['CT of the chest with and without contrast', 1],
  ['CT of the chest with & without contrast', 1],
  ['CT of the chest with contrast and without contrast', 1],
  ['CT of the chest without contrast', 0],
  ['CT of the chest, non-contrast', 0],
])('%s, after a reaction to iodine: %i', (name, count) => {
  const item = { id: 'a', name, standardCode: 'CT' };
  expect(outsideImagingDoubts(item, allergicTo('Iodine'), {})).toHaveLength(count);
});

test('the same examination is not ordered twice by a slip', () => {
  const plain = { modality: 'x_ray', bodyPart: 'Wrist', laterality: 'left', requiresContrast: false };
  const before = { ...plain, status: 'requested', createdAt: '2026-12-20T10:00:00Z' };
  const asked = (...earlier: ImagingRequest[]) => imagingDoubts(plain, none, earlier, {}, NOW).length;
  // Eleven days old, but still without a report: age does not matter while it is awaited.
  expect(asked(before)).toBe(1);
  // The other wrist is another examination, and a cancelled one will not take place.
  expect(asked({ ...before, laterality: 'right' }, { ...before, status: 'cancelled' })).toBe(0);
  expect(asked({ ...before, status: 'reported' })).toBe(0);
  expect(asked({ ...before, _id: 'local_1', _syncFailed: true })).toBe(0);
  // Reported, yet only four hours old, so a second one is still questioned.
  expect(asked({ ...before, status: 'reported', createdAt: '2026-12-31T08:00:00Z' })).toBe(1);
});
