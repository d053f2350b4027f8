/*
 * Column definitions for tables of bookings, in which `value` gives the plain text and `cell`
 * draws it.
 */
import { PersonCell } from '#ui/people/PersonCell';
import type { Column } from '#ui/table/tableRules';
import type { TheatreBooking } from '../services/theatreBooking';
import { tellingApart } from './caseRules';
import { EmergencyMark, OperationName } from './Operation';

export const patientColumn: Column<TheatreBooking> = {
  id: 'patient',
  title: 'Patient',
  // Only the text falls back to 'Unknown'; the cell passes on the name as it is.
  value: row => row.patientNameSnapshot || 'Unknown',
  cell: row => <PersonCell name={row.patientNameSnapshot} detail={tellingApart(row)} />,
};

export const procedureColumn: Column<TheatreBooking> = {
  id: 'procedure',
  title: 'Procedure',
  // Repeated in the cell, since OperationName would otherwise show its own 'Procedure'.
  value: row => row.procedureNameSnapshot || '--',
  cell: row => (
    <span className="th-procedure">
      {row.isEmergency && <EmergencyMark />}
      <OperationName of={row.procedureNameSnapshot || '--'} />
    </span>
  ),
  whole: true,
};
