/*
 * Puts six patients in place for the morning, lets the front desk register more during the day,
 * and checks at the end that each registration was stored once.
 */
import { patientService } from '#areas/patients/services/patientService';
import type { DayPart } from '../dayPart';

const NAMES = ['Mary Kila', 'Ana Leka', 'Peter Moi', 'Tom Wari', 'Ruth Oala', 'John Toua'];

export default {
  morning: ({ facilityId }) => ({
    patients: NAMES.map((fullName, at) => {
      const [firstName, lastName] = fullName.split(' ');
      // `at` fills the last digit of the id, which keeps its length only up to ten names. The ids
      // are the same on every run.
      const _id = `5b1f1a52-0000-4000-a000-00000000000${at}`;
      return {
        _id,
        id: _id,
        firstName,
        lastName,
        fullName,
        name: fullName,
        facilityId,
        mrn: `MRN00000${at}`,
        veltoId: `VEL-10000${at}`,
        gender: at % 2 ? 'male' : 'female',
        dateOfBirth: '1980-04-02',
        condition: 'stable',
        currentFacilityIds: [facilityId],
        allergies: [],
      };
    }),
  }),

  acts: {
    'registers somebody': {
      by: 'frontdesk',
      // The text from `press` becomes the last name, and the promise below finds the new patient
      // by it.
      act: ({ press }) =>
        press('register', lastName =>
          patientService.create({ firstName: 'New', lastName, gender: 'female', dateOfBirth: '1990-04-02' }),
        ),
    },
  },

  promises: {
    'whoever was registered is there, and once': {
      broken: async ({ records, deeds, once }) =>
        once(
          deeds('register'),
          (await records('patients')).map(({ lastName }) => lastName),
        ),
    },
  },
} satisfies DayPart;
