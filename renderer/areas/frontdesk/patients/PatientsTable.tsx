/*
 * Shows the loaded page of patients as a table and decides which actions each row offers. The
 * rows, filters and paging come from the directory state; a click or a menu entry ends in a call
 * of open with a dialog name and the row, and the dialog itself is drawn elsewhere. Whether an
 * action appears depends on the row's own rules, on whether the hospital has wards, and on whether
 * the patient has died.
 */
import { useRef } from 'react';
import type { DirectoryRow } from '#areas/patients/services/directoryRow';
import { dangerOf } from '#areas/patients/shared/ConditionTag';
import { Loaded } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { EmptyState } from '#ui/feedback/EmptyState';
import { DataTable } from '#ui/table/DataTable';
import type { RowAction } from '#ui/table/RowMenu';
import { AppointmentListPagination } from '../appointments/AppointmentListPagination';
import { patientColumns } from './patientColumns';
import { offeredActions, patientRowStatus } from './patientRowRules';
import type { PatientActions } from './usePatientActions';
import type { PatientDirectory } from './usePatientDirectory';

interface PatientsTableProps {
  state: PatientDirectory;
  /**
   * Typed after the actions hook, so that a dialog name or a payload unknown there is a type error
   * here.
   */
  open: PatientActions['open'];
}

export function PatientsTable({ state, open }: PatientsTableProps) {
  // Marks the top of the list and is handed to the pagination below, which sits at the far end of
  // the same block.
  const top = useRef<HTMLDivElement>(null);
  const { directory, listPage, setListPage, hasWards } = state;

  // The entries keep a fixed order, and one that doesn't apply stays in its place as false or
  // undefined instead of being taken out. The return type allows for this, so whoever reads the
  // list must skip such entries.
  const actionsOf = (row: DirectoryRow): (RowAction | false | undefined)[] => {
    const { assignStaff, transfer, admit } = offeredActions(row);
    return [
      assignStaff && {
        label: 'Assign Staff',
        hint: 'Assign a doctor and/or nurse to this patient',
        onClick: () => open({ name: 'assign', row }),
      },
      hasWards && transfer && { label: 'Transfer', onClick: () => open({ name: 'admit', row }) },
      hasWards &&
        admit && {
          label: 'Admit',
          hint: 'Admit this patient to a ward bed (no re-typing)',
          // The value of admit does two jobs: it decides whether the entry is shown, and it is the
          // mode of the dialog. Transfer opens the same dialog without a mode, which
          // PatientDialogs then reads as 'ipd-transfer'.
          onClick: () => open({ name: 'admit', row, mode: admit }),
        },
      !isDeceased(row) && { label: 'Book appointment', onClick: () => open({ name: 'schedule', row }) },
      { label: 'Delete', danger: true, onClick: () => open({ name: 'remove', row }) },
    ];
  };
  // The pagination stands inside Loaded because it needs the total and pages of the answer. It is
  // left out when total is 0, where the table has only its empty state to show.
  return (
    <div ref={top} className="pt-list">
      <Loaded
        from={directory}
        failed="The patients could not be loaded."
        skeleton={<SkeletonRows rows={10} people />}
      >
        {({ rows, total, pages }) => (
          <>
            <DataTable
              label="Patients"
              name="patients"
              outdated={state.outdated}
              rows={rows}
              columns={patientColumns}
              people
              critical={dangerOf}
              onOpen={row => open({ name: 'view', row })}
              actions={actionsOf}
              filtered={state.isFiltered}
              onClearFilters={state.clearFilters}
              empty={
                <EmptyState
                  type="patients"
                  title="No patients yet"
                  action={{ label: 'Register patient', onClick: () => open({ name: 'add' }) }}
                />
              }
            />
            {total > 0 && (
              <AppointmentListPagination
                {...listPage}
                total={total}
                pages={pages}
                onChange={setListPage}
                top={top}
              />
            )}
          </>
        )}
      </Loaded>
    </div>
  );
}

/**
 * Used only to withhold the booking of an appointment; Delete is still offered. It may stand below
 * the component because it is first called when a row's actions are built, after the module has
 * been read to its end.
 */
const isDeceased = (row: DirectoryRow) => patientRowStatus(row) === 'deceased';
