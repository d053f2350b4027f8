/*
 * Puts one profile through switchableFacilities, with a row for each reason to keep or drop a
 * membership, and then an answer of the wrong shape.
 */
import { expect, test } from 'vitest';
import { switchableFacilities } from './facilityChoices';

/**
 * Carries no module flags, so the result shows their defaults: births off, deaths on.
 */
const hospital = { id: 'h', name: 'Riverside', organizationType: 'hospital' };

test('lists the hospitals and clinics in which somebody still works, each once', () => {
  const clinic = { id: 'c', name: 'Apia Clinic', organizationType: 'clinic', hasBirthManagement: true };
  const profile = {
    data: {
      userFacilities: [
        { facility: hospital },
        { facility: { ...hospital, name: 'Riverside again' } },
        { facility: { ...clinic, hasDeathManagement: false } },
        { facility: { id: 'p', name: 'Pharmacy', organizationType: 'pharmacy' } },
        { facility: { id: 'gone', name: 'Gone', organizationType: 'hospital' }, isActive: false },
        { facility: { id: 'left', name: 'Left', organizationType: 'hospital' }, deletedAt: '2025-01-01' },
        { facility: { id: 'shut', name: 'Shut', organizationType: 'hospital', isActive: false } },
        null,
      ],
    },
  };
  // Apia Clinic was listed later but sorts first by name. Of the two rows with id "h", the first
  // gives the name.
  expect(switchableFacilities(profile)).toEqual([
    { id: 'c', name: 'Apia Clinic', type: 'Clinic', births: true, deaths: false },
    { id: 'h', name: 'Riverside', type: 'Hospital', births: false, deaths: true },
  ]);
  // A value that is not an array yields an empty list and no error.
  expect(switchableFacilities({ userFacilities: 'none' })).toEqual([]);
});
