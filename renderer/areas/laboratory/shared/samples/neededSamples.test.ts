import { expect, test } from 'vitest';
import { labOrderOf } from '../../services/labOrder';
import { samplesFor } from './NeededSamples';

test('each ordered test tells what it is done in, by its definition or its code', () => {
  const catalogue = [
    { labTest: { _id: 'k', testCode: 'K', sampleType: 'serum' } },
    { labTest: { _id: 'na', testCode: 'NA', sampleType: 'Serum' } },
    { labTest: { _id: 'f', testCode: 'FBC', sampleType: 'blood' } },
  ];
  expect(
    samplesFor(labOrderOf({ tests: [{ _id: 'k' }, { testCode: 'na' }, 'fbc', 'unknown'] }).tests, catalogue),
  ).toEqual(['serum', 'blood']);
});
