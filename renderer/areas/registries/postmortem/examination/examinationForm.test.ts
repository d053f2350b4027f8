/*
 * Checks the pure functions behind the examination form: setting a value by its path, joining the
 * entries of two computers, choosing the parts to save, and the texts about missing answers,
 * photos and new entries. Joining is tested with three states, the common base and the two
 * versions that came from it.
 */
import { expect, test } from 'vitest';
import type { Fields } from '#core/kit/answers';
import { postmortemOf } from '../../services/postmortem';
import {
  changedParts,
  entriesSince,
  examinationOf,
  joinExamination,
  listMissingForSubmit,
  savedParts,
  setAtPath,
  summarizeAutopsyPhotos,
} from './examinationForm';

/**
 * Test data takes the same way as a stored case, through postmortemOf and examinationOf, so
 * expected and actual forms have the same shape.
 */
const examination = (fields: Fields) => examinationOf(postmortemOf({ _id: 'c1', ...fields }));
const photo = (id: string) => ({ id, key: `k/${id}` });

test('a value gets a place of its own, and the former part stays as it was', () => {
  const before = { weight: 70 };
  expect(setAtPath(before, 'lividity.present', true)).toEqual({ weight: 70, lividity: { present: true } });
  expect(before).toEqual({ weight: 70 });
});

test('what two computers found since stands together, and only what both changed is left to ask', () => {
  const internal = (heart: Fields, more: Fields = {}) =>
    examination({ internalExamination: { thoracicCavity: { heart }, ...more } });
  // Photo "a" is common to all, "b" is new here and "c" there. The joined list has theirs first
  // and then the own new one: a, c, b.
  const base = internal({ weight: 300, images: [photo('a')] });
  const mine = internal({ weight: 410, valves: 'Normal', images: [photo('a'), photo('b')] });
  const theirs = internal({ weight: 420, images: [photo('a'), photo('c')] }, { spinalCord: 'Intact' });
  const { form, base: next } = joinExamination(base, mine, theirs);
  expect(form.internalExamination).toEqual({
    thoracicCavity: {
      heart: { weight: 410, valves: 'Normal', images: [photo('a'), photo('c'), photo('b')] },
    },
    spinalCord: 'Intact',
  });
  // The weight is compared with what this doctor knew: saving sees that somebody else has changed it.
  expect(next.internalExamination).toMatchObject({ thoracicCavity: { heart: { weight: 300 } } });
  expect(changedParts(next, form)).toEqual(['internalExamination']);
  // An empty text where there was no value is not a change, so touching a field and leaving it
  // empty sends nothing.
  expect(changedParts(base, internal({ weight: 300, images: [photo('a')], valves: '' }))).toEqual([]);
});

test('a photo that was described on two computers stands once, with the words of both', () => {
  const heart = (...images: Fields[]) =>
    examination({ internalExamination: { thoracicCavity: { heart: { images } } } });
  // Each side has removed one photo, "b" here and "c" there, and both stay away after joining. The
  // caption changed on both sides, so the own "Clot" wins, while the region comes from theirs.
  const base = heart({ ...photo('a'), caption: '' }, photo('b'), photo('c'));
  const mine = heart({ ...photo('a'), caption: 'Clot' }, photo('c'));
  const theirs = heart({ ...photo('a'), caption: 'Left', region: 'Chest' }, photo('b'));
  expect(joinExamination(base, mine, theirs).form).toEqual(
    heart({ ...photo('a'), caption: 'Clot', region: 'Chest' }),
  );
});

test('only changed parts are sent, and an emptied cause is sent as nothing', () => {
  const before = examination({ primaryCauseOfDeath: 'Sepsis', findings: { summary: 'Short' } });
  const after = { ...before, primaryCauseOfDeath: null };
  // The root fields go together: one changed cause sends all five, with the unanswered ones as
  // null or empty text. The unchanged findings are not sent.
  expect(savedParts(after, changedParts(before, after))).toEqual({
    primaryCauseOfDeath: null,
    primaryCauseIcdCode: '',
    mannerOfDeath: null,
    causeChangedByAutopsy: null,
    doctorNotes: '',
  });
});

test('says what is missing, and where the photos are', () => {
  const form = examination({
    examinerInfo: { examinationDate: '2026-12-30' },
    primaryCauseOfDeath: 'Sepsis',
    findings: { summary: '  ' },
    externalExamination: { skin: { images: [photo('a'), { id: 'no key' }] } },
    ancillaryStudies: { histology: { images: [photo('b')] } },
  });
  // A summary of two spaces counts as missing.
  expect(listMissingForSubmit(form)).toEqual(['Manner of death (step 4)', 'Autopsy summary (step 4)']);
  // The photo without a key is not counted, which leaves one external and one ancillary.
  expect(summarizeAutopsyPhotos(form)).toBe('2 (External 1, Ancillary 1)');
});

test('tells what was entered, but not the examiner who is filled in by itself', () => {
  const images = [photo('a')];
  const form = examination({
    examinerInfo: { examinerName: 'Daniel Okuk', examinerLicense: 'MB-1' },
    internalExamination: { thoracicCavity: { aorta: 'Smooth', heart: { images } } },
    findings: { causeChain: [{ cause: 'Embolism', interval: '2 days' }] },
  });
  // The examiner's name and licence are in the form but not in this list. A row becomes one text,
  // its cells joined by a comma.
  expect(entriesSince(examination({}), form)).toEqual([
    ['Aorta', 'Smooth'],
    ['Heart photos', '1 attached'],
    ['Sequence of events (immediate cause first)', 'Embolism, 2 days'],
  ]);
});
