/*
 * Draws three summary cards of the analytics report: unit occupancy, urgent items and revenue.
 * Each card gets a loaded section, lets `capacityRows`, `revenueLines` or the item fields turn its
 * answer into rows, and hands both section and rows to `AnalyticsCard` as the common frame. Clicks
 * go up through `onNavigate`, or through `onSwitchTab` for items that belong to a report tab. The
 * one state kept here is whether the attention list is unfolded.
 */
import { Badge } from '@mantine/core';
import { type CSSProperties, useState } from 'react';
import { asText, type Fields, isRecord } from '#core/kit/answers';
import { inWords } from '#core/kit/words';
import { Row, Rows } from '#ui/page/Rows';
import { ADMIN_NAV_ITEMS } from '#ui/shell/navItems';
import type { Navigate, ViewName } from '#ui/shell/views';
import { AnalyticsCard } from '../shared/AnalyticsCard';
import { CHART_THEME } from '../shared/chartTheme';
import { formatCompactDollars } from '../shared/reportFormats';
import { useReportThresholds } from '../shared/reportThresholds';
import type { AnalyticsSection } from '../shared/useAnalyticsSection';
import { ageSince, capacityRows, revenueLines } from './analyticsRules';
import './analytics.css';

interface SummaryCardProps<T> {
  section: AnalyticsSection<T>;
  onNavigate?: Navigate;
}

/** In capitals for whoever looks for the words; on the page it reads as every other title does. */
const Title = ({ children }: { children: string }) => <span className="ra-title">{children}</span>;

/** The fullest units, in the colours of the person's own limits. */
export function CapacityByUnitCard({ section, onNavigate }: SummaryCardProps<unknown>) {
  const thresholds = useReportThresholds();
  // A unit may come with a percentage above 100. The text shows it as it is, while the bar stops
  // at the full width: 112 reads "112%" beside a bar of 100%. The counts before it appear when
  // both `occupied` and `total` are known, and a zero counts as known.
  const rows = capacityRows(section.data, thresholds);
  // The answer marks itself with `__fallback` when it is a snapshot of now and not an average of
  // the period, and the subtitle has to say which of the two is on the page.
  const isLive = (section.data as Fields | undefined)?.__fallback === true;
  return (
    <AnalyticsCard
      title={<Title>CAPACITY BY UNIT</Title>}
      subtitle={
        isLive
          ? 'Live snapshot · period endpoint unavailable'
          : 'Average occupancy across the selected period'
      }
      section={section}
      empty={rows.length === 0}
      emptyText="No unit capacity data."
      actions={rows.length > 0 ? [{ label: 'Beds & Wards →', onClick: () => onNavigate?.('beds') }] : []}
    >
      <ul className="ra-units">
        {rows.map(({ name, occupied, total, percent, colour }) => (
          <li key={name} style={{ '--ra-colour': colour } as CSSProperties}>
            <span>{name}</span>
            <span>
              {occupied !== null && total !== null && `${occupied}/${total} · `}
              <b>{percent}%</b>
            </span>
            <span className="ra-bar">
              <i style={{ width: `${Math.min(100, percent)}%` }} />
            </span>
          </li>
        ))}
      </ul>
    </AnalyticsCard>
  );
}

/**
 * A severity that is not listed here falls back to the secondary colour where the dot is drawn.
 */
const SEVERITIES: Readonly<Record<string, string>> = {
  critical: CHART_THEME.alert,
  high: CHART_THEME.warning,
};
/**
 * With seven items the badge says 7, five rows stand below it and "View all" is offered. Once
 * clicked, the list stays whole until the card is mounted anew.
 */
const FIRST = 5;

/** Pages without an entry in the sidebar. */
const INSIDE: readonly { id: ViewName; label: string }[] = [{ id: 'rosterBoard', label: 'Roster Board' }];
/**
 * The sidebar is searched first, so its entry wins over one in `INSIDE` with the same id. An
 * unknown module gives undefined, and both callers have a fallback for that.
 */
