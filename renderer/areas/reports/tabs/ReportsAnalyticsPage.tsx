/*
 * Holds the frame around all report tabs: the header with period, thresholds, refresh and briefing
 * export, then the tab bar and the chosen tab's body. ReportsAnalyticsPage owns the period, the
 * chosen tab and the open report, and passes the first down and the setters for the other two as
 * callbacks. An open report replaces the whole tab view until it is closed. The clock in the
 * header follows a window event instead of the page's state.
 */
import { Button } from '@mantine/core';
import { IconFileText } from '@tabler/icons-react';
import { useEffect, useState } from 'react';
import { listen } from '#core/events/windowEvents';
import { formatTime, timeNow } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useAction } from '#ui/data/useAction';
import { useKept } from '#ui/data/useKept';
import { PeriodPicker } from '#ui/inputs/PeriodPicker';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import { Awaited, type ScreenProps } from '#ui/shell/screen';
import { useIsAvailable } from '#ui/shell/usePresence';
import { exportExecutiveBriefing } from '../analytics/exportExecutiveBriefing';
import { ReportThresholdsPopover } from '../analytics/ReportThresholdsPopover';
import { ReportPage } from '../centre/ReportPage';
import { invalidateReportCache } from '../shared/reportCache';
import { formatDayMonth } from '../shared/reportFormats';
import type { ReportPeriod } from '../shared/reportPeriod';
import { useReportPeriod } from '../shared/useReportPeriod';
import { loadTabsAhead, visibleTabs } from './reportTabs';
import '../analytics/analytics.css';

/** "13:39 · Thu 31 Dec 2026" */
const clockText = (moment: Date) => {
  const parts = { weekday: 'short', day: '2-digit', month: 'short', year: 'numeric' } as const;
  // British formatting may put a comma after the weekday; it is taken out to give the form above.
  return `${formatTime(moment)} · ${moment.toLocaleDateString('en-GB', parts).replace(',', '')}`;
};

/** When the newest of the figures came. */
function AsOf() {
  // Kept in this small component so that a new time redraws only the text and not the whole page.
  const [asOf, setAsOf] = useState(() => timeNow());
  // What listen returns goes back to React as the cleanup of the effect, and the empty list
  // subscribes once per mount.
  useEffect(() => listen('velto:reports-loaded', () => setAsOf(timeNow())), []);
  return clockText(asOf);
}

/** "01 Mar → 14 Mar 2024" */
const periodText = ({ from, to }: ReportPeriod) =>
  from && to ? `${formatDayMonth(from)} → ${formatDayMonth(to)} ${to.slice(0, 4)}` : '';

/** What the hospital's management reads: one period above all tabs, and every figure with its way to what is behind it. */
export function ReportsAnalyticsPage({ user, onNavigate, onLogout }: ScreenProps) {
  const { period, field } = useReportPeriod();
  const isAvailable = useIsAvailable();
  // Worked out once when the page mounts; there is no setter, so the list stays the same until it
  // is mounted again.
  const [tabs] = useState(visibleTabs);
  const [chosen, setChosen] = useKept('reports tab', 'overview');
  const [openReport, setOpenReport] = useState<string>();
  useEffect(loadTabsAhead, []);
  // The kept choice may name a tab that is not in the list now, and then the first one is shown.
  // The list must therefore hold at least one tab.
  const tab = tabs.find(({ id }) => id === chosen) ?? tabs[0]!;
  const { from, to } = period;
  // The file name carries the shown tab and both dates, so it uses the resolved tab rather than
  // the kept choice.
  const briefing = useAction(
    () => exportExecutiveBriefing(`velto-reports-${tab.id}-${from}-to-${to}`, { from, to }),
    { done: isSaved => (isSaved ? 'Briefing saved' : ''), failed: 'The briefing could not be exported.' },
  );
  // The way back from a report leads to the list of them all, as it says.
  const closeReport = () => {
    setChosen('facility');
    setOpenReport(undefined);
  };
  const frame = { user, onNavigate, onLogout, activePage: 'reports' };
  // This early return has to stay below every hook call, because React needs the same hooks in the
  // same order whether or not a report is open.
  if (openReport)
    return (
      <AdminDashboardShell {...frame} breadcrumbItems={['Reports & Analytics', 'Facility Reports']}>
        <ReportPage reportId={openReport} period={period} onBack={closeReport} />
      </AdminDashboardShell>
    );
  // The key on the body makes React mount it anew for each tab, so no state is carried from one
  // tab to another. While its code is still loading, the skeleton rows take its place and the
  // header stays usable.
  return (
    <AdminDashboardShell {...frame} breadcrumbItems={['Reports & Analytics', tab.label]}>
      <PageHeader
        title={<>Reports & Analytics {isAvailable && <Tag color="good">Live</Tag>}</>}
        detail={
          <>
            <AsOf /> · {periodText(period)} · ▲▼ vs prior
          </>
        }
      >
        <PeriodPicker {...field} />
        <ReportThresholdsPopover />
        <Button
          variant="default"
          title="Clear the 30-second panel cache and refetch every card"
          onClick={invalidateReportCache}
        >
          ↻ Refresh
        </Button>
        <Button
          leftSection={<IconFileText size={16} />}
          disabled={briefing.busy}
          onClick={() => briefing.run()}
        >
          {briefing.busy ? 'Exporting…' : 'Export briefing'}
        </Button>
      </PageHeader>
      <ActionError of={briefing} />
      <div className="ra-tabs">
        <ViewTabs
          label="Reports"
          value={tab.id}
          onChange={setChosen}
          options={tabs.map(({ id, label }) => ({ value: id, label }))}
        />
      </div>
      <Awaited fallback={<SkeletonRows />}>
        <tab.Body
          key={tab.id}
          period={period}
          onNavigate={onNavigate}
          onSwitchTab={setChosen}
          onOpenReport={setOpenReport}
        />
      </Awaited>
    </AdminDashboardShell>
  );
}
