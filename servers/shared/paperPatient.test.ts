import { expect, test } from 'vitest';
import type { ReviewDraft } from '#areas/patients/services/documentReviewRecord';
import type { Call } from '../kit/routes';
import { Table } from '../kit/table';
import { checkPatient, detailsOnPaper } from './paperPatient';

const ada = { firstName: 'Ada', lastName: 'Low', gender: 'female' };
const patients = new Table('patients', [
  { ...ada, _id: 'born', dateOfBirth: '1982-09-05T00:00:00.000Z' },
  { ...ada, _id: 'in haste' },
  { ...ada, _id: 'another', dateOfBirth: '1950-01-01' },
  { _id: 'numbered', firstName: 'A.', lastName: 'Lowe', dateOfBirth: '1982-05-09', nationalId: 'P77' },
]);
const call = {
  table: (name: string) => (name.endsWith('patients') ? patients : new Table(name)),
} as unknown as Call;

test.each([
  [{ dateOfBirth: '05/09/1982' }, ['born', 'in haste']],
  [{ dateOfBirth: '05/09/1983', nationalId: 'P77' }, ['numbered', 'in haste']],
])('the paper of a new patient with %j may be of somebody who is known', (told, ids) => {
  const fields = Object.entries({ ...ada, ...told }).map(([code, value]) => ({ code, value }));
  const instance = { instanceId: '1', templateCode: 'PATIENT_DETAILS', included: true, fields };
  const check = checkPatient(call, { instances: [instance] } as unknown as ReviewDraft, undefined);
  expect(check.possibleDuplicates?.map(({ id }) => id)).toEqual(ids);
});

test('the number of a printed card is kept as typed ones are, by which the other record is found', () => {
  const fields = [{ code: 'nationalId', value: 'nid 12-345' }];
  const instance = { instanceId: '1', templateCode: 'PATIENT_DETAILS', included: true, fields };
  expect(detailsOnPaper({ instances: [instance] } as unknown as ReviewDraft)).toEqual({
    nationalId: 'NID12345',
  });
});
