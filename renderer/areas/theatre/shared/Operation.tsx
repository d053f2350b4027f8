import { Text } from '@mantine/core';
import type { ReactNode } from 'react';
import { useRosterZone } from '#areas/staff/services/useRosterClock';
import { Tag } from '#ui/badges/Tag';
import { CellLines } from '#ui/table/CellLines';
import type { TheatreBooking } from '../services/theatreBooking';
import { sideQuestion, sidesIn, startText } from './caseRules';
import './operation.css';

export { OpenCounts } from '#areas/patients/shared/cards/OpenCounts';

/** The name of an operation with each side standing out. */
export const OperationName = ({ of: procedure }: { of: string }) => (
  <span>
    {sidesIn(procedure || 'Procedure').map(({ from, text, isSide }) =>
      isSide ? (
        <mark key={from} className="th-side">
          {text}
        </mark>
      ) : (
        text
      ),
    )}
  </span>
);

/** Under a field: another side than that of the operation is asked about, and blocks nothing. */
export function SideQuestion({ of: procedure, text }: { of: string; text: string }) {
  const question = sideQuestion(procedure, text);
  return (
    question && (
      <Text size="sm" c="red.7" fw={600} role="status" mb="xs">
        {question}
      </Text>
    )
  );
}

/** An emergency goes before what was planned. */
export const EmergencyMark = () => (
  <i className="th-emg" title="Emergency case">
    EMG
  </i>
);

/** Who must not be left alone, neither on the way nor in front of the theatre. */
export const NotAlone = ({ of }: { of: Pick<TheatreBooking, 'suicideWarnings'> }) =>
  of.suicideWarnings.map(text => (
    <span key={text}>
      <Tag color="critical" className="th-alone">
        {text}
      </Tag>
    </span>
  ));

/** The start in a list: day, time and what stands below. */
export function StartCell({ at, children }: { at: string; children?: ReactNode }) {
  const [day, time] = startText(at, useRosterZone()).split(' · ');
  return (
    <CellLines>
      {day}
      {time && <span>{time}</span>}
      {children}
    </CellLines>
  );
}