const pageOf = (module: unknown) => [...ADMIN_NAV_ITEMS, ...INSIDE].find(({ id }) => id === module);

interface NeedsAttentionCardProps extends SummaryCardProps<readonly Fields[]> {
  onSwitchTab?: (tab: string) => void;
}

/** What somebody has to do something about now. Only a list that was read and is empty says that all is well. */
export function NeedsAttentionCard({ section, onNavigate, onSwitchTab }: NeedsAttentionCardProps) {
  const [showsAll, setShowsAll] = useState(false);
  // A section without data counts as no items here. The `time` below therefore asks for
  // `section.data` itself: an empty list that was read is truthy and still gets its "now".
  const items = section.data ?? [];
  // A report tab goes before a page, provided that the parent can switch tabs. Otherwise the page
  // of the source module opens, and an item whose module has no page leads to the audit view.
  // Options that are not a record are left out.
  const open = ({ sourceModule, reportTab, options }: Fields) => {
    if (reportTab && onSwitchTab) onSwitchTab(asText(reportTab));
    else onNavigate?.(pageOf(sourceModule)?.id ?? 'audit', isRecord(options) ? options : undefined);
  };
  return (
    <AnalyticsCard
      title={
        <>
          <Title>NEEDS ATTENTION</Title>{' '}
          {items.length > 0 && (
            <Badge color="gray" radius="xl">
              {items.length}
            </Badge>
          )}
        </>
      }
      className="ra-beside"
      // Comes with the button beside it, which would push it aside.
      time={section.data && 'now'}
      section={section}
      empty={items.length === 0}
      emptyText="All clear — nothing needs immediate action."
      actions={
        items.length > FIRST && !showsAll ? [{ label: 'View all →', onClick: () => setShowsAll(true) }] : []
      }
      flush
    >
      <Rows label="Needs attention" rows={showsAll ? items : items.slice(0, FIRST)}>
        {item => {
          // An item with a report tab does not name a page, since its click is meant for the tab.
          // Its place is then told by its category, or by its module where there is no category.
          const page = item.reportTab ? undefined : pageOf(item.sourceModule);
          const place = page?.label ?? inWords(item.category ?? item.sourceModule);
          const age = item.since ? ageSince(item.since) : '';
          return (
            <Row
              key={asText(item.id)}
              title={asText(item.title)}
              detail={[inWords(item.severity), place, age].filter(Boolean).join(' · ')}
              icon={
                <i
                  className="ra-dot"
                  style={{ background: SEVERITIES[asText(item.severity)] ?? CHART_THEME.secondary }}
                />
              }
              onOpen={() => open(item)}
            />
          );
        }}
      </Rows>
    </AnalyticsCard>
  );
}

/** What brought most in the period. */
export function RevenueMixCard({ section, onNavigate }: SummaryCardProps<unknown>) {
  // The words beside the sum rest on `revenueLines` giving at most five lines: with three they say
  // "in all", with five "the five largest lines". A change of that limit has to be made in both
  // places.
  const { lines, sum } = revenueLines(section.data);
  return (
    <AnalyticsCard
      title={<Title>REVENUE MIX</Title>}
      section={section}
      empty={lines.length === 0}
      emptyText="No revenue recorded in this period."
      actions={lines.length > 0 ? [{ label: 'Billing →', onClick: () => onNavigate?.('billing') }] : []}
    >
      <p className="ra-sum">
        {formatCompactDollars(sum)} <small>{lines.length < 5 ? 'in all' : 'the five largest lines'}</small>
      </p>
      <ul className="ra-lines">
        {lines.map(({ label, value }) => (
          <li key={label}>
            <span>{label}</span>
            <b>{formatCompactDollars(value)}</b>
          </li>
        ))}
      </ul>
    </AnalyticsCard>
  );
}
