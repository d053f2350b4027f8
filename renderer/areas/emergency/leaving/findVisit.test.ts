/*
 * Checks which visit `findVisit` names for a patient, with a spy in place of the service's list of
 * visits. It covers an identifier given by the caller, a failed list, and lists with former
 * visits, strangers and rows without a patient.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { emergencyService } from '../services/emergencyService';
import { emergencyVisitOf } from '../services/emergencyVisit';
import { findVisit } from './findVisit';

afterEach(() => vi.restoreAllMocks());

test('the visit of now ends, never a former one or that of somebody else', async () => {
  const visits = (...sent: object[]) => sent.map(each => emergencyVisitOf({ status: 'triaged', ...each }));
  const former = { _id: 'old', patientId: 'p1', status: 'discharged' };
  // This one failure is used up before the lists set later. The call with a known identifier must
  // not touch it, so the first `leave()` still meets it and the second gets the list.
  const all = vi.spyOn(emergencyService, 'getAllV2').mockRejectedValueOnce(new Error('down'));
  const leave = () => findVisit({ _id: 'p1', type: 'ED' });
  all.mockResolvedValue(visits(former, { _id: 'other', patientId: 'p2' }));
  expect(await findVisit({ _id: 'p1', type: 'ED', emergencyVisitId: 'known' })).toMatchObject({
    visitId: 'known',
  });
  await expect(leave()).rejects.toThrow('down');
  expect(await leave()).toBeUndefined();
  all.mockResolvedValue(visits(former, { _id: 'new', patientId: 'p1' }));
  expect(await leave()).toMatchObject({ visitId: 'new' });
  // A row with the number that people read out alone names no record, and somebody without one is a stranger.
  all.mockResolvedValue(visits({ _id: 'nobody' }));
  expect(await findVisit({ _id: 'VEL-100001', type: 'ED' })).toBeUndefined();
});
