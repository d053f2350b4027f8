/*
 * Lists the laboratory's control runs with counts and filters, and swaps the list for the detail
 * of one run when it is opened. All runs come through one register, which feeds the table, the
 * tiles and the open run, so a reload from a dialog reaches all of them. The instruments are
 * loaded once for two uses: the choices in the new-run form and the instrument's name in the
 * detail.
 */
import { Button } from '@mantine/core';
import { useState } from 'react';
import { asText, firstOf, idOf } from '#core/kit/answers';
import { filterByFacility, getLaboratoryScope } from '#core/session/requestScope';
import { getLaboratoryId } from '#core/session/sessionStore';
import { useLoaded } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { ScreenProps } from '#ui/shell/screen';
import { badgeColumn } from '#ui/table/columns';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { type FilteredHere, useRegister } from '#ui/table/useRegister';
import { type LabEquipment, labEquipmentService } from '../services/labEquipmentService';
import { type QcRun, qualityControlService } from '../services/qualityControlService';
import { readPages } from '../shared/requests/readPages';
import { NewQcRunModal } from './NewQcRunModal';
import { QcRunDetail } from './QcRunDetail';
import {
  countRuns,
  fitsRun,
  maySupervise,
  QC_LEVELS,
  QC_RUN_STATUSES,
  QC_SHIFTS,
  type QcFilters,
  runDay,
  statusOf,
  wordOf,
} from './qcRules';
import './quality-control.css';

/**
 * The date column keeps the date text as its value and uses runDay only for display. Written as
 * 01/03/2026, a day in 2026 would sort as text before 02/01/2025; the stored form, year first,
 * sorts rightly.
 */
const columns: Column<QcRun>[] = [
  { id: 'test', title: 'Test Name', value: run => asText(run.testName) || '—', whole: true },
  { id: 'lot', title: 'Lot Number', value: run => asText(run.lotNumber) || '—' },
  { id: 'level', title: 'Level', value: run => wordOf(QC_LEVELS, run.level) },
  { id: 'shift', title: 'Shift', value: run => wordOf(QC_SHIFTS, run.shift) },
  { id: 'date', title: 'Run Date', value: run => asText(run.runDate), cell: runDay },
  badgeColumn('status', 'Status', statusOf, QC_RUN_STATUSES),
];

/**
 * The word 'all' must match the value of the extra tab defined below, as both stand for a filter
 * that is not set.
 */
const ALL: QcFilters = { level: 'all', status: 'all' };
const here: FilteredHere<QcRun, QcFilters> = {
  // The text a search looks through; it has to agree with the search field's hint, which promises
  // test name and lot number.
  textOf: run => `${asText(run.testName)} ${asText(run.lotNumber)}`,
  fits: fitsRun,
  limit: 5000,
  which: 'newest',
};
const nameOfInstrument = (each?: LabEquipment) => asText(firstOf(each?.name, each?.equipmentName));
/**
 * One rule for three things in the table: which rows are marked critical, which come first, and
 * which offer an override.
 */
const isFailed = (run: QcRun) => statusOf(run) === 'failed';
const everything = { value: 'all', label: 'All' };

/** The controls of the laboratory's instruments: whether they measure right, and what a failed one keeps back. */
export function QualityControlPage({ user }: ScreenProps) {
  // Holds the id and not the run, so that the open run is looked up afresh in the rows after each
  // reload.
  const [openId, open] = useState<string>();
  const [isCreating, setCreating] = useState(false);
  const register = useRegister<QcRun, QcFilters>({
    name: 'quality control',
    // The register's first argument is ignored: the server gets only the scope and the page, and
    // filters work on the rows held here. That lets the tiles count all loaded runs, whichever
    // filter is on.
    load: async (_, signal) => {
      const found = await readPages<QcRun>((page, limit) =>
        qualityControlService.listQcRuns({ ...getLaboratoryScope(), page, limit }, signal),
      );
      // The rows are narrowed to this laboratory once more after the scoped request.
      const rows = filterByFacility<QcRun>(found.rows, getLaboratoryId());
      // When reading was cut short, the server's total is passed on, so that it shows there are
      // more. Otherwise the rows left after filtering count: 120 read and 110 kept give 110.
      return { rows, total: found.isCut ? found.total : rows.length };
    },
    filters: ALL,
    here,
    size: 25,
    changes: ['lab-quality-control', 'lab-qc-measurements', 'lab-results'],
  });
  const equipment = useLoaded({
    // At most 100 instruments are asked for; a run whose instrument is not among them shows a dash
    // for its name.
    load: signal => labEquipmentService.getAll({ limit: 100 }, { signal }),
    remember: 'controlled instruments',
  });
  const runs = register.loaded.data?.rows;
  const counts = runs && countRuns(runs);
  // Null stands for a failed load and undefined for one under way. Held counts win over an error,
  // so figures stay when a later reload fails.
  const figure = (name: keyof ReturnType<typeof countRuns>) =>
    counts ? counts[name] : register.loaded.error ? null : undefined;
  const supervises = maySupervise(user);
  // If the open run is no longer among the rows, this is undefined and the list shows again
  // instead of an outdated run.
  const shown = openId === undefined ? undefined : runs?.find(run => idOf(run) === openId);

  // This return has to stay below every hook: React needs the same hooks in the same order on each
  // render, whether a run is open or not. As the register's hook runs in both cases, its state
  // outlives a visit to the detail.
  if (shown) {
    return (
      <QcRunDetail
        run={shown}
        user={user}
        onBack={() => open(undefined)}
        onOverridden={() => open(undefined)}
        runs={register}
        instrument={nameOfInstrument(equipment.data?.find(each => idOf(each) === shown.equipmentId))}
      />
    );
  }
  return (
    <>
      <PageHeader title="Quality Control">
        <Button onClick={() => setCreating(true)}>+ New QC Run</Button>
      </PageHeader>
      <Register
        of={register}
        label="QC Runs"
        failed="The QC runs could not be loaded."
        columns={columns}
        search="Search by test name or lot number"
        tiles={[
          { label: 'Total Runs', value: figure('total') },
          {
            label: 'Passed',
            value: figure('passed'),
            color: 'good',
            ...register.tile({ status: 'passed' }),
          },
          {
            label: 'Failed',
            value: figure('failed'),
            color: counts?.failed ? 'critical' : undefined,
            ...register.tile({ status: 'failed' }),
          },
          {
            label: 'Overridden',
            value: figure('overridden'),
            color: 'urgent',
            ...register.tile({ status: 'overridden' }),
          },
        ]}
        critical={isFailed}
        first={isFailed}
        onOpen={run => open(idOf(run))}
        openLabel="View Chart"
        next={run =>
          isFailed(run) && supervises ? { label: 'Override', onClick: () => open(idOf(run)) } : undefined
        }
        empty={
          <EmptyState
            type="documents"
            title="No QC Runs"
            description="No quality control runs found. Create a new run to get started."
            size="medium"
          />
        }
      >
        <span className="lqc-label">Level:</span>
        <ViewTabs label="Level" options={[everything, ...QC_LEVELS.options]} {...register.field('level')} />
        <span className="lqc-label">Status:</span>
        <ViewTabs
          label="Status"
          options={[everything, ...QC_RUN_STATUSES.options]}
          {...register.field('status')}
        />
      </Register>
      {isCreating && (
        <NewQcRunModal user={user} equipment={equipment} runs={register} onClose={() => setCreating(false)} />
      )}
    </>
  );
}
