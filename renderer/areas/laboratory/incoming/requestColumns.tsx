/*
 * Defines how an incoming request is laid out as a table row, from its priority to its state. Most
 * columns give a plain value beside the cell that is drawn. The cells take their wording from the
 * inbox rules, so the table itself decides nothing about a request's state.
 */
import type { Column } from '#ui/table/tableRules';
import { LabPatientCell, labPatientName } from '../shared/requests/LabPatientCell';
import { OrderedTests } from '../shared/requests/OrderedTests';
import { PriorityCell } from '../shared/requests/PriorityCell';
import { turnaroundStatus } from '../shared/requests/turnaround';
import { type IncomingRequestRow, requestAge } from './inboxRules';
import { RequestState } from './StatusPillBadge';

/** A request in a list: how soon, whose, what, by whom, and how far it is. */
export const requestColumns: Column<IncomingRequestRow>[] = [
  {
    id: 'priority',
    title: 'Priority',
    width: 132,
    sortable: false,
    // The first column's value names the row: "Accept Mary Kila".
    value: labPatientName,
    cell: row => <PriorityCell of={row} turnaround={turnaroundStatus(row)} />,
  },
  {
    id: 'patient',
    title: 'Patient',
    value: labPatientName,
    cell: row => <LabPatientCell of={row} external={row._isExternalOrder} />,
  },
  {
    id: 'tests',
    title: 'Tests',
    // The joined names, the same text that the cell is given to draw.
    value: row => row.testLabel,
    cell: row => <OrderedTests of={row.testLabel} />,
  },
  {
    id: 'from',
    title: 'Requested',
    value: row => row.doctor,
    // Without a known requester the request number takes the first line, and a referring
    // laboratory takes the place of the age in the second.
    cell: row => (
      <span className="lab-two">
        <span>{row.doctor === '—' ? row.rxId : row.doctor}</span>
        <small>
          {row.referredFromLaboratoryName
            ? `Referred from ${row.referredFromLaboratoryName}`
            : requestAge(row)}
        </small>
      </span>
    ),
  },
  { id: 'status', title: 'Status', cell: row => <RequestState of={row} /> },
];
