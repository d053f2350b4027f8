import { type Sample, sampleId } from '../kit/sample';
import { harbour } from './facilities';
import type { StaffMember } from './staff';

const SHIFTS = [
  { code: 'D', label: 'Day', startTime: '08:00', endTime: '16:00', colour: '#0EA5E9', hours: [8, 16] },
  { code: 'L', label: 'Late', startTime: '14:00', endTime: '22:00', colour: '#F59E0B', hours: [14, 22] },
  { code: 'N', label: 'Night', startTime: '22:00', endTime: '07:00', colour: '#6366F1', hours: [22, 31] },
] as const;

/** Four weeks of shifts for every doctor and nurse: five days on, two off, a night now and then. */
export function rosterShifts(sample: Sample): object[] {
  const staff = sample
    .rows<StaffMember>('ehr/staff')
    .filter(each => /doctor|nurse|physician/i.test(each.role) && each.facilityIds.includes(harbour._id));
  return staff.flatMap((person, at) =>
    Array.from({ length: 36 }, (_, index) => index - 7).flatMap(day => {
      const turn = (day + at + 70) % 7;
      if (turn > 4) return [];
      const { hours, ...shift } = SHIFTS[turn === 4 && at % 2 ? 2 : (at + Math.floor((day + 70) / 7)) % 2]!;
      const _id = sampleId('roster shift', `${person._id} ${day}`);
      const [from, to] = hours;
      return {
        _id,
        id: _id,
        unitName: person.department,
        unitType: 'department',
        shiftDate: sample.day(day),
        shiftStart: sample.time(day, from),
        shiftEnd: sample.time(day + Math.floor(to / 24), to % 24),
        shiftDefinition: shift,
        roleRequired: person.role,
        status: 'assigned',
        assignedNurseId: person.userId,
        assignedStaffName: person.name,
        facilityId: person.facilityId,
      };
    }),
  );
}
