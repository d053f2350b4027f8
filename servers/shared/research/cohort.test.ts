/*
 * Tests what cohort counts may give away about small groups, and how exclusions treat a patient
 * whose age or sex is unknown. The first two tests run through many sizes and check rules that
 * must hold for each, not fixed figures.
 */
import { expect, test } from 'vitest';
import { type Criterion, newCriterion } from '#areas/research/services/cohortCriteria';
import type { Call } from '#servers/kit/routes';
import { checkPatient, countsShown, roughly } from './cohort';

test('no small group can be reckoned from two figures that are shown', () => {
  for (const threshold of [5, 10])
    for (let base = 0; base < 60; base += 7)
      for (let included = 0; included <= base; included += 1) {
        // Made anew for each three figures, which are judged together as one answer. With a
        // threshold of 5, 14 and 12 may not both be told as they are, being only 2 apart.
        const shown = countsShown(threshold);
        const numbers = [base, included, Math.max(0, included - 3)].map(
          each => shown(each).count as number | null,
        );
        // Null stands for a figure held back, which gives nothing to subtract.
        const told = numbers.filter(each => each !== null);
        for (const a of told)
          for (const b of told) expect(a === b || Math.abs(a - b) >= threshold).toBe(true);
      }
});

test('whoever asks again and again finds no number at which the answer always changes', () => {
  // The name goes into the ids, so groups of one size can still have different members.
  const group = (name: string, size: number) =>
    Array.from({ length: size }, (_, at) => ({ _id: `${name} ${at}`, createdAt: '', updatedAt: '' }));
  const shown = (name: string, size: number) => String(roughly(10, 'Who is ill?')(group(name, size)).display);
  // The same group must get the same answer, or repeated asking could narrow it down.
  expect(shown('a', 14)).toBe(shown('a', 14));
  for (const size of [3, 9, 12, 15, 20, 34, 35]) {
    const answers = new Set(Array.from({ length: 60 }, (_, name) => shown(`${name}`, size)));
    const isTrue = (answer: string) => {
      const told = Number(answer.split(' ').at(-1));
      return answer.startsWith('Fewer') ? size < told : Math.abs(size - told) < 10;
    };
    expect([size, [...answers].every(isTrue)]).toEqual([size, true]);
    // Sizes below ten, and 20, must read alike for all 60 groups; the others must vary with the
    // members.
    expect([size, answers.size > 1]).toEqual([size, size > 9 && size !== 20]);
  }
});

test.each([
  ['known', { dateOfBirth: '1980-05-01', gender: 'male' }, [undefined, undefined]],
  ['not known', { dateOfBirth: '', gender: 'unknown' }, [true, true]],
])('age and sex rule an exclusion out only where they are known: %s', (_, person, expected) => {
  const exclusion: Criterion[] = [{ ...newCriterion('age'), min: null, max: 17 }, newCriterion('sex')];
  const definition = { inclusionLogic: 'all' as const, inclusion: [], exclusion };
  const checked = checkPatient({} as Call, definition, person as never, '');
  // Either flag is enough here, so the test doesn't tell a met exclusion from an unmeasured one.
  expect(checked.exclusion.map(({ isMet, isUnmeasured }) => isMet || isUnmeasured)).toEqual(expected);
});
