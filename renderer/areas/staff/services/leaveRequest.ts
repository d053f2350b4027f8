import { asNumber, inside, isRecord, writtenRecord } from '#core/kit/answers';
import { code, day, person, type RecordBy, recordReader, reference, text } from '#core/kit/records';
import { leaveImpactOf } from './rosterRecords';

/** Leave that somebody has asked for, or that was recorded for them. */
export const leaveRequestOf = recordReader(
  'leaveRequest',
  {
    /** The staff record. */
    staffId: reference('staffId', 'staff'),
    staffName: person('staffName', 'staff', 'user'),
    staffEmail: text('staffEmail', 'staff.email', 'user.email'),
    startDate: day('startDate'),
    endDate: day('endDate'),
    leaveType: code('leaveType', 'type'),
    /** What was asked for stands in it too: "Study Leave: resuscitation course". */
    reason: text('reason'),
    status: code('status'), // pending, approved, approved_pending_cover, rejected
    /** What it did to the shifts when it was decided on. */
    coverImpact: ({ coverageImpactSnapshot }) =>
      isRecord(coverageImpactSnapshot) ? leaveImpactOf(coverageImpactSnapshot) : undefined,
    /** The deadline of a roster that had passed when it was asked for. */
    cutoffMissed: day('cutoffMissed'),
    reviewNotes: text('reviewNotes'),
    reviewedBy: person('reviewedByName', 'reviewedBy'),
    createdAt: text('createdAt'),
  },
  'leaves',
  'requests',
);
export type LeaveRequest = RecordBy<typeof leaveRequestOf>;

/** How many shifts a decision has freed. */
export const vacatedIn = (answer: unknown): number =>
  asNumber(inside(writtenRecord(answer).rosterResolution).slotsVacated) ?? 0;

/** What somebody is told who has recorded leave: its shifts have nobody now. */
export function leaveRecorded(name: string, answer: unknown): string {
  const vacated = vacatedIn(answer);
  return `Leave recorded for ${name}${vacated > 0 ? ` — ${vacated} shift(s) now need cover` : ''}`;
}
