/*
 * Checks the rules that make search hits of patient records: which identifier counts, how
 * namesakes are told apart and how age is counted. The records pass through patientOf first, so
 * the results also depend on how it reads keys such as patientId, mrn and dob.
 */
import { expect, test } from 'vitest';
import { patientOf } from '../../services/patient';
import { ageInYears, matchDetails, matchesIn, sharedNames, toPatientMatch } from './patientMatchRules';

test('a hit is known by its record, never by the ID that people read out or by its visit', () => {
  const id = (entry: object) => toPatientMatch(patientOf({ ...entry }))?.id;
  expect(id({ patientId: 'VEL-100', _id: 'p1', id: 'visit' })).toBe('p1');
  expect(id({ patientId: 'p2', id: 'visit' })).toBe('p2');
  expect(id({ patientId: 'VEL-100' })).toBeUndefined();
});

test('shows what tells people of one name apart', () => {
  const answer = {
    data: {
      patients: [
        {
          _id: '1',
          name: 'Ada Low ',
          mrn: 'VEL-7',
          dob: '1990-03-01T00:00:00.000Z',
          gender: 'female',
          phone: '+675 712 34 56',
        },
        { _id: '2', firstName: 'ada', lastName: 'low', isDeceased: true },
        { _id: 'local_3', _isLocal: true, name: 'Ada Low' },
      ],
    },
  };
  // The third record is marked as local and dropped by matchesIn, which leaves two hits.
  const [ada, other] = matchesIn(patientOf.list(answer));
  // Worked out at run time, so the expected text does not age.
  const age = ageInYears('1990-03-01');
  expect(matchDetails(ada!)).toBe(`VEL-7 · DOB 1 Mar 1990 (${age}) · Female · phone …3456`);
  expect(matchDetails(other!)).toBe('Deceased');
  expect([...sharedNames([ada!, other!])]).toEqual(['ada low']);
  expect(toPatientMatch(patientOf({ _id: '4' }))?.name).toBe('Unnamed patient');
});

test('a birthday counts from its calendar day on', () => {
  const born = '2000-03-01T00:00:00.000Z';
  // Months count from 0 here: 28 February 2026 gives 25, 1 March 2026 gives 26.
  expect([ageInYears(born, new Date(2026, 1, 28)), ageInYears(born, new Date(2026, 2, 1))]).toEqual([25, 26]);
  expect([ageInYears('1800-01-01'), ageInYears('2999-01-01'), ageInYears('?')]).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
});
