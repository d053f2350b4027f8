/*
 * Draws the patients of the overview as a table and saves the same patients as a CSV file.
 * Incoming rows are first turned into table rows, from which columns and export read their values;
 * each keeps its source as `raw`, and that is what the callbacks receive. The vitals and allergies
 * cells normalize this source once more, into the shape that the worklist of a shift uses. The
 * column of actions is added only if the caller can handle at least one of them.
 */
import { Button } from '@mantine/core';
import { type ReactNode, useMemo } from 'react';
import { ConditionTag, dangerOf, isInDanger } from '#areas/patients/shared/ConditionTag';
import { AssignedDoctorsCell } from '#areas/patients/shared/care-team/AssignedDoctorsCell';
import type { Fields } from '#core/kit/answers';
import { saveCsv } from '#ui/files/saveFile';
import { PersonCell } from '#ui/people/PersonCell';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { AllergiesOfRow, TwoLines, VitalsOfRow } from '../shift/WorklistCells';
import { normalizeNurseRow } from '../shift/worklistRow';
import {
  ageText,
  conditionText,
  doctorsText,
  needsTriage,
  type PatientTableRow,
  statusText,
  toPatientTableRow,
  UNKNOWN,
} from './patientTableRow';
import '../shift/nurse-shift.css';

export interface NursePatientTableProps {
  /**
   * Raw rows of the answer; the table converts them itself. Pass the same array while nothing has
   * changed, as the conversion is remembered by it.
   */
  rows: readonly Fields[];
  /** ALL, IPD, OPD, ED or NO_VISIT. */
  type: string;
  isGrowing?: boolean;
  /**
   * Gets the raw row, as do the two callbacks below, and not the converted one.
   */
  onView: (patient: Fields) => void;
  /**
   * This and the next are optional: each one left out removes its button, and without both there
   * is no column for actions.
   */
  onTriage?: (patient: Fields) => void;
  onQuickVitals?: (patient: Fields) => void;
  /** Said when there are none. */
  empty?: ReactNode;
}

/**
 * The columns of the file are separate from those on the screen, because a file needs plain text
 * where the screen draws cells. A column added to one does not appear in the other.
 */
const exported: Column<PatientTableRow>[] = [
  { id: 'name', title: 'Name', value: row => row.name },
  { id: 'mrn', title: 'Patient ID', value: row => row.mrn },
  { id: 'age', title: 'Age', value: ageText },
  { id: 'type', title: 'Type', value: row => row.type },
  { id: 'condition', title: 'Condition', value: conditionText },
  { id: 'doctor', title: 'Doctor', value: doctorsText },
  { id: 'status', title: 'Status', value: statusText },
];

/** Saves the rows that are shown, named after what they are: "patients_ipd_export.csv". */
export const exportPatientTableCsv = (rows: readonly Fields[], type: string): Promise<boolean> =>
  saveCsv(`patients_${type.toLowerCase()}_export.csv`, rows.map(toPatientTableRow), exported);

/** The worklist of a shift reads the same row: its cells are used here as they are. */
const worklistRowOf = ({ raw }: PatientTableRow) => normalizeNurseRow(raw);

/**
 * Kept outside the component, so the table gets the same array at every render as long as there
 * are no actions to add.
 */
