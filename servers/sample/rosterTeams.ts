import type { Place } from '#servers/shared/roster/records';
import { localDay } from '#servers/shared/roster/times';
import { type Sample, sampleId } from '../kit/sample';
import type { StaffMember } from './staff';

interface Booking {
  scheduledStart: string;
  facilityId: string;
  nursingStaff: { id: string }[];
}

/**
 * Operations have the nurses that their booking names, else two of those who are rostered to theatre on their day; the
 * rest of the team is still to be found.
 */
export function caseTeams(sample: Sample): object[] {
  const places = sample
    .rows<Place>('ehr/roster-shifts')
    .filter(each => each.unitType === 'theatre' && each.assignedNurseId);
  const staffIds = new Map(sample.rows<StaffMember>('ehr/staff').map(each => [each.userId, each._id]));
  return sample.rows<Booking>('ehr/theatre-bookings').flatMap((booking, index) => {
    const day = localDay(booking.scheduledStart);
    const there = places.filter(each => each.shiftDate === day);
    const named = booking.nursingStaff.flatMap(({ id }) => staffIds.get(id) ?? []);
    return ['scrub', 'circulating'].flatMap((role, at) => {
      const rostered = there[(index + at) % Math.max(1, there.length)]?.assignedNurseId;
      const staffId = named.length > 0 ? named[at] : there.length > 1 ? rostered : undefined;
      if (!staffId) return [];
      const _id = sampleId('case staff', `${booking._id} ${role}`);
      const { facilityId } = booking;
      return [{ _id, id: _id, bookingId: booking._id, staffId, role, isLead: at === 0, facilityId }];
    });
  });
}
