import { Tag } from '#ui/badges/Tag';
import {
  isNicuStayPastAge,
  type NicuAdmission,
  nicuVitalsDue,
  nicuVitalsDueText,
} from '../services/nicuRules';

interface OfStay {
  admission: NicuAdmission;
  /** In milliseconds. */
  now?: number;
}

const TONES = { overdue: 'critical', unknown: 'critical', due: 'warning', ok: 'good' } as const;

/** When the baby has to be looked at again. */
export function NicuVitalsDueChip({ admission, now = Date.now() }: OfStay) {
  const due = nicuVitalsDue(admission, now);
  return (
    <Tag color={TONES[due.state]} title={`Every ${due.intervalHours} h`}>
      {nicuVitalsDueText(due, now)}
    </Tag>
  );
}

export const NicuStayFlags = ({ admission, now = Date.now() }: OfStay) => (
  <>
    <NicuVitalsDueChip admission={admission} now={now} />{' '}
    {isNicuStayPastAge(admission, now) && (
      <Tag color="warning" title="Past the newborn window: review for the PICU or a paediatric ward">
        Long stay: review
      </Tag>
    )}
  </>
);
