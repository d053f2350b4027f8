/*
 * Lists a handful of alerts for one status at a time, with tabs to switch between statuses. The
 * hook holds the tab and the loading, and the card only draws what the hook returns, so the parent
 * can own the state and also know when the alerts have come. Choosing a tab asks the server again,
 * and the answer is reduced to plain display rows with a total where one can be known. Nothing is
 * changed from here: each action hands a search or a status to onOpen.
 */
import { ActionIcon, Anchor, Button, Menu } from '@mantine/core';
import { IconAlertTriangleFilled, IconDots, IconInfoCircle, IconTrendingUp } from '@tabler/icons-react';
import { type CSSProperties, useState } from 'react';
import { asText, expectList, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { formatTime, parseMoment, timeNow } from '#core/kit/dates';
import { capital } from '#core/kit/words';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { ViewTabs } from '#ui/page/ViewTabs';
import { SteadyList } from '#ui/table/SteadyList';
import { askNewAlerts } from '../services/overviewFigures';
import { ALERT_CHANGES } from '../services/surveillanceAlert';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { alertsInAll } from '../shared/counts';
import { useGeoScope } from '../shared/useGeoScope';
import { alertStatus, severityTone } from '../vocabulary';

/** What the server calls the alerts behind a tab. */
const QUICK_ALERT_TAB_STATUSES = {
  New: 'new',
  Acknowledged: 'acknowledged',
  Investigating: 'investigating',
  Resolved: 'resolved',
} as const;
type AlertTab = keyof typeof QUICK_ALERT_TAB_STATUSES;
/**
 * The key order of the object above is the order of the tabs on screen.
 */
const TABS = Object.keys(QUICK_ALERT_TAB_STATUSES) as AlertTab[];

/**
 * Keyed by what severityTone returns, not by the server's severity. The colour is put into the
 * name of a Mantine CSS variable, so it must be a colour the theme knows.
 */
const LOOKS = {
  critical: { icon: IconAlertTriangleFilled, color: 'critical' },
  high: { icon: IconTrendingUp, color: 'urgent' },
  watch: { icon: IconTrendingUp, color: 'warning' },
  info: { icon: IconInfoCircle, color: 'info' },
};

interface AlertItem {
  id: string;
  name: string;
  description: string;
  time: string;
  /**
   * Empty for an alert of today and for one whose time cannot be read.
   */
  day: string;
  severity: string;
  status: string;
}

/**
 * Each field falls back on something that can be shown: title, then name, then "Alert";
 * description, then message; and the tab's own name where the alert tells no status.
 */
function alertItem(alert: Fields, tab: AlertTab): AlertItem {
  // Without a readable moment both time and day stay empty, and the row says "Just now". An alert
  // of 3 March seen on 4 March gets the day "3 Mar" in front of its time.
  const at = parseMoment(asText(alert.createdAt));
  return {
    id: idOf(alert),
    name: asText(firstOf(alert.title, alert.name)) || 'Alert',
    description: asText(firstOf(alert.description, alert.message)),
    time: at ? formatTime(at) : '',
    // An hour alone would read as this morning's.
    day:
      at && at.toDateString() !== timeNow().toDateString()
        ? at.toLocaleDateString('en-GB', { day: 'numeric', month: 'short' })
        : '',
    severity: asText(alert.severity).toLowerCase(),
    status: asText(alert.status) || (tab === 'New' ? 'New' : tab),
  };
}

/**
 * Serves as the request's limit and also as the test for a full page in ask, so the two cannot
 * drift apart.
 */
const SHOWN = 10;

const ask = async (tab: AlertTab, signal: AbortSignal) => {
  const status = QUICK_ALERT_TAB_STATUSES[tab];
  // New alerts go through a request of their own in overviewFigures, which is not given SHOWN; the
  // other tabs ask for the first page by status.
  const answer =
    tab === 'New'
      ? await askNewAlerts({ signal })
      : await surveillanceApiClient.getAlerts({ status, page: 1, limit: SHOWN }, { signal });
  // Entries that are not records are dropped before alertItem reads their fields. The rows that
  // are left are what the total below is measured against.
  const rows = expectList(answer, 'cards', 'alerts')
    .filter(isRecord)
    .map(alert => alertItem(alert, tab));
  // The answer's own count wins. Without one, a short page must be the whole list: 7 rows give a
  // total of 7. With 10 rows there may be more, so the total stays undefined and the button reads
  // "10 of more".
  return {
    rows,
    total: alertsInAll(answer, tab === 'New') ?? (rows.length < SHOWN ? rows.length : undefined),
  };
};

function Alert(props: AlertItem & { critical: boolean; onOpen: () => void }) {
  const { name, description, severity, critical, status, day, time, onOpen } = props;
  // The icon and colour come from the tone, and the text below shows the severity word itself, so
  // two severities of one tone look alike but read differently.
  const { icon: Icon, color } = LOOKS[severityTone(severity)];
  return (
    <div className="so-alert" data-critical={critical || undefined}>
      <span
        className="so-mark"
        style={
          {
            '--tint': `var(--mantine-color-${color}-light)`,
            '--tone': `var(--mantine-color-${color}-light-color)`,
          } as CSSProperties
        }
      >
        <Icon size={18} aria-hidden />
      </span>
      <span>
        <Anchor component="button" type="button" c="inherit" ta="left" onClick={onOpen}>
          <b>{name}</b>
        </Anchor>
        <p>{[capital(severity), description].filter(Boolean).join(' · ')}</p>
      </span>
      <span className="so-when">
        <alertStatus.Badge of={status.toLowerCase()} />
        <small>{[day, time].filter(Boolean).join(', ') || 'Just now'}</small>
      </span>
      <Menu position="bottom-end">
        <Menu.Target>
          <ActionIcon aria-label={`Actions for ${name}`}>
            <IconDots size={18} />
          </ActionIcon>
        </Menu.Target>
        <Menu.Dropdown>
          <Menu.Item onClick={onOpen}>Open in Alerts</Menu.Item>
        </Menu.Dropdown>
      </Menu>
    </div>
  );
}

/**
 * Kept apart from the card so that the overview page can hold back its lower blocks until these
 * alerts have come. Pass the result whole as the card's "of" property.
 */
export function useQuickAlerts() {
  const { countryCode } = useGeoScope();
  const [tab, setTab] = useState<AlertTab>('New');
  const alerts = useLoaded({
    choice: [countryCode, tab],
    // The tab is in choice as well as in the request, so a change of tab is a change of what is
    // loaded.
    load: signal => ask(tab, signal),
    changes: ALERT_CHANGES,
  });
  return { tab, setTab, alerts };
}

interface QuickAlertsCardProps {
  of: ReturnType<typeof useQuickAlerts>;
  /**
   * An alert is opened by searching for its name, not by its id. The button under the list sends
   * the tab's label, such as "New", and not the server's word "new".
   */
  onOpen: (wanted: { status?: string; search?: string }) => void;
}

/** The newest alerts of one state. What is done with them is done on their own page. */
export function QuickAlertsCard({ of: { tab, setTab, alerts }, onOpen }: QuickAlertsCardProps) {
  return (
    <PageCard
      title="Quick Alerts"
      // In the tab itself it would push the others from under the pointer, each time that it comes.
      count={alerts.data?.total}
      flush
      tools={
        <ViewTabs
          label="Status"
          value={tab}
          onChange={setTab}
          options={TABS.map(value => ({ value, label: value }))}
        />
      }
    >
      <Loaded
        from={alerts}
        failed="The alerts could not be loaded."
        empty={`No ${tab.toLowerCase()} alerts`}
        isEmpty={({ rows }) => rows.length === 0}
      >
        {({ rows, total }) => (
          <>
            <SteadyList as="div">
              {rows.map((alert, at) => (
                <Alert
                  key={alert.id || at}
                  {...alert}
                  critical={severityTone(alert.severity) === 'critical'}
                  onOpen={() => onOpen({ search: alert.name })}
                />
              ))}
            </SteadyList>
            {total !== rows.length && (
              <Button variant="subtle" size="compact-sm" m="xs" onClick={() => onOpen({ status: tab })}>
                {rows.length} of {total ?? 'more'} · Open in Alerts
              </Button>
            )}
          </>
        )}
      </Loaded>
    </PageCard>
  );
}
