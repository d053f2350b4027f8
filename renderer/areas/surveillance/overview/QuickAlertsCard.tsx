import { ActionIcon, Menu } from '@mantine/core';
import { IconAlertTriangleFilled, IconDots, IconInfoCircle, IconTrendingUp } from '@tabler/icons-react';
import { type CSSProperties, useState } from 'react';
import { asText, expectList, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { formatTime, parseMoment } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { ViewTabs } from '#ui/page/ViewTabs';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { useGeoScope } from '../shared/useGeoScope';

/** What the server calls the alerts behind a tab. */
const QUICK_ALERT_TAB_STATUSES = {
  New: 'new',
  Acknowledged: 'acknowledged',
  Investigating: 'investigating',
  Resolved: 'resolved',
} as const;
type AlertTab = keyof typeof QUICK_ALERT_TAB_STATUSES;
const TABS = Object.keys(QUICK_ALERT_TAB_STATUSES) as AlertTab[];

const LOOKS = {
  critical: { icon: IconAlertTriangleFilled, tint: '#FEE2E2', tone: '#EF4444' },
  warning: { icon: IconTrendingUp, tint: '#FEF3C7', tone: '#B45309' },
  other: { icon: IconInfoCircle, tint: '#E0E7FF', tone: '#6366F1' },
};
const lookOf = (severity: string) =>
  severity === 'critical' ? LOOKS.critical : /^(warning|alert)$/.test(severity) ? LOOKS.warning : LOOKS.other;

interface AlertItem {
  id: string;
  name: string;
  description: string;
  time: string;
  day: string;
  severity: string;
  status: string;
}

function alertItem(alert: Fields, tab: AlertTab): AlertItem {
  const at = parseMoment(asText(alert.createdAt));
  return {
    id: idOf(alert),
    name: asText(firstOf(alert.title, alert.name)) || 'Alert',
    description: asText(firstOf(alert.description, alert.message)),
    time: at ? formatTime(at) : '',
    // An hour alone would read as this morning's.
    day:
      at && at.toDateString() !== new Date().toDateString()
        ? at.toLocaleDateString('en-GB', { day: 'numeric', month: 'short' })
        : '',
    severity: asText(alert.severity).toLowerCase(),
    status: asText(alert.status) || (tab === 'New' ? 'New' : tab),
  };
}

const ask = async (tab: AlertTab, signal: AbortSignal) => {
  const answer =
    tab === 'New'
      ? await surveillanceApiClient.getAlertCards({ limit: 10 }, { signal })
      : await surveillanceApiClient.getAlerts(
          { status: QUICK_ALERT_TAB_STATUSES[tab], page: 1, limit: 10 },
          { signal },
        );
  return expectList(answer, 'cards', 'alerts')
    .filter(isRecord)
    .map(alert => alertItem(alert, tab));
};

const capital = (text: string) => text.charAt(0).toUpperCase() + text.slice(1);

/** The newest alerts of one state. What is done with them is done on their own page. */
export function QuickAlertsCard({ onOpen }: { onOpen: () => void }) {
  const { countryCode } = useGeoScope();
  const [tab, setTab] = useState<AlertTab>('New');
  const alerts = useLoaded({
    choice: [countryCode, tab],
    load: signal => ask(tab, signal),
    changes: ['surveillance-alerts'],
  });
  return (
    <PageCard
      title="Quick Alerts"
      flush
      tools={
        <ViewTabs
          label="Status"
          value={tab}
          onChange={setTab}
          options={TABS.map(value => ({
            value,
            label: value,
            ...(value === tab &&
              alerts.data && { count: alerts.data.length, color: value === 'New' ? 'critical' : undefined }),
          }))}
        />
      }
    >
      <Loaded from={alerts} failed="The alerts could not be loaded." empty={`No ${tab.toLowerCase()} alerts`}>
        {rows =>
          rows.map((alert, at) => {
            const { icon: Icon, tint, tone } = lookOf(alert.severity);
            return (
              <div key={alert.id || at} className="so-alert" data-severity={alert.severity}>
                <span className="so-mark" style={{ '--tint': tint, '--tone': tone } as CSSProperties}>
                  <Icon size={18} aria-hidden />
                </span>
                <span>
                  <b>{alert.name}</b>
                  <p>{alert.description}</p>
                </span>
                <span className="so-when">
                  <Tag color={tab === 'New' ? 'info' : undefined}>{capital(alert.status)}</Tag>
                  <small>{[alert.day, alert.time].filter(Boolean).join(', ') || 'Just now'}</small>
                </span>
                <Menu position="bottom-end">
                  <Menu.Target>
                    <ActionIcon aria-label={`Actions for ${alert.name}`}>
                      <IconDots size={18} />
                    </ActionIcon>
                  </Menu.Target>
                  <Menu.Dropdown>
                    <Menu.Item onClick={onOpen}>Open in Alerts</Menu.Item>
                  </Menu.Dropdown>
                </Menu>
              </div>
            );
          })
        }
      </Loaded>
    </PageCard>
  );
}
