/**
 * Holds the kinds of leave and settles which one a request means: its own leaveType, else the name
 * its reason starts with ("Sick leave: flu" gives sick), else annual.
 */
export const LEAVE_TYPES = [
  { code: 'annual', name: 'Annual leave', days: 20 },
  { code: 'sick', name: 'Sick leave', days: 10 },
  { code: 'study', name: 'Study leave', days: 5 },
  { code: 'maternity', name: 'Maternity leave' },
  { code: 'bereavement', name: 'Bereavement leave' },
  { code: 'other', name: 'Other leave' },
];

/** Requests of nurses name the kind of leave in their reason. */
export const typeOf = ({ leaveType, reason = '' }: { leaveType?: string; reason?: string }): string =>
  leaveType ??
  LEAVE_TYPES.find(({ name }) => reason.toLowerCase().startsWith(name.toLowerCase()))?.code ??
  'annual';
