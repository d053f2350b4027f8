import { expect, test } from 'vitest';
import {
  bodyMassCategory,
  bodyMassIndex,
  type MetricsDraft,
  metricsToSave,
  NO_METRICS,
  onlyEntered,
} from './bodyMetricsRules';

const draft = (part: Partial<MetricsDraft>): MetricsDraft => ({ ...NO_METRICS, ...part });
const pounds = { weightUnit: 'lb', heightUnit: 'inch' } as const;

test('the body-mass index reads each number in its unit', () => {
  const indexes = [
    draft({ weight: '70', height: '175' }),
    draft({ weight: '154.3', height: '68.9', ...pounds }),
    draft({ weight: '70', height: '' }),
    draft({ weight: 'x', height: '175' }),
  ].map(bodyMassIndex);
  expect(indexes.map(index => index?.toFixed(1))).toEqual(['22.9', '22.9', undefined, undefined]);
  expect([18.4, 18.5, 25, 30].map(index => bodyMassCategory(index).label)).toEqual([
    'Underweight',
    'Normal',
    'Overweight',
    'Obese',
  ]);
});

test.each<[Partial<MetricsDraft>, string]>([
  [{ weight: '500', height: '300' }, ''],
  [{ weight: '500.1' }, 'Please enter a valid weight.'],
  [{ weight: '1100', height: '120', ...pounds }, ''],
  [{ weight: '1100.5', ...pounds }, 'Please enter a valid weight.'],
  [{ weight: '7O' }, 'Please enter a valid weight.'],
  [{ height: '0' }, 'Please enter a valid height.'],
  [{ weight: ' ' }, 'Enter a weight and/or height to save.'],
])('%j: %j', (part, message) => {
  const save = () => metricsToSave(draft(part));
  if (message) expect(save).toThrow(message);
  else expect(save()).toBeTruthy();
});

test('a new weight does not record the old height again', () => {
  const shown = draft({ weight: '71', height: '175' });
  expect(metricsToSave(onlyEntered(shown, ['weight']))).toMatchObject({ weight: 71, height: null });
});
