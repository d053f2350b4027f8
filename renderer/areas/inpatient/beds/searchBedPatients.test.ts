/*
 * Checks the patient search with stubbed bed tiles and one stay that has no bed.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { bedOf } from '../services/bed';
import { bedManagementService, type Ward } from '../services/bedManagementService';
import { stayOf } from '../services/stay';
import { searchBedPatients } from './searchBedPatients';

afterEach(() => vi.restoreAllMocks());

const bed = (bedNumber: string, status: string, name: string) =>
  bedOf({
    id: bedNumber,
    bedNumber,
    wardId: 'w',
    status,
    patientId: `p ${bedNumber}`,
    patient: { name, mrn: `MRN ${bedNumber}` },
  });

test('of several with one name all are found, also whose discharge is under way and who waits for a bed', async () => {
  vi.spyOn(bedManagementService, 'getBedTiles').mockResolvedValue([
    bed('A1', 'occupied', 'Mary Kila'),
    bed('A2', 'pending_discharge', 'Mary Kila'),
    bed('A3', 'cleaning', 'Mary Kila'),
  ]);
  const waiting = stayOf({ id: 's', status: 'active', patient: { name: 'Mary Kila', mrn: 'MRN 7' } });
  const ward = { id: 'w', name: 'Medical Ward', type: 'general', totalBeds: 3 } satisfies Ward;
  const found = await searchBedPatients('kila', [ward], [waiting]);
  // Whoever waits comes before those in beds. A3 carries the same name, but a bed in cleaning is
  // not held and drops out. Since there are matches, the search returns before it asks for
  // allocations, which therefore need no stub.
  expect(found.map(({ place, who }) => [place, who])).toEqual([
    ['Admitted, without a bed', 'MRN 7'],
    ['Bed A1, Medical Ward', 'MRN A1'],
    ['Bed A2, Medical Ward', 'MRN A2'],
  ]);
});
