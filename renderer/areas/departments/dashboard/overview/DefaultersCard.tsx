import { Button } from '@mantine/core';
import { counted } from '#core/display/counts';
import { formatPhoneForDisplay } from '#core/display/phones';
import { formatDay } from '#core/kit/dates';
import { Loaded } from '#ui/data/Loaded';
import { NOW_AND_THEN, useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { CellLines } from '#ui/table/CellLines';
import { patientColumn, twoLines } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { CONTACT_OUTCOMES } from '../../record/recordWords';
import { departmentWorkspaceService } from '../../services/departmentWorkspaceService';
import type { Defaulter } from '../../services/workspace/enrolments';
import { isHereAfterAll } from '../../services/workspace/whereabouts';
import { Whereabouts } from '../../shared/Whereabouts';
import { daysLate, dueDay } from '../../shared/workspaceRules';

const columns: Column<Defaulter>[] = [
  patientColumn(row => row),
  {
    id: 'since',
    title: 'Missed',
    value: row => new Date(row.oldestDueAt),
    cell: row => (
      <CellLines>
        <span className="dov-late">{counted(daysLate(row.oldestDueAt), 'day')} ago</span>
        <small>
          {dueDay(row.oldestDueAt)}
          {(row.missedFollowUps ?? 0) > 1 && ` · ${row.missedFollowUps} missed`}
        </small>
        <Whereabouts of={row} />
      </CellLines>
    ),
  },
  {
    id: 'contact',
    title: 'Last contact',
    value: row => row.lastContactAt,
    cell: twoLines(
      row =>
        row.lastContactAt
          ? [formatDay(row.lastContactAt), CONTACT_OUTCOMES.label(row.lastContactOutcome).toLowerCase()]
              .filter(Boolean)
              .join(', ')
          : 'Never',
      row => formatPhoneForDisplay(row.phone, { fallback: 'No phone recorded' }),
    ),
  },
];

const keyOf = ({ enrolmentId }: Defaulter) => enrolmentId;

interface DefaultersCardProps {
  departmentId: string;
  onOpen?: (enrolmentId: string) => void;
  onAll?: () => void;
}

/** Who was expected and did not come, with the last attempt to reach them. */
export function DefaultersCard({ departmentId, onOpen, onAll }: DefaultersCardProps) {
  const defaulters = useLoaded({
    choice: [departmentId],
    load: signal => departmentWorkspaceService.defaulters(departmentId, signal),
    changes: ['enrolments'],
    every: NOW_AND_THEN,
  });
  const count = defaulters.data?.patients.length;
  return (
    <PageCard
      title="Did not come"
      count={count}
      flush
      tools={
        onAll &&
        Boolean(count) && (
          <Button variant="subtle" size="compact-sm" onClick={onAll}>
            All overdue
          </Button>
        )
      }
    >
      <Loaded from={defaulters} failed="Who did not come could not be loaded.">
        {({ patients, defaulterDays }) => (
          <DataTable<Defaulter>
            label="Missed follow-ups"
            rows={patients.toSorted((a, b) => Number(isHereAfterAll(a)) - Number(isHereAfterAll(b)))}
            columns={columns}
            rowKey={keyOf}
            people
            pageSize={5}
            onOpen={onOpen && (row => onOpen(row.enrolmentId))}
            openLabel="Open"
            // Who is late by fewer days is counted as overdue, too.
            empty={
              defaulterDays
                ? `Nobody is late by more than ${counted(defaulterDays, 'day')}.`
                : 'Everybody came who was expected.'
            }
          />
        )}
      </Loaded>
    </PageCard>
  );
}
