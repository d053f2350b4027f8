/*
 * Draws the table cells for readiness, outcome and wound check from the two optional parts of a
 * waiting list entry. Each shows a dash where its part is absent, else a tag with a small line of
 * detail below.
 */
import type { ReactNode } from 'react';
import { formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { CellLines } from '#ui/table/CellLines';
import { ASA_GRADES, CLAVIEN_GRADES, FOLLOW_UP_OUTCOMES } from './surgeryWords';
import type { SurgicalWaitlistEntry } from './waitlistRecords';

/**
 * Only these two parts are asked for, so a whole register row fits as well.
 */
interface CellProps {
  entry: Pick<SurgicalWaitlistEntry, 'readiness' | 'followUp'>;
}

/**
 * An empty detail leaves out the second line altogether.
 */
const Cell = ({ state, detail }: { state: ReactNode; detail: string }) => (
  <CellLines>
    <span>{state}</span>
    {detail && <small>{detail}</small>}
  </CellLines>
);

/** Whether the patient can go to theatre, and what is missing. */
export function SurgeryReadinessCell({ entry: { readiness } }: CellProps) {
  if (!readiness) return '—';
  const { ready, gated, blockers, consent, asaGrade, workupDone, workupTotal } = readiness;
  // Not ready with blockers "consent" and "blood" reads "Needs consent + blood". The detail leaves
  // out a missing grade, and the work-up where its total is 0.
  return (
    <Cell
      state={
        ready ? (
          <Tag color="good">{gated ? 'Ready' : 'No gate'}</Tag>
        ) : (
          <Tag color="warning">Needs {blockers.join(' + ')}</Tag>
        )
      }
      detail={[
        consent ? 'consent ✓' : 'consent ✕',
        asaGrade && ASA_GRADES.label(asaGrade),
        workupTotal > 0 && `work-up ${workupDone}/${workupTotal}`,
      ]
        .filter(Boolean)
        .join(' · ')}
    />
  );
}

/** How it went after the operation. */
export function SurgeryOutcomeCell({ entry: { followUp } }: CellProps) {
  if (!followUp) return '—';
  const { outcome, clavienGrade } = followUp;
  return (
    <Cell
      state={outcome ? <FOLLOW_UP_OUTCOMES.Badge of={outcome} /> : <Tag color="warning">Not recorded</Tag>}
      detail={clavienGrade && CLAVIEN_GRADES.label(clavienGrade)}
    />
  );
}

export function WoundCheckCell({ entry: { followUp } }: CellProps) {
  // Without a due day there is a dash, even if a check was noted as done.
  if (!followUp?.woundCheckDue) return '—';
  const { woundCheckDue, woundCheckDone, woundCheckAt, woundCheckOverdue } = followUp;
  // Done is asked first, so a check made late no longer shows as overdue.
  if (woundCheckDone)
    return <Cell state={<Tag color="good">Checked</Tag>} detail={formatDay(woundCheckAt)} />;
  return (
    <Cell
      state={woundCheckOverdue ? <Tag color="critical">Overdue</Tag> : <Tag color="neutral">Due</Tag>}
      detail={formatDay(woundCheckDue)}
    />
  );
}
