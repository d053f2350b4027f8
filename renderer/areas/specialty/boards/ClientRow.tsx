import type { ReactNode } from 'react';
import { BoardRow } from '#ui/board/Board';
import type { PatientLike } from '#ui/people/patientFacts';
import type { SpecialtyRegisterProps } from '../shared/clinicTypes';
import { asPatient } from './boardRecords';

interface ClientRowProps extends Pick<SpecialtyRegisterProps, 'onSelect'> {
  of: PatientLike & { deptRegNo: string; phone: string; enrolmentId: string };
  color?: string;
  aside?: ReactNode;
  chips?: ReactNode;
}

/** Somebody on the list of a department: how to reach them, and the way to their enrolment. */
export const ClientRow = ({ of: client, onSelect, color, aside, chips }: ClientRowProps) => (
  <BoardRow
    patient={asPatient(client)}
    detail={client.phone || 'No phone recorded'}
    color={color}
    aside={aside}
    chips={chips}
    onOpen={client.enrolmentId ? () => onSelect({ id: client.enrolmentId }) : undefined}
  />
);
