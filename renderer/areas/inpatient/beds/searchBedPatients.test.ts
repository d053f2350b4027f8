import { afterEach, expect, test, vi } from 'vitest';
import { type Bed, bedManagementService, type Ward } from '../services/bedManagementService';
import { searchBedPatients } from './searchBedPatients';

afterEach(() => vi.restoreAllMocks());

const bed = (bedNumber: string, status: string, patientName: string): Bed => ({
  ...{ id: bedNumber, bedNumber, bedType: 'standard', wardId: 'w', status },
  ...{ patientId: `p ${bedNumber}`, patientName, patient: { mrn: `MRN ${bedNumber}` } },
});

test('of two with one name both are found, also whose discharge is under way', async () => {
  vi.spyOn(bedManagementService, 'getBedTiles').mockResolvedValue([
    bed('A1', 'occupied', 'Mary Kila'),
    bed('A2', 'pending_discharge', 'Mary Kila'),
    bed('A3', 'cleaning', 'Mary Kila'),
  ]);
  const ward = { id: 'w', name: 'Medical Ward', type: 'general', totalBeds: 3 } satisfies Ward;
  const found = await searchBedPatients('kila', [ward]);
  expect(found.map(({ bedNumber, who }) => [bedNumber, who])).toEqual([
    ['A1', 'MRN A1'],
    ['A2', 'MRN A2'],
  ]);
});
