import { expect, test } from 'vitest';
import { patientAge, patientName, patientNumber } from '#ui/people/patientFacts';
import { patientOf, platformIdOf } from './patient';

const id = '3f0e9a52-6c1d-4a77-9d55-0a1b2c3d4e5f';

test('one patient reads alike under every name that servers use', () => {
  const read = [
    {
      _id: id,
      firstName: 'Mary',
      lastName: 'Kila',
      gender: 'Female',
      dateOfBirth: '1990-02-03',
      veltoId: 'VEL-1',
    },
    { id, fullName: 'Mary Kila', sex: 'F', dob: '1990-02-03', patientId: 'VEL-1' },
    {
      _id: 'VEL-1',
      patientId: id,
      patientName: 'Mary Kila',
      gender: 'female',
      birthDate: '1990-02-03',
      mrn: 'VEL-1',
    },
  ].map(sent => patientOf({ ...sent, bloodType: 'O-', isDobEstimated: 'true' }));
  for (const patient of read) {
    expect(patient).toMatchObject({ _id: id, name: 'Mary Kila', gender: 'female', bloodGroup: 'O-' });
    expect([patientName(patient), patientNumber(patient), platformIdOf(patient)]).toEqual([
      'Mary Kila',
      'VEL-1',
      'VEL-1',
    ]);
    expect(patientAge(patient, new Date(2020, 5, 1))).toBe('≈\u00a030\u00a0y');
  }
});

test.each([
  [{}, undefined],
  [{ allergies: null }, []],
  [{ allergies: 'Penicillin, latex' }, ['Penicillin', 'latex']],
  [{ allergies: [{ allergen: 'Penicillin' }, 'Eggs, raw'] }, ['Penicillin', 'Eggs, raw']],
])('allergies of %j: none sent is not "none"', (sent, allergies) => {
  expect(patientOf(sent).allergies).toEqual(allergies);
});

test.each([
  [{ isDeceased: true }, true],
  [{ deceasedDate: '2026-01-02' }, true],
  [{ encounterStatus: 'Died in hospital' }, true],
  [{ patient: { isDeceased: true } }, true],
  [{ status: 'discharged', condition: 'critical' }, false],
])('a death is read wherever it stands: %j', (sent, isDeceased) => {
  expect(patientOf(sent).isDeceased).toBe(isDeceased);
});

test('whose record a row is about is never taken for that of its visit', () => {
  const [record, visit] = [1, 2].map(each => `5b1f1a52-0000-4000-8000-00000000000${each}`);
  expect(patientOf({ _id: visit, patientUUID: record })._id).toBe(record);
  expect(patientOf({ id: visit, patientId: record })._id).toBe(record);
});

test('the visit of a list row is found in the record or beside it', () => {
  const [ofRow, ofRecord] = [
    {
      activeEncounter: {
        _id: 'e1',
        type: 'IPD',
        wardName: 'Ward 3',
        bedNumber: 'B4',
        assignedDoctor: { name: 'Dr Sere' },
      },
    },
    {
      encounterId: 'e1',
      type: 'IPD',
      ward: { name: 'Ward 3' },
      bed: { bedNumber: 'B4' },
      doctorName: 'Dr Sere',
    },
  ].map(sent => patientOf(sent).visit);
  expect(ofRow).toMatchObject({ _id: 'e1', type: 'IPD', ward: 'Ward 3', bed: 'B4', doctor: 'Dr Sere' });
  expect(ofRecord).toMatchObject({ ...ofRow });
});
