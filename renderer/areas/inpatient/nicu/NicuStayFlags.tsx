/*
 * Tags a stay with when the next vitals are due and, past the newborn window, with a call to
 * review it. The chip also works alone.
 */
import { Tag } from '#ui/badges/Tag';
import { useMinute } from '#ui/data/useMinute';
import type { NicuAdmission } from '../services/nicuAdmission';
import { isNicuStayPastAge, nicuVitalsDue, nicuVitalsDueText } from '../services/nicuRules';

interface OfStay {
  admission: NicuAdmission;
  /** In milliseconds; the present minute when left out. */
  now?: number;
}

/**
 * An unknown state is as loud as an overdue one, so it can't pass for "ok".
 */
const TONES = { overdue: 'critical', unknown: 'critical', due: 'warning', ok: 'neutral' } as const;

/** When the baby has to be looked at again. */
export function NicuVitalsDueChip({ admission, now: asked }: OfStay) {
  // Called even when a time is given, since hooks must run on every render; the given time then
  // wins.
  const minute = useMinute().getTime();
  const now = asked ?? minute;
  const due = nicuVitalsDue(admission, now);
  return (
    <Tag color={TONES[due.state]} title={`Every ${due.intervalHours} h`}>
      {nicuVitalsDueText(due, now)}
    </Tag>
  );
}

export const NicuStayFlags = ({ admission, now }: OfStay) => (
  <>
    <NicuVitalsDueChip admission={admission} now={now} />{' '}
    {isNicuStayPastAge(admission, now) && (
      <Tag color="warning" title="Past the newborn window: review for the PICU or a paediatric ward">
        Long stay: review
      </Tag>
    )}
  </>
);
