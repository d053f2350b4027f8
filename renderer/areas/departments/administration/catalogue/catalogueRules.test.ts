import { expect, test } from 'vitest';
import { availabilityOf, catalogueOf, detailOf, sortCatalogue } from './catalogueRules';

const { entries } = catalogueOf({
  entries: [
    { code: 'ONCOLOGY', name: 'Cancer Unit', category: 'Medical', availability: 'included' },
    { code: 'CTS', name: 'Heart Surgery', category: 'Surgical', availability: 'unavailable' },
    {
      code: 'TRP',
      name: 'Transplants',
      category: 'Surgical',
      availability: 'unavailable',
      pendingRequestId: 'r1',
      limitReached: true,
    },
    {
      code: 'DENT',
      name: 'Dental',
      category: 'Medical',
      availability: 'optional',
      limitReached: true,
      liveData: { futureAppointments: 1, openAdmissions: 0 },
      department: { id: 'd1', name: 'Dental', state: 'read_only', stateReason: 'Closes' },
    },
  ],
});

test('what was asked for stands with its category, not above the level', () => {
  const { groups, above } = sortCatalogue(entries, '');
  expect(groups.map(each => [each.category, each.entries.length])).toEqual([
    ['Medical', 2],
    ['Surgical', 1],
  ]);
  expect(above.map(each => each.code)).toEqual(['CTS']);
  expect(sortCatalogue(entries, 'onc').groups[0]?.entries[0]?.code).toBe('ONCOLOGY');
});

test('a limit hinders only what does not run and could', () => {
  expect(entries.map(detailOf)).toEqual(['', '', '', '1 upcoming appointment · Closes']);
  expect(entries.map(availabilityOf)).toEqual(['included', 'unavailable', 'unavailable', 'optional']);
});
