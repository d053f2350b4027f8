/*
 * Draws the supervisor's first screen from one dashboard load: count tiles, a searchable register
 * of open work, and side cards for attention, servicing and low parts. The tiles, the register and
 * the cards share that loaded state, so they wait, fail and refresh together. Opening a register
 * row, or an attention line whose link passes the check, goes through the dialog stack, whose
 * panel and dialog are both drawn here. Work past its target, and emergencies not yet in
 * completion, are handed to the register as the rows to put first. The workshop's clock decides
 * the greeting, what counts as late and the name of the printed file.
 */
import { Anchor, Button } from '@mantine/core';
import { IconPrinter } from '@tabler/icons-react';
import { useState } from 'react';
import { formatOpsDateLong, formatOpsDateShort } from '#core/display/facilityTime';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useFacilityClock } from '#ui/data/useFacilityClock';
import { useLoaded } from '#ui/data/useLoaded';
import { PdfPreviewModal } from '#ui/documents/viewer/PdfPreviewModal';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { Row, Rows } from '#ui/page/Rows';
import { WithSidePanel } from '#ui/page/SidePanel';
import { StatTiles } from '#ui/page/StatTiles';
import type { ScreenProps } from '#ui/shell/screen';
import { badgeColumn } from '#ui/table/columns';
import type { Column } from '#ui/table/tableRules';
import { type MaintenanceDialogEntry, useMaintenanceDialogStack } from '../dialogs';
import type { MaintenanceHome } from '../services/maintenanceRecords';
import { maintenanceService } from '../services/maintenanceService';
import { RegisterCard, type RegisterTab } from '../shared/RegisterCard';
import { Wrapped } from '../shared/Wrapped';
import { useWorkshop } from '../shared/workshop';
import {
  MAINTENANCE_COLLECTIONS,
  MAINTENANCE_PRIORITY_LABELS,
  MAINTENANCE_STAGE_LABELS,
  MAINTENANCE_STAGES,
  MAINTENANCE_STATUS_LABELS,
} from '../vocabulary';
import { greeting, summaryOf } from './homeWords';
import '../maintenance.css';

type OpenWork = MaintenanceHome['rows'][number];

/**
 * The first match wins, so the order of the tests is the order of importance. A job that is past
 * its target and also waits for parts shows Overdue, not the parts badge. Only when neither
 * applies does the stage speak, and a request is then shown as Pending instead of under its stage
 * label.
 */
const stateOf = ({ pastTarget, stageStatus, stage }: OpenWork) => {
  if (pastTarget) return <Tag color="critical">Overdue</Tag>;
  if (stageStatus === 'waiting_parts') return <MAINTENANCE_STATUS_LABELS.Badge of={stageStatus} />;
  return stage === 'request' ? (
    <Tag color="warning">Pending</Tag>
  ) : (
    <MAINTENANCE_STAGE_LABELS.Badge of={stage} />
  );
};

const columns: Column<OpenWork>[] = [
  { id: 'number', title: 'Number', width: 100, value: row => row.number },
  {
    id: 'location',
    title: 'Location',
    width: 100,
    // The department stands for the place when there is one, and the location fills in otherwise.
    // Value and cell use the same expression, so that what is compared is also what is read.
    value: row => row.departmentName || row.location,
    cell: row => <Wrapped text={row.departmentName || row.location} />,
  },
  { id: 'description', title: 'Job', value: row => row.description, story: true },
  badgeColumn('priority', 'Priority', row => row.priority, MAINTENANCE_PRIORITY_LABELS, { width: 95 }),
  {
    id: 'stage',
    title: 'Stage',
    width: 130,
    cell: stateOf,
    // The position in the list of stages, not its name, so that comparing values follows the
    // course of the work and not the alphabet. The cast only satisfies indexOf, which accepts the
    // listed stages alone; a stage outside the list gives -1 and would come before the first.
    value: row => MAINTENANCE_STAGES.indexOf(row.stage as 'request'),
    align: 'left',
  },
  {
    id: 'with',
    title: 'With',
    width: 105,
    // Work without anybody gets the same words as value and as cell, so it is never a blank in
    // this column.
    value: row => row.withWho || 'Not assigned',
    cell: row => <Wrapped text={row.withWho || 'Not assigned'} />,
  },
];

