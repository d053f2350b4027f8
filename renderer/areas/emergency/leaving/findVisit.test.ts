import { afterEach, expect, test, vi } from 'vitest';
import { emergencyService } from '../services/emergencyService';
import { findVisit } from './findVisit';

afterEach(() => vi.restoreAllMocks());

test('a former visit is not ended in place of one that could not be looked up', async () => {
  const former = { _id: 'old', patientId: 'p1', status: 'discharged' };
  vi.spyOn(emergencyService, 'getByDoctor').mockResolvedValue([former]);
  const all = vi.spyOn(emergencyService, 'getAllV2').mockRejectedValueOnce(new Error('down'));
  await expect(findVisit({ _id: 'p1', type: 'ED' })).rejects.toThrow('down');
  all.mockResolvedValue([former, { _id: 'new', patientId: 'p1', status: 'triaged' }]);
  expect(await findVisit({ _id: 'p1', type: 'ED' })).toMatchObject({ visitId: 'new' });
});
