import { expect, test, vi } from 'vitest';
import { ApiError } from '#core/http/ApiError';
import { patientOf } from '../services/patient';
import { patientService } from '../services/patientService';
import { openDangersOf } from './openDangers';

const warnings = [{ kind: 'suicide', text: 'High risk of suicide', isUrgent: true }];

const readings = [
  { text: 'SpO₂ 92 %', recordedAt: '2026-04-30T08:00:00' },
  { text: 'Heart rate 118 bpm', recordedAt: '2026-05-01T08:00:00' },
  { text: 'Blood pressure 106/60 mmHg', recordedAt: '2026-04-30T08:00:00' },
];
const scoreAgainstLeaving = { text: 'NEWS2 at least 5', readings };

test.each([
  ['a record with a warning', async () => patientOf({ _id: 'p1', warnings }), /^High risk of suicide/],
  ['a record without one', async () => patientOf({ _id: 'p1', warnings: [] }), undefined],
  [
    'readings that are bad together, each with its time',
    async () => patientOf({ _id: 'p1', scoreAgainstLeaving }),
    /^NEWS2 at least 5: SpO₂ 92\s%, Blood pressure 106\/60\smmHg \(30 Apr .*\), Heart rate 118\sbpm \(1 May /,
  ],
  ['one that failed', () => Promise.reject(new ApiError('', { status: 500 })), /could not be looked up/],
  ['none that this person may open', () => Promise.reject(new ApiError('', { status: 404 })), undefined],
])('before somebody goes home: %s', async (_, read, said) => {
  vi.spyOn(patientService, 'getById').mockImplementationOnce(read);
  expect(await openDangersOf('p1')).toEqual(said ? [expect.stringMatching(said)] : []);
});
