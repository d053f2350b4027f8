/*
 * Pins the exact wording and line order of the exported profile and the two forms of its file
 * name, going through the service's own mapping of a raw record.
 */
import { expect, test } from 'vitest';
import { doctorProfileOf } from '../services/doctorsService';
import { profileFileName, profileOf, profileText } from './doctorProfile';

test('the exported profile says what is missing, and is named after the doctor where there is a number', () => {
  const ann = profileOf(doctorProfileOf({ fullName: 'Ann Lee', employeeId: 'E7', hireDate: '2019-03-04' }));
  // Only one measure is given, so the other two show how a missing percentage reads.
  expect(profileText(ann, { consultationQuality: 92 }).split('\n')).toEqual([
    'Doctor Profile — Ann Lee',
    'Specialty: --',
    'Doctor ID: E7',
    'Email: --',
    'Phone: --',
    'Room: --',
    'Address: --',
    'First Joined: 04/03/2019',
    'Emergency Contact: --',
    '',
    '--- Performance (Last 30 days) ---',
    'Consultation Quality: 92%',
    'Treatment Adherence: --%',
    'Follow-up Compliance: --%',
  ]);
  // An empty record has no employee number, so the name falls back to "export".
  expect([profileFileName(ann), profileFileName(profileOf(doctorProfileOf({})))]).toEqual([
    'doctor-profile-E7.txt',
    'doctor-profile-export.txt',
  ]);
});
