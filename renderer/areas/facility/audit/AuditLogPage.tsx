/*
 * Frames the audit screen: a header with a flagged count, print, export and scan, and below it
 * either the activity list or the sync conflicts. The activity state is created here and passed
 * down, so the header's actions act on the filters that the list shows. The number of pending
 * conflicts is loaded here too, and the conflict log asks for a reload of it after a conflict is
 * settled.
 */
import { ActionIcon, Button, Menu, UnstyledButton } from '@mantine/core';
import { IconDots, IconPrinter, IconRadar2 } from '@tabler/icons-react';
import { asNumber, inside, recordOf } from '#core/kit/answers';
import { offlineSyncService } from '#core/offline/syncEngine';
import { Tag } from '#ui/badges/Tag';
import { ActionErrors } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { Toast } from '#ui/feedback/Toast';
import { SaveFileButton } from '#ui/files/SaveFileButton';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import { activityLogService } from '../services/activityLogService';
import { CardBoundary } from '../shared/CardBoundary';
import { ActivityList, useActivity } from './ActivityList';
import { exportAuditCsv, printAuditReport } from './auditFiles';
import { SyncConflictLog } from './SyncConflictLog';
import './audit.css';

/**
 * Yields undefined when the answer holds no number under pending, so an unknown count is not shown
 * as 0. A failed call rejects and is left to useLoaded.
 */
async function countPending(): Promise<number | undefined> {
  return asNumber(inside(recordOf(await offlineSyncService.getConflictStats())).pending);
}

/**
 * Finds a number in answers of several shapes, used for both the flagged count and the scan. The
 * order matters, and so does ??: a count of 0 beside a total of 40 gives 0, where || would go on
 * to 40. A bare number is tried last.
 */
const countIn = (answer: unknown): number | undefined => {
  const { count, flagged, total } = inside(recordOf(answer));
  return (
    asNumber(count) ??
    asNumber(flagged) ??
    asNumber(total) ??
    asNumber(inside(answer).data) ??
    asNumber(answer)
  );
};

function AuditLogs() {
  // Decides which list is mounted and which header actions exist.
  const [list, setList] = useKept<'activity' | 'conflicts'>('audit.list', 'activity');
  // Called above the switch between the lists, so filters and search survive while the conflicts
  // are shown.
  const activity = useActivity();
  const { filters } = activity;
  // The filter is text, '' or 'true', not a boolean. While it is on, the header button stays even
  // at a count of 0; otherwise there would be no way there to show all events again.
  const isFlaggedOnly = activity.register.filters.flagged !== '';
  // Counted every 45 seconds on either tab, so the conflicts tab can show its number while the
  // activity list is open.
  const pending = useLoaded({ load: countPending, every: 45_000 });
  // The JSON text makes filters with the same content equal even when their object is new, so the
  // count follows real changes of filter or search.
  const flagged = useLoaded({
    view: [JSON.stringify([activity.register.filters, activity.register.search])],
    // The filters are built inside load, so each count uses a period worked out at that moment.
    load: signal => activityLogService.getFlaggedCount(filters(), signal).then(countIn),
    when: list === 'activity',
  });
  const save = useAction(() => exportAuditCsv(filters()), {
    failed: 'The events could not be exported.',
    done: false,
  });
  // Takes the filters twice, as a query for the events and as words for the reader of the paper.
  const print = useAction(() => printAuditReport(filters(), activity.only()), {
    failed: 'The report could not be printed.',
    done: false,
  });
  // A scan can flag events that are already listed, so both the rows and the flagged count are
  // reloaded.
  const scan = useAction(() => activityLogService.triggerAnomalyScan().then(countIn), {
    failed: 'The search for unusual events could not be started.',
    reload: [activity.register, flagged],
    done: false,
    // An answer without a number gives undefined, which only says that the search has begun.
    // Otherwise 1 reads '1 more event is flagged now.' and 0 reads '0 more events are flagged
    // now.'
    onDone: found =>
      Toast.success(
        found === undefined
          ? 'The search for unusual events has begun.'
          : `${found} more ${found === 1 ? 'event is' : 'events are'} flagged now.`,
      ),
  });
  return (
    <>
      <PageHeader
        title={
          <>
            Audit Logs{' '}
            {list === 'activity' && (flagged.data || isFlaggedOnly) ? (
              <UnstyledButton
                aria-pressed={isFlaggedOnly}
                title="Flagged events of the period and filters below"
                onClick={() => activity.register.set({ flagged: isFlaggedOnly ? '' : 'true' })}
              >
                <Tag color="critical">
                  ⚑ {(flagged.data ?? 0).toLocaleString('en')} flagged · {isFlaggedOnly ? 'show all' : 'show'}
                </Tag>
              </UnstyledButton>
            ) : null}
          </>
        }
      >
        {list === 'activity' && (
          <>
            <Button
              variant="default"
              leftSection={<IconPrinter size={16} />}
              loading={print.busy}
              onClick={() => print.run()}
            >
              Print report
            </Button>
            <SaveFileButton of={save} />
            <Menu position="bottom-end">
              <Menu.Target>
                <ActionIcon size="lg" variant="default" aria-label="More" loading={scan.busy}>
                  <IconDots size={18} />
                </ActionIcon>
              </Menu.Target>
              <Menu.Dropdown>
                <Menu.Item leftSection={<IconRadar2 size={16} />} onClick={() => scan.run()}>
                  Look for unusual events
                </Menu.Item>
              </Menu.Dropdown>
            </Menu>
          </>
        )}
        <ViewTabs
          label="List"
          value={list}
          onChange={setList}
          options={[
            { value: 'activity', label: 'Activity' },
            {
              value: 'conflicts',
              label: 'Sync conflicts',
              count: pending.data,
              color: 'critical',
              hint: 'Nobody has settled these yet',
            },
          ]}
        />
      </PageHeader>
      <ActionErrors of={[save, print, scan]} />
      {list === 'activity' ? <ActivityList of={activity} /> : <SyncConflictLog onSettled={pending.reload} />}
    </>
  );
}

/** Who did what, and the offline edits that somebody has to settle. */
export const AuditLogPage = (frame: ScreenProps) => (
  <AdminDashboardShell {...frame} activePage="audit" breadcrumbItems={['Audit Logs/Conflicts']}>
    <CardBoundary failed="Unable to load Audit Logs">
      <AuditLogs />
    </CardBoundary>
  </AdminDashboardShell>
);
