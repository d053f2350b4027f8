/*
 * Checks the texts and orders on which a nurse relies when a doctor is needed: who is listed for a
 * patient, what is reported after a flag, and whom to ring. Raw rows pass through careAssignmentOf
 * and onCallEntryOf first, so the tests also cover how server fields are read. No server is
 * involved; the functions get their data directly.
 */
import { expect, test } from 'vitest';
import { careAssignmentOf } from '#areas/patients/services/careAssignment';
import { onCallEntryOf } from '#areas/staff/services/rosterRecords';
import { searchDoctors, treatingDoctors } from './doctorContacts';
import { summarizeFlag } from './flagForDoctor';
import { nearestFirst, whomToCall } from './useDoctorsNow';

test('each doctor of the care team stands once, the primary one first', () => {
  const row = (doctorId: string, doctorName: string, more: object) =>
    careAssignmentOf({ doctorId, doctorName, ...more });
  // Ada's explicit row replaces her implied one but keeps both departments. Zoe's later consulting
  // row does not displace her primary one, and the nurse drops out.
  const team = treatingDoctors([
    row('n1', 'Ruth Morea', { role: 'nurse' }),
    row('d1', 'Ada Smith', { isImplicit: true, departmentName: 'Surgery' }),
    row('d2', 'Zoe Ravu', { role: 'Primary', departmentName: 'Medicine' }),
    row('d1', 'Ada Smith', { role: 'consulting', departmentName: 'Medicine' }),
    row('d2', 'Zoe Ravu', { role: 'consulting' }),
  ]);
  expect(team.map(({ name, role, isImplicit, department }) => [name, role, isImplicit, department])).toEqual([
    ['Zoe Ravu', 'primary', false, 'Medicine'],
    ['Ada Smith', 'consulting', false, 'Surgery, Medicine'],
  ]);
});

test('a doctor keeps their name when only a specialty is nested', () => {
  const row = {
    _id: 's1',
    userId: 'u1',
    firstName: 'Ada',
    lastName: 'Smith',
    doctor: { specialization: 'Cardiology' },
  };
  const [contact] = treatingDoctors([careAssignmentOf(row)]);
  expect(contact).toMatchObject({ id: 'u1', name: 'Ada Smith', specialization: 'Cardiology' });
  // The words may match in different fields: "card" in the specialization, "smith" in the name.
  expect(searchDoctors([contact!], 'card smith')).toHaveLength(1);
  expect(searchDoctors([contact!], 'card jones')).toHaveLength(0);
  expect(searchDoctors([contact!], ' ')).toHaveLength(0);
});

test.each([
  [[], 'error', 'Nobody was selected, so nothing was sent.'],
  [[true], 'success', 'Flag sent to Dr 0.'],
  [[true, true], 'success', 'Flag sent to 2 doctors.'],
  [[true, false, true], 'partial', 'Sent to 2 of 3. Could not reach Dr 1 — contact them another way.'],
  [[false], 'error', 'Could not reach Dr 0. Nothing was sent.'],
  [[false, false], 'error', 'Could not reach any of them (Dr 0, Dr 1). Nothing was sent.'],
])('sent to %o', (outcomes, level, message) => {
  // Names are numbered by position, so in [true, false, true] the one who was missed is Dr 1.
  const results = outcomes.map((ok, at) => ({ name: `Dr ${at}`, ok }));
  expect(summarizeFlag(results)).toEqual({ level, message });
});

test('whoever got no alert has to be called', () => {
  const results = [{ name: 'Dr 0', ok: true, isUnalerted: true }];
  expect(summarizeFlag(results)).toEqual({
    level: 'partial',
    message: 'Only a message was sent to Dr 0: call them.',
  });
});

test.each([
  ['on', 'Ada', 'Ben', 'the prescriber, Dan'],
  ['off', 'Ada', 'Ben', 'Ada, who treats them. Dan, who prescribed it, is off duty'],
  ['off', '', 'Ben', 'Ben, on call, 7123, called in now. Dan, who prescribed it, is off duty'],
  ['off', '', '', 'the prescriber, Dan (off duty)'],
  ['unknown', '', 'Ben', 'the prescriber, Dan, or Ben, on call, 7123, called in now'],
  ['unknown', '', '', 'the prescriber, Dan'],
] as const)('prescriber\'s duty %s, at work "%s", on call "%s": call %s', (duty, atWork, onCall, text) => {
  const called = { status: 'called_out', releasedAt: '' };
  // An empty name stands for nobody: it makes the value an empty string, which the call below
  // turns into undefined.
  const [treating, rung] = [atWork && { name: atWork }, onCall && { ...called, name: onCall, phone: '7123' }];
  expect(whomToCall({ name: 'Dan', duty }, treating || undefined, rung || undefined)).toBe(text);
});

test('at night the doctor of the own ward is rung first, and whoever rests after a call last of all', () => {
  const entry = (name: string, more: object) =>
    onCallEntryOf({ userId: name, name, status: 'scheduled', ...more });
  // With three places, the house doctor has distance 3 and the theatre doctor 4. The scrub nurse
  // starts at 0 for the ward but gets 5 added for not being among the doctors.
  const first = (...more: ReturnType<typeof entry>[]) =>
    nearestFirst(
      [
        entry('scrub nurse', { tier: 1, unitId: 'ward' }),
        entry('of theatre', { tier: 1, unitId: 'theatre' }),
        entry('of the house', { tier: 2 }),
        ...more,
      ],
      ['ward', 'medicine', 'surgery'],
      [
        { id: 'of theatre' },
        { id: 'of the house' },
        { id: 'of the ward' },
        { id: 'surgeon', departmentId: 'surgery' },
        { id: 'physician', departmentId: 'medicine' },
      ],
    )[0]?.name;
  expect(first()).toBe('of the house');
  // Distance 0 for the ward outweighs tier 3.
  expect(first(entry('of the ward', { tier: 3, unitId: 'ward' }))).toBe('of the ward');
  // Neither has a unit, so the doctor's department counts: medicine is place 1 and surgery place
  // 2, whatever their tiers.
  expect(first(entry('surgeon', { tier: 1 }), entry('physician', { tier: 2 }))).toBe('physician');
  const called = { tier: 1, unitId: 'ward', status: 'called_out', releasedAt: '2030-01-01T02:00:00Z' };
  // The ward alone would put this doctor in front; the call-out with its release time takes that
  // lead away.
  expect(first(entry('of the ward', called))).toBe('of the house');
  // With nobody else to ring, the resting doctor must stay in the list.
  expect(nearestFirst([entry('of the ward', called)], ['ward'], [])).toHaveLength(1);
});
