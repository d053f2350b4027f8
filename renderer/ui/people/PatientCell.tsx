import type { ReactNode } from 'react';
import { nameWithMark } from '#core/display/babies';
import { PersonCell } from './PersonCell';
import { type PatientLike, patientAge, patientName, patientNumber } from './patientFacts';
import { patientDeath } from './patientIdentity';

interface PatientCellProps {
  patient: PatientLike;
  picture?: string;
  mark?: ReactNode;
  /** A line of its own below, such as the number that another house gave. */
  under?: ReactNode;
}

/** A patient in a list: name, and below it the number and the age that tell two of one name apart. */
export function PatientCell({ patient, picture, mark, under }: PatientCellProps) {
  const death = patientDeath(patient);
  const facts = [patientNumber(patient), patientAge(patient), death];
  const detail = facts.filter(Boolean).join(' · ');
  return (
    <PersonCell
      name={nameWithMark(patientName(patient), patient)}
      detail={
        under ? (
          <>
            <span className={death ? undefined : 'ui-person-facts'}>{detail}</span>
            <br />
            {under}
          </>
        ) : (
          detail
        )
      }
      isDetailWhole={death !== '' || Boolean(under)}
      picture={picture}
      mark={mark}
    />
  );
}
