import { expect, test } from 'vitest';
import { samplesFor } from './NeededSamples';

test('each ordered test tells what it is done in, by its definition or its code', () => {
  const catalogue = [
    { labTest: { _id: 'k', testCode: 'K', sampleType: 'serum' } },
    { labTest: { _id: 'na', testCode: 'NA', sampleType: 'Serum' } },
    { labTest: { _id: 'f', testCode: 'FBC', sampleType: 'blood' } },
  ];
  expect(samplesFor([{ _id: 'k' }, { testCode: 'na' }, 'fbc', 'unknown'], catalogue)).toEqual([
    'serum',
    'blood',
  ]);
});