/**
 * The first tab has no test of its own and so leaves nothing out. The others are built from
 * MAINTENANCE_STAGES, so a stage added there gets its tab, label and test here without a change.
 */
export const WORK_STAGE_TABS: RegisterTab<OpenWork>[] = [
  { value: 'all', label: 'All' },
  ...MAINTENANCE_STAGES.map(value => ({
    value,
    label: MAINTENANCE_STAGE_LABELS.label(value),
    holds: ({ stage }: OpenWork) => stage === value,
  })),
];

/** Somebody may be harmed, or it should be done by now. */
const isPressing = ({ priority, pastTarget, stage }: OpenWork) =>
  pastTarget || (priority === 'emergency' && stage !== 'completion');

/**
 * Both the location and the department are searched, although the column shows only one of them: a
 * job listed under its department is still found by its location.
 */
const textOf = (row: OpenWork) => [row.number, row.location, row.departmentName, row.description].join(' ');
/**
 * Narrows a link from the dashboard to something the dialog stack can open. The pattern is
 * anchored at both ends, so a kind that merely contains one of these words fails, and an empty id
 * fails too. An attention line whose link is refused is still listed, only without a click.
 */
const isEntry = (
  link: { kind: string; id: string } | undefined,
): link is MaintenanceDialogEntry & { id: string } =>
  link !== undefined && /^(request|inspection|procurement|workorder)$/.test(link.kind) && link.id !== '';

