import type { Place } from '#servers/shared/roster/records';
import { localDay } from '#servers/shared/roster/times';
import { type Sample, sampleId } from '../kit/sample';

interface Booking {
  scheduledStart: string;
  facilityId: string;
}

/** Operations have two of those who are rostered to theatre on their day; the rest of the team is still to be found. */
export function caseTeams(sample: Sample): object[] {
  const places = sample
    .rows<Place>('ehr/roster-shifts')
    .filter(each => each.unitType === 'theatre' && each.assignedNurseId);
  return sample.rows<Booking>('ehr/theatre-bookings').flatMap((booking, index) => {
    const day = localDay(booking.scheduledStart);
    const there = places.filter(each => each.shiftDate === day);
    return ['scrub', 'circulating'].flatMap((role, at) => {
      const staffId = there[(index + at) % Math.max(1, there.length)]?.assignedNurseId;
      if (!staffId || there.length < 2) return [];
      const _id = sampleId('case staff', `${booking._id} ${role}`);
      const { facilityId } = booking;
      return [{ _id, id: _id, bookingId: booking._id, staffId, role, isLead: at === 0, facilityId }];
    });
  });
}
