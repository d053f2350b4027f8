/*
 * Describes the columns of the department's patient table, each with the value it stands for and
 * how its cell is drawn. The last column rests on statusOf, which reduces findings, condition and
 * visit to one word. Assigning staff comes in as a callback, so the columns hold no state of their
 * own.
 */
import { UnstyledButton } from '@mantine/core';
import { ConditionTag } from '#areas/patients/shared/ConditionTag';
import { counted } from '#core/display/counts';
import { inWords } from '#core/kit/words';
import { StateTag } from '#ui/badges/StateTag';
import { vocabulary } from '#ui/badges/vocabulary';
import { patientName } from '#ui/people/patientFacts';
import { CellLines } from '#ui/table/CellLines';
import { dayColumn, patientColumn, twoLines } from '#ui/table/columns';
import type { Column } from '#ui/table/tableRules';
import type { Enrolment } from '../../services/enrolment';
import { riskShown } from '../../shared/DepartmentPatientsTable';
import { daysLate, dueDay } from '../../shared/workspaceRules';
import { RISK_LEVELS } from '../../vocabulary';

const ENCOUNTER_TYPES = vocabulary({ IPD: ['IPD'], OPD: ['OPD'], ED: ['ED'] });

/** How somebody is today: their condition counts before how far the visit has come. Without a visit nobody has looked. */
export function statusOf({ condition, criticalFindings, encounterStatus }: Enrolment): string {
  // The first match wins: one finding makes the patient "critical" even where the condition says
  // "warning" and a visit is under way.
  if (criticalFindings.length > 0) return 'critical';
  if (condition === 'critical' || condition === 'warning') return condition;
  // A missing encounter status and "none" mean the same here.
  return encounterStatus && encounterStatus !== 'none' ? encounterStatus : 'no visit now';
}

/**
 * Raises each letter that does not follow another letter, so the words "no visit now" become "No
 * Visit Now". Accented letters count as letters too, so a word is not raised again in its middle.
 */
const titled = (code: string) =>
  inWords(code).replace(/(?<!\p{L})\p{L}/gu, letter => letter.toLocaleUpperCase());

/** `assign` is offered in sight to those whom nobody looks after. */
export const patientColumns = (assign?: (enrolment: Enrolment) => void): Column<Enrolment>[] => [
  patientColumn(row => row),
  {
    id: 'type',
    title: 'Type',
    value: row => row.encounterType,
    sortable: false,
    cell: twoLines(
      row => (row.encounterType ? <ENCOUNTER_TYPES.Badge of={row.encounterType} /> : '--'),
      row => row.ward || '--',
    ),
  },
  {
    id: 'diagnosis',
    title: 'Diagnosis',
    value: row => row.diagnosis,
    whole: true,
    sortable: false,
    cell: row => <CellLines>{row.diagnosis || '--'}</CellLines>,
  },
  {
    id: 'doctor',
    title: 'Doctor',
    value: row => row.doctorName,
    sortable: false,
    // A name does not prove an assignment in this department; isSeenElsewhere adds the note that
    // says so. The button stands only where there is no name, while the table's row action also
    // reaches patients who have a doctor.
    cell: row =>
      row.doctorName ? (
        <CellLines>
          {row.doctorName}
          {row.isSeenElsewhere && <small className="dpa-nobody">Not assigned here</small>}
        </CellLines>
      ) : (
        <CellLines>
          <i className="dpa-nobody">{row.isSeenElsewhere ? 'Not assigned here' : 'Not Assigned'}</i>
          {assign && (
            <UnstyledButton
              className="dpa-assign"
              aria-label={`Assign Staff to ${patientName(row)}`}
              onClick={() => assign(row)}
            >
              Assign Staff
            </UnstyledButton>
          )}
        </CellLines>
      ),
  },
  dayColumn('lastVisitAt', 'Last visit', row => row.lastVisitAt, { missing: '--' }),
  {
    id: 'nextDueAt',
    title: 'Next follow-up',
    value: row => row.nextDueAt,
    // A missed follow-up with no next one reads "None planned" plus the day missed, while plain
    // "None" means that neither is known. Missed and late are separate lines and can both appear.
    cell: row => {
      const late = daysLate(row.nextDueAt);
      return (
        <CellLines>
          {row.nextDueAt ? dueDay(row.nextDueAt) : row.missedAt ? 'None planned' : 'None'}
          {row.missedAt && <small className="dpa-late">Missed {dueDay(row.missedAt)}</small>}
          {late > 0 && <small className="dpa-late">{counted(late, 'day')} late</small>}
        </CellLines>
      );
    },
  },
  {
    id: 'riskLevel',
    title: 'Status, risk',
    value: statusOf,
    // Findings are shown by ConditionTag, anything else as the status word. Whether the risk is
    // added is left to riskShown, but a level that was never set is said in words, so that its
    // absence is not taken for low risk.
    cell: row => {
      const status = statusOf(row);
      return (
        <CellLines>
          <span>
            {row.criticalFindings.length > 0 ? (
              <ConditionTag of={row} />
            ) : (
              <StateTag>{titled(status)}</StateTag>
            )}
          </span>
          {riskShown(row) && <small data-risk={row.riskLevel}>{RISK_LEVELS.label(row.riskLevel)} risk</small>}
          {!row.riskLevel && <small>Risk not set</small>}
        </CellLines>
      );
    },
  },
];