/** Where the supervisor begins the day. */
export function SupervisorHomePage({ onNavigate }: ScreenProps) {
  const { tz } = useWorkshop();
  // The day is compared with nextDue as plain text, which works because year, month and day stand
  // in that order. On 2026-03-02, servicing due 2026-03-01 is Late, 2026-03-02 is Due, and
  // 2026-03-03 shows its contractor and date instead.
  const clock = useFacilityClock(tz);
  // Opening an entry changes only the stack; it becomes visible through stack.panel and
  // stack.dialog, so both have to stay in the markup below.
  const stack = useMaintenanceDialogStack(onNavigate);
  // The preview is mounted only while this is true, so the report is not requested before the
  // button is pressed, and closing it discards the preview.
  const [isPrinting, setPrinting] = useState(false);
  const loaded = useLoaded({ load: maintenanceService.dashboard, changes: MAINTENANCE_COLLECTIONS });
  const { data } = loaded;
  // What a tile gets when it has no number: null after a failure, undefined while the answer is
  // awaited. It is joined with ?? and not ||, because a count of 0 is a real answer and has to be
  // shown as 0.
  const missing = loaded.error ? null : undefined;
  // Counts from an earlier answer win over a later error, since missing is used only where there
  // is no count.
  const counts = data?.counts;
  // The servicing and parts cards show the first six entries in the order received, and their
  // links lead to the full screens. The attention card pages its entries by eight instead of
  // cutting them off.
  return (
    <WithSidePanel panel={stack.panel}>
      <PageHeader
        title={`${greeting(clock.minutes)}, ${formatOpsDateLong(clock.day)}`}
        detail={data && summaryOf(data, clock.day)}
      >
        <Button variant="default" leftSection={<IconPrinter size={16} />} onClick={() => setPrinting(true)}>
          Print open jobs
        </Button>
        <Button onClick={() => stack.open({ kind: 'log' })}>Log a request</Button>
      </PageHeader>
      <StatTiles
        tiles={[
          { label: 'New requests', value: counts?.newSince ?? missing, detail: 'since yesterday' },
          { label: 'Open jobs', value: counts?.open ?? missing },
          {
            label: 'Emergency open',
            value: counts?.emergency ?? missing,
            color: counts && counts.emergency > 0 ? 'critical' : undefined,
          },
          {
            label: 'Past target',
            value: counts?.pastTarget ?? missing,
            color: counts && counts.pastTarget > 0 ? 'critical' : undefined,
          },
          { label: 'Completed this week', value: counts?.completedWeek ?? missing },
        ]}
      />
      <div className="mt-home">
        <div>
          <RegisterCard
            name="maintenance home"
            title="Work in progress"
            loaded={loaded}
            rows={data?.rows}
            columns={columns}
            textOf={textOf}
            tabs={WORK_STAGE_TABS}
            search="Search number, location or job"
            empty="Nothing open. Well done."
            failed="The open work could not be loaded."
            onOpen={row => stack.open({ kind: 'request', id: row._id })}
            first={isPressing}
          />
        </div>
        <div className="mt-side">
          <PageCard title="Needs attention" flush>
            <Loaded from={loaded} failed="This could not be loaded.">
              {({ attention }) =>
                attention.length === 0 ? (
                  <p className="mt-note">Nothing needs you right now.</p>
                ) : (
                  <Rows label="Needs attention" rows={attention} pageSize={8}>
                    {({ text, tone, link }) => (
                      <Row
                        key={text}
                        title={text}
                        critical={tone === 'critical'}
                        onOpen={isEntry(link) ? () => stack.open(link) : undefined}
                      />
                    )}
                  </Rows>
                )
              }
            </Loaded>
          </PageCard>
          <PageCard
            title="Servicing due"
            tools={
              <Anchor component="button" type="button" size="sm" onClick={() => onNavigate('servicing')}>
                All
              </Anchor>
            }
            flush
          >
            <Loaded from={loaded} failed="This could not be loaded.">
              {({ servicing }) =>
                servicing.length === 0 ? (
                  <p className="mt-note">Nothing due this week.</p>
                ) : (
                  <Rows label="Servicing due" rows={servicing.slice(0, 6)}>
                    {({ _id, asset, work, nextDue, contractor }) => (
                      <Row key={_id} title={`${asset}, ${work.toLowerCase()}`}>
                        {nextDue <= clock.day ? (
                          <Tag color={nextDue < clock.day ? 'critical' : 'warning'}>
                            {nextDue < clock.day ? 'Late' : 'Due'}
                          </Tag>
                        ) : (
                          <span className="mt-quiet">
                            {[contractor, formatOpsDateShort(nextDue)].filter(Boolean).join(', ')}
                          </span>
                        )}
                      </Row>
                    )}
                  </Rows>
                )
              }
            </Loaded>
          </PageCard>
          <PageCard
            title="Parts low"
            tools={
              <Anchor component="button" type="button" size="sm" onClick={() => onNavigate('parts')}>
                Parts Store
              </Anchor>
            }
            flush
          >
            <Loaded from={loaded} failed="This could not be loaded.">
              {({ partsLow }) =>
                partsLow.length === 0 ? (
                  <p className="mt-note">Nothing below its reorder level.</p>
                ) : (
                  <Rows label="Parts low" rows={partsLow.slice(0, 6)}>
                    {({ _id, name, balance }) => (
                      <Row key={_id} title={name}>
                        <Tag color={balance <= 0 ? 'urgent' : 'warning'}>{balance} left</Tag>
                      </Row>
                    )}
                  </Rows>
                )
              }
            </Loaded>
          </PageCard>
        </div>
      </div>
      {stack.dialog}
      {isPrinting && (
        <PdfPreviewModal
          title="Open jobs"
          fileName={`open-jobs-${clock.day}.pdf`}
          load={() => maintenanceService.reportPdf('open-jobs')}
          onClose={() => setPrinting(false)}
        />
      )}
    </WithSidePanel>
  );
}
