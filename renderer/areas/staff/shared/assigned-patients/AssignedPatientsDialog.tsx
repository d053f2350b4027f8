/*
 * Shows a clinician's patients in a table that can be searched and narrowed by type, condition and
 * period. The caller supplies the rows and the state of loading; the dialog keeps nothing but the
 * filters. Each change of a filter runs the rows through filterAssigned again, and the result
 * feeds both the table and the count under the title. Patients are view-only here, and opening one
 * is left to the caller's onView.
 */
import { Button, Select } from '@mantine/core';
import { useMemo, useState } from 'react';
import { ConditionTag, conditionOf } from '#areas/patients/shared/ConditionTag';
import { capital } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { usualColor } from '#ui/badges/usualColors';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { Dialog } from '#ui/dialogs/Dialog';
import { PeriodPicker } from '#ui/inputs/PeriodPicker';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { personColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import type { AssignedPatientRow } from '../../services/assignedPatient';
import { assignedCount, CONDITIONS, filterAssigned, NO_FILTERS, TYPES } from './assignedRules';

interface AssignedPatientsDialogProps {
  title?: string;
  patients?: readonly AssignedPatientRow[];
  loading?: boolean;
  /** Why there are none: they could not be loaded. */
  failed?: string;
  onView: (patient: AssignedPatientRow) => void;
  onClose: () => void;
}

/**
 * Built from onView because the last column needs it for its button. Where a column has both,
 * `value` is the plain text of a cell and `cell` is what gets drawn, so the two must go on telling
 * the same thing.
 */
const columnsFor = (onView: (patient: AssignedPatientRow) => void): Column<AssignedPatientRow>[] => [
  personColumn('name', 'Patient', row => [row.name, row.veltoId, row.age]),
  { id: 'role', title: 'Role', value: ({ careRole }) => capital(careRole) || '--' },
  {
    id: 'place',
    title: 'Type / Ward',
    value: ({ type, ward }) => `${type} ${ward}`,
    cell: ({ type, ward }) => (
      <>
        <Tag color={usualColor(type) ?? 'neutral'}>{type}</Tag> {ward}
      </>
    ),
  },
  {
    id: 'condition',
    title: 'Condition',
    // Word and tag are both taken from the whole row rather than from its condition field alone.
    value: row => conditionOf(row).word,
    cell: row => <ConditionTag of={row} />,
  },
  { id: 'status', title: 'Status', value: ({ status }) => capital(status.replaceAll('_', ' ')) },
  {
    id: 'action',
    title: 'Action',
    align: 'right',
    cell: row => (
      <Button size="compact-sm" variant="default" aria-label={`View ${row.name}`} onClick={() => onView(row)}>
        View
      </Button>
    ),
  },
];

/** The patients of one clinician, to look through. */
export function AssignedPatientsDialog(props: AssignedPatientsDialogProps) {
  const { title = 'Assigned Patients', patients = [], loading = false, failed, onView, onClose } = props;
  const [filters, setFilters] = useState(NO_FILTERS);
  // Merges into the latest filters, so a change names just its own field: picking a type leaves
  // the typed search as it is.
  const change = (fields: Partial<typeof filters>) => setFilters(before => ({ ...before, ...fields }));
  const shown = useMemo(() => filterAssigned(patients, filters), [patients, filters]);
  // The columns are kept for as long as onView is the same function; a caller that passes a new
  // one on every render has them rebuilt each time.
  const columns = useMemo(() => columnsFor(onView), [onView]);
  // Under the title a failure goes before "Loading…", and that before the count. In the body
  // loading comes first, and after a failure the table is left out, so that "No patients assigned"
  // is never claimed of a list that could not be loaded. Row keys join id and care role, which
  // keeps a patient listed under two roles as two distinct rows.
  return (
    <Dialog
      title={title}
      sub={failed ?? (loading ? 'Loading…' : assignedCount(shown.length, patients.length, filters))}
      size={980}
      onClose={onClose}
    >
      <Toolbar>
        <SearchBox
          value={filters.search}
          onChange={search => change({ search })}
          placeholder="Search name, Velto ID..."
        />
        <Select
          aria-label="Type"
          w={130}
          allowDeselect={false}
          data={TYPES}
          value={filters.type}
          onChange={type => change({ type: type ?? 'ALL' })}
        />
        <Select
          aria-label="Condition"
          w={160}
          allowDeselect={false}
          data={CONDITIONS}
          value={filters.condition}
          onChange={condition => change({ condition: condition ?? 'ALL' })}
        />
        <PeriodPicker value={filters.period} onChange={period => change({ period })} range={false} />
      </Toolbar>
      {loading ? (
        <SkeletonRows />
      ) : (
        !failed && (
          <DataTable
            label={title}
            rows={shown}
            columns={columns}
            rowKey={({ id, careRole }) => `${id} ${careRole}`}
            people
            pageSize={10}
            empty="No patients assigned"
            filtered={shown.length < patients.length}
            onClearFilters={() => setFilters(NO_FILTERS)}
          />
        )
      )}
    </Dialog>
  );
}
