import { isCriticalFlag, type LabFlag, type LabResult } from '#areas/laboratory/services/labResult';
import { readableUnits } from '#core/display/measures';
import { formatDateTime } from '#core/kit/dates';
import { vocabulary } from '#ui/badges/vocabulary';

/** How a result is to be taken; what nobody has judged has no word. */
export const resultFlag = vocabulary({
  critical: ['Critical'],
  'critical high': ['Critical high', 'critical'],
  'critical low': ['Critical low', 'critical'],
  high: ['High', 'urgent'],
  low: ['Low', 'info'],
  abnormal: ['Abnormal', 'urgent'],
  normal: ['Normal'],
});

export const isAbnormalFlag = (flag: LabFlag): boolean => flag !== '' && flag !== 'normal';

/** The worst first: critical, outside the range, then the rest. */
export const resultRank = ({ flag }: Pick<LabResult, 'flag'>): number =>
  isCriticalFlag(flag) ? 2 : isAbnormalFlag(flag) ? 1 : 0;

/** "7.4 mmol/L", kept on one line. */
export const resultValue = ({
  value,
  unit,
  isDoubtful,
}: Pick<LabResult, 'value' | 'unit' | 'isDoubtful'>): string => {
  const found = readableUnits([value, value && !value.endsWith(unit) && unit].filter(Boolean).join('\u00a0'));
  return isDoubtful ? `${found}, may be wrong` : found;
};

/** Who was told of a critical result, as far as the record says it: nobody may take a call for made that was not. */
export function criticalCallText(result: LabResult): string {
  const { notifiedTo, notifiedAt, notifiedBy, readBackBy, notifiedNotes } = result;
  if (!notifiedTo && !notifiedAt) return 'No record that the ordering clinician was told.';
  const whom = [notifiedTo || 'the ordering clinician', notifiedAt && formatDateTime(notifiedAt, 'short')];
  // A message lies somewhere until it is read.
  const isUnread = notifiedBy === 'message' && !readBackBy;
  const told = `${isUnread ? 'Message sent' : 'Told'} to ${whom.filter(Boolean).join(', ')}`;
  const end = isUnread ? ', not noted yet' : readBackBy && `, read back by ${readBackBy}`;
  return [`${told}${end}.`, notifiedNotes].filter(Boolean).join(' ');
}
