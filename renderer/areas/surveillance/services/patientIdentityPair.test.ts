/*
 * Feeds three differently spelled pairs through the list reader and checks that they come out in
 * one shape. The first uses camel case and full values, the second snake case and a fraction, the
 * third has nothing but its id and so shows the defaults.
 */
import { expect, test } from 'vitest';
import { patientIdentityPairOf } from './patientIdentityPair';

test('a pair reads alike however its server spells it', () => {
  const [first, second, third] = patientIdentityPairOf.list({
    data: {
      conflicts: [
        {
          id: 'p1',
          patientA: { name: 'Joseph Wari', dateOfBirth: '2026-11-03', nhiNumber: 'NHI-1' },
          patientB: { fullName: 'Josephine Wari', dob: '2026-11-03', patientId: 'P-2' },
          matchScore: 87,
          matchedFields: ['date_of_birth'],
        },
        { id: 'p2', patient_a: { name: 'Ana' }, score: 0.85, matchClass: 'Probable', status: 'Rejected' },
        { id: 'p3' },
      ],
    },
  });
  expect(first).toMatchObject({
    _id: 'p1',
    score: 87,
    status: 'pending',
    matchClass: 'possible',
    patientA: { name: 'Joseph Wari', identifier: 'NHI-1' },
    patientB: { name: 'Josephine Wari', dateOfBirth: '2026-11-03', identifier: 'P-2' },
  });
  // 0.85 is not above 1, so it counts as a fraction and becomes 85, while the 87 above stays as it
  // is.
  expect(second).toMatchObject({ score: 85, matchClass: 'probable', status: 'rejected' });
  expect(second?.sourceEvent).toBeUndefined();
  // No score is not the score 0.
  expect(third).toMatchObject({ score: undefined, matchedFields: [], patientA: { name: '' } });
});
