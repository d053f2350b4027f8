import { expect, test } from 'vitest';
import { countsShown } from './cohort';

test('no small group can be reckoned from two figures that are shown', () => {
  for (const threshold of [5, 10])
    for (let base = 0; base < 60; base += 7)
      for (let included = 0; included <= base; included += 1) {
        const shown = countsShown(threshold);
        const numbers = [base, included, Math.max(0, included - 3)].map(
          each => shown(each).count as number | null,
        );
        const told = numbers.filter(each => each !== null);
        for (const a of told)
          for (const b of told) expect(a === b || Math.abs(a - b) >= threshold).toBe(true);
      }
});