const columns: Column<PatientTableRow>[] = [
  {
    id: 'bed',
    title: 'Bed',
    // Ward, bed and type as one text, without the empty ones: ward 'B', bed '12' and 'IPD' give 'B
    // 12 IPD', an outpatient without either gives just 'OPD'.
    value: row => [row.ward, row.bed, row.type].filter(Boolean).join(' '),
    // The upper line is the bed, else 'No visit' or the type. Below it, being away goes first,
    // then the ward of an inpatient, then the status: an inpatient in bed 12 of ward B reads '12'
    // over 'B', and one without a ward shows the status there.
    cell: row => (
      <TwoLines
        under={
          row.away ? (
            <span className="ns-away">{row.away}</span>
          ) : (
            (row.type === 'IPD' && row.ward) || statusText(row)
          )
        }
      >
        {row.bed || (row.type === 'NO_VISIT' ? 'No visit' : row.type)}
      </TwoLines>
    ),
  },
  {
    id: 'patient',
    title: 'Patient',
    value: row => row.name,
    // Number and age are only drawn here; the value of the column is the name alone.
    cell: row => <PersonCell name={row.name} detail={[row.mrn, ageText(row)].join(' · ')} />,
  },
  {
    id: 'condition',
    title: 'Condition',
    value: conditionText,
    // Wide enough for a result in one line.
    cell: row => (
      <div style={{ minWidth: 148 }}>
        <ConditionTag of={row} />
      </div>
    ),
  },
  {
    id: 'vitals',
    title: 'Vitals',
    sortable: false,
    // Two of them stand under each other: what was found beside them needs a line of its own more.
    cell: row => (
      <div style={{ display: 'flex', maxWidth: 150 }}>
        <VitalsOfRow row={worklistRowOf(row)} />
      </div>
    ),
  },
  {
    id: 'allergies',
    title: 'Allergies',
    sortable: false,
    cell: row => <AllergiesOfRow row={worklistRowOf(row)} />,
  },
  {
    id: 'doctor',
    title: 'Doctor',
    value: doctorsText,
    // A missing list means that the doctors are not known, an empty one that nobody is assigned,
    // and the two must not look alike.
    cell: row =>
      row.assignedDoctors ? (
        <AssignedDoctorsCell doctors={row.assignedDoctors} emptyLabel="Not assigned" />
      ) : (
        <span title="Not known">{UNKNOWN}</span>
      ),
  },
];

/** The patients of the nurse's overview, with what she does for them most often. */
export function NursePatientTable(props: NursePatientTableProps) {
  const { rows, type, isGrowing, onView, onTriage, onQuickVitals, empty = 'No patients here' } = props;
  // Converted again only when the rows change, not each time the table is drawn.
  const shown = useMemo(() => rows.map(toPatientTableRow), [rows]);
  // Built anew whenever one of the two callbacks changes, so a caller that passes fresh functions
  // at every render gets fresh columns each time.
  const withSteps = useMemo((): Column<PatientTableRow>[] => {
    if (!onTriage && !onQuickVitals) return columns;
    const step = (label: string, title: string, run: () => void) => (
      <Button
        key={label}
        size="compact-sm"
        variant="default"
        title={title}
        onClick={event => {
          // The row opens the patient when clicked. Without this the press would bubble up to it
          // and open the patient as well as the step.
          event.stopPropagation();
          run();
        }}
      >
        {label}
      </Button>
    );
    // Triage shows only for rows that need it, and quick vitals are not offered for a patient who
    // has died. A row may therefore have an empty cell.
    const cell = (row: PatientTableRow) => (
      <span style={{ display: 'flex', gap: 6, justifyContent: 'flex-end' }}>
        {onTriage && needsTriage(row) && step('Triage', 'Triage Assessment', () => onTriage(row.raw))}
        {onQuickVitals && !row.isDeceased && step('Vitals', 'Quick Vitals', () => onQuickVitals(row.raw))}
      </span>
    );
    // A new array, because `columns` is shared by every table and must not be added to in place.
    return [...columns, { id: 'steps', title: 'Actions', cell, align: 'right' }];
  }, [onTriage, onQuickVitals]);
  // The type is part of the table's name, so the tables of inpatients and outpatients go by
  // different names. Opening a row hands the raw row to the caller.
  return (
    <DataTable
      name={`nurse patients ${type}`}
      label="Patients"
      rows={shown}
      columns={withSteps}
      people
      growing={isGrowing}
      critical={dangerOf}
      first={isInDanger}
      pageSize={25}
      onOpen={row => onView(row.raw)}
      openLabel=""
      empty={empty}
    />
  );
}
