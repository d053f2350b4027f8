/*
 * Pairs the last nurses of harbour's staff with the rows of ASKED, position by position, so that
 * the sample holds approved, pending and rejected leave.
 */
import { type Sample, sampleId } from '../kit/sample';
import { harbour } from './facilities';
import type { StaffMember } from './staff';

/** Leave that somebody has asked for, or that was recorded for them. */
export interface Leave {
  /** The staff record's identifier. */
  staffId: string;
  staffName?: string;
  staffEmail?: string;
  startDate: string;
  endDate: string;
  leaveType?: string;
  reason?: string;
  /** pending, approved, approved_pending_cover or rejected. */
  status: string;
  reviewNotes?: string;
  reviewedBy?: string;
  reviewedByName?: string;
  facilityId?: string;
  createdAt?: string;
}

/**
 * from and to are day offsets handed to sample.day. Equal values, such as 9 and 9, make a leave of
 * a single day.
 */
const ASKED: readonly [from: number, to: number, type: string, reason: string, status: string][] = [
  [-2, 4, 'annual', 'Annual Leave', 'approved'],
  [-1, 1, 'sick', 'Sick Leave — influenza', 'approved'],
  [6, 12, 'annual', 'Annual Leave — family visit in Lae', 'pending'],
  [9, 9, 'study', 'Study Leave — resuscitation course', 'pending'],
  [3, 5, 'other', 'Personal Leave', 'pending'],
  [14, 20, 'annual', 'Annual Leave', 'rejected'],
];

/** Nobody who signs in by the name of a role is away. */
export function leaves(sample: Sample): object[] {
  // Cutting to the length of ASKED keeps the lookup below within its rows. With only four such
  // nurses, the first four rows are used and the rest are left out.
  const people = sample
    .rows<StaffMember & { email: string; title: string }>('ehr/staff')
    .filter(each => each.role === 'Nurse' && each.facilityId === harbour._id)
    .slice(-ASKED.length);
  return people.map((person, at) => {
    const [from, to, leaveType, reason, status] = ASKED[at]!;
    // The id rests on the position, not on the person: another nurse in the same place takes over
    // the same id.
    const _id = sampleId('leave', at);
    return {
      _id,
      id: _id,
      staffId: person._id,
      staffName: person.name,
      staffEmail: person.email,
      startDate: sample.day(from),
      endDate: sample.day(to),
      leaveType,
      reason,
      status,
      facilityId: harbour._id,
      createdAt: sample.time(-6 - at, 10),
    };
  });
}
