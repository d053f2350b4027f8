/*
 * Lists level changes by status and lets a waiting one be cancelled. The chosen status feeds the
 * load, whose rows go through Loaded into the table. The button of a row opens a prompt, the
 * answer runs the cancel action, and its success reloads the list, so a cancelled row doesn't
 * linger under its old status.
 */
import { Select } from '@mantine/core';
import { useState } from 'react';
import type { ScheduledLevelChange } from '#core/access/policyRecords';
import { levelAuthorityService } from '#core/access/policyServices';
import { formatDay, formatTime } from '#core/kit/dates';
import { useBannerAction, useBannerLoad } from '#ui/data/banners';
import { Loaded } from '#ui/data/Loaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { PageCard } from '#ui/page/PageCard';
import { Toolbar } from '#ui/page/Toolbar';
import { CellLines } from '#ui/table/CellLines';
import { twoLines } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { LEVEL_CHANGE_SOURCES, SCHEDULED_CHANGE_STATUSES } from '../vocabulary';
import type { ConsoleViewProps } from './LevelAuthorityConsole';

/**
 * Here "all" is a word of its own, not an empty value: the select's handler ignores empty choices,
 * so an empty option could never be picked. The load turns it into the empty string that the
 * service is given.
 */
const STATUSES = [
  { value: 'scheduled', label: 'Pending' },
  { value: 'applied', label: 'Applied' },
  { value: 'failed', label: 'Failed' },
  { value: 'cancelled', label: 'Cancelled' },
  { value: 'all', label: 'All' },
];

const columns: Column<ScheduledLevelChange>[] = [
  {
    id: 'effectiveFrom',
    title: 'Takes effect',
    // The raw date is the column's value; the formatted day and time are only what the cell shows.
    value: row => row.effectiveFrom,
    cell: twoLines(
      ({ effectiveFrom }) => <b>{formatDay(effectiveFrom)}</b>,
      ({ effectiveFrom }) => formatTime(effectiveFrom),
    ),
  },
  { id: 'facility', title: 'Facility', value: row => row.facilityName },
  {
    id: 'change',
    title: 'Change',
    // Stands for the row by its target level alone; the current level and the reason appear only
    // in the cell.
    value: row => row.toLabel,
    // An empty label on either side reads "No level": from '' to 'Basic' shows "No level → Basic".
    cell: ({ currentLabel, toLabel, reason }) => (
      <CellLines>
        <span>
          {currentLabel || 'No level'} → <b>{toLabel || 'No level'}</b>
        </span>
        <small>{reason}</small>
      </CellLines>
    ),
  },
  {
    id: 'source',
    title: 'From',
    // The value is the label, not the stored code, so it agrees with the text that the cell shows.
    value: row => LEVEL_CHANGE_SOURCES.label(row.source),
    cell: ({ source, createdByEmail }) => (
      <CellLines>
        {LEVEL_CHANGE_SOURCES.label(source)}
        <small className="la-whole">{createdByEmail}</small>
      </CellLines>
    ),
  },
  {
    id: 'status',
    title: 'Status / action',
    value: row => row.status,
    // A waiting row yields false, which renders nothing, because its Cancel button takes the place
    // of a status. The others show a badge and, below it, the failure reason or else the cancel
    // reason.
    cell: row =>
      row.status !== 'scheduled' && (
        <CellLines>
          <span>
            <SCHEDULED_CHANGE_STATUSES.Badge of={row.status} />
          </span>
          <small>{row.failureReason || row.cancelReason}</small>
        </CellLines>
      ),
  },
];

/** Levels that wait for their day. */
export function ScheduledChangesTab({ setError, setNotice }: ConsoleViewProps) {
  const [status, setStatus] = useState('scheduled');
  const prompt = usePrompt();
  const changes = useBannerLoad(setError, {
    view: [status],
    every: 45_000,
    // Reads the status of the current render, which is also listed in view; the two have to name
    // the same filter.
    load: () => levelAuthorityService.listScheduled(status === 'all' ? '' : status),
  });
  const cancel = useBannerAction(
    { setError, setNotice },
    async ({ _id, facilityName }: ScheduledLevelChange, reason: string) => {
      // An empty reason is sent as undefined, so a cancellation without one carries no blank text.
      await levelAuthorityService.cancelScheduled(_id, reason || undefined);
      return `Scheduled change for ${facilityName} cancelled.`;
    },
    { onDone: () => void changes.reload() },
  );
  const ask = async (change: ScheduledLevelChange) => {
    const { facilityName, toLabel, effectiveFrom } = change;
    // The reason is optional, so the title carries the facility, level and day by which the right
    // row can be recognised.
    const reason = await prompt.ask({
      title: `Cancel the change of ${facilityName} to ${toLabel || 'no level'} on ${formatDay(effectiveFrom)}?`,
      label: 'Reason (shown to the facility):',
      required: false,
      confirmLabel: 'Cancel the change',
      cancelLabel: 'Back',
      danger: true,
    });
    // Compared with undefined and not by truthiness: an empty string is a confirmed cancellation
    // without a reason, while undefined means that nothing was confirmed.
    if (reason !== undefined) await cancel.run(change, reason);
  };
  return (
    <>
      <p className="la-note">
        Level changes with a future effective date. Each is applied automatically within a few minutes of its
        date, exactly like a change made then — what the facility gains or loses is worked out at that moment.
        A change that can no longer be applied (for example, its scheme was retired) is marked failed and its
        author is notified.
      </p>
      <PageCard flush>
        <Toolbar>
          <Select
            aria-label="Status"
            w={150}
            data={STATUSES}
            value={status}
            allowDeselect={false}
            onChange={chosen => chosen && setStatus(chosen)}
          />
        </Toolbar>
        <Loaded from={changes} failed="The scheduled changes could not be loaded.">
          {rows => (
            <DataTable
              label="Scheduled changes"
              rows={rows}
              columns={columns}
              people
              next={row =>
                row.status === 'scheduled'
                  ? { label: 'Cancel', disabled: cancel.busy, onClick: () => void ask(row) }
                  : undefined
              }
              empty="No scheduled changes."
            />
          )}
        </Loaded>
      </PageCard>
    </>
  );
}
