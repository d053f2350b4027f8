/*
 * Shows the servicing plans in a register with figures above it, and opens the dialog that adds or
 * changes one. One load feeds both: its rows fill the table and the due and overdue counts, its
 * stats give the percentages. Whether a plan is due, overdue or coming is not read from a stored
 * state but worked out here from `nextDue` and the facility's day. The dialog gets the same load
 * object, so that it can have the list read again after a save.
 */
import { Button } from '@mantine/core';
import { useMemo, useState } from 'react';
import { addDaysIso, formatOpsDateShort, formatOpsDayMonth } from '#core/display/facilityTime';
import { Tag } from '#ui/badges/Tag';
import { useFacilityClock } from '#ui/data/useFacilityClock';
import { useLoaded } from '#ui/data/useLoaded';
import { PageHeader } from '#ui/page/PageHeader';
import { StatTiles } from '#ui/page/StatTiles';
import type { ScreenProps } from '#ui/shell/screen';
import type { Column } from '#ui/table/tableRules';
import { peopleOn } from '../jobs/jobRules';
import type { ServicingPlan } from '../services/maintenanceRecords';
import { maintenanceService } from '../services/maintenanceService';
import { RegisterCard, type RegisterTab } from '../shared/RegisterCard';
import { useWorkshop } from '../shared/workshop';
import { MAINTENANCE_COLLECTIONS, SERVICING_FREQUENCY_LABELS } from '../vocabulary';
import { ServicingPlanDialog } from './ServicingPlanDialog';

/**
 * The empty text of the "Coming up" tab spells out these 30 days by hand, so both have to change
 * together.
 */
const HORIZON_DAYS = 30;

/**
 * Takes the day as an argument because the cells compare dates with it. The dates are compared as
 * text, which gives the right order only while both are written year, month, day.
 */
const columnsOf = (today: string): Column<ServicingPlan>[] => [
  { id: 'asset', title: 'Asset', width: 190, value: row => row.asset?.name, whole: true },
  { id: 'location', title: 'Location', width: 150, value: row => row.asset?.location, whole: true },
  { id: 'work', title: 'Work', value: row => row.work, story: true },
  {
    id: 'frequency',
    title: 'How often',
    width: 130,
    // `||` also passes over an empty label of the plan's own, and then the general name of the
    // frequency is shown.
    value: row => row.frequencyLabel || SERVICING_FREQUENCY_LABELS.label(row.frequency),
  },
  {
    id: 'by',
    title: 'Done by',
    width: 170,
    value: row => peopleOn(row) || 'Not set',
  },
  {
    id: 'next',
    title: 'Next',
    width: 120,
    // The value stays the plain date; only the cell turns it into words such as "Today" or "Was".
    value: row => row.nextDue,
    cell: ({ nextDue }) => {
      if (nextDue === today) return 'Today';
      return nextDue < today ? `Was ${formatOpsDayMonth(nextDue)}` : formatOpsDateShort(nextDue);
    },
  },
  {
    id: 'status',
    title: 'Status',
    width: 110,
    sortable: false,
    // Equality is tested first, so a plan due today is "Due" and becomes "Overdue" only the day
    // after. The overdue tile and tab use the same strict comparison and have to agree with this.
    cell: ({ nextDue }) => {
      if (nextDue === today) return <Tag color="warning">Due</Tag>;
      return nextDue < today ? <Tag color="critical">Overdue</Tag> : <Tag color="info">Scheduled</Tag>;
    },
  },
];

/**
 * Joining turns a missing asset name or location into nothing, so the word "undefined" never
 * becomes searchable text.
 */
const textOf = (row: ServicingPlan) =>
  [row.asset?.name, row.asset?.location, row.work, peopleOn(row)].join(' ');

interface ServicingPageProps extends ScreenProps {
  /** Opens a new plan for it at once. */
  assetId?: string;
}

/** Work that comes back by itself, before something breaks. */
export function ServicingPage({ assetId }: ServicingPageProps) {
  const { tz } = useWorkshop();
  const { day: today } = useFacilityClock(tz);
  // Undefined means closed, `{}` a blank new plan, `assetId` a new plan with its asset chosen, and
  // `plan` a change to that one. The prop is read on the first render only. The dialog's key
  // follows the plan, so its fields start afresh for another one.
  const [open, setOpen] = useState<{ plan?: ServicingPlan; assetId?: string } | undefined>(
    assetId ? { assetId } : undefined,
  );
  const loaded = useLoaded({ load: maintenanceService.plans, changes: MAINTENANCE_COLLECTIONS });
  const { data } = loaded;
  const rows = data?.rows;
  const columns = useMemo(() => columnsOf(today), [today]);
  const tabs: RegisterTab<ServicingPlan>[] = useMemo(
    () => [
      {
        value: 'coming',
        label: 'Coming up',
        empty: 'Nothing is due in the next 30 days.',
        // There is no lower limit, so overdue plans are listed here too. With today on 10 May, the
        // last day that counts is 9 June.
        holds: ({ nextDue }) => nextDue <= addDaysIso(today, HORIZON_DAYS),
      },
      { value: 'overdue', label: 'Overdue', holds: ({ nextDue }) => nextDue < today },
      { value: 'all', label: 'All plans' },
    ],
    [today],
  );
  // Null stands for a failed load and undefined for one still under way. `??` leaves a count of 0
  // alone, so "none due" is not mistaken for either.
  const missing = loaded.error ? null : undefined;
  const percent = (share: number | undefined) => (share === undefined ? 'None yet' : `${share}%`);
  return (
    <>
      <PageHeader
        title="Servicing"
        detail="Planned work for critical equipment. Velto issues the work order before the due date, so preventive work sits beside breakdowns."
      >
        <Button onClick={() => setOpen({})}>Add plan</Button>
      </PageHeader>
      <StatTiles
        flat
        tiles={[
          { label: 'Due today', value: rows?.filter(({ nextDue }) => nextDue === today).length ?? missing },
          { label: 'Overdue', value: rows?.filter(({ nextDue }) => nextDue < today).length ?? missing },
          { label: 'Done on time, last 3 months', value: data ? percent(data.stats.onTimePct) : missing },
          {
            label: 'Preventive share of all jobs',
            value: data ? percent(data.stats.preventivePct) : missing,
          },
        ]}
      />
      <RegisterCard
        name="maintenance servicing"
        title="Servicing plans"
        loaded={loaded}
        rows={rows}
        columns={columns}
        textOf={textOf}
        tabs={tabs}
        firstTab="coming"
        search="Search asset or work"
        empty="No servicing plans yet. Add one for each critical asset: generators, oxygen, lifts, cold rooms."
        failed="The servicing plans could not be loaded."
        onOpen={plan => setOpen({ plan })}
      />
      {open && (
        <ServicingPlanDialog
          key={open.plan?._id ?? 'new'}
          {...open}
          reload={loaded}
          onClose={() => setOpen(undefined)}
        />
      )}
    </>
  );
}
