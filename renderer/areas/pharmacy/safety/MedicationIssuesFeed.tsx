import { Alert, Button, Text } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { type ReactNode, useRef, useState } from 'react';
import { activityLogService } from '#areas/facility/services/activityLogService';
import { partable } from '#core/display/names';
import { asText, idOf, recordOf } from '#core/kit/answers';
import { formatDateTime, today } from '#core/kit/dates';
import { holdsTyped } from '#core/kit/searchText';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { StatusActions } from '#ui/dialogs/StatusActions';
import { actionsIn, statusActionOf } from '#ui/dialogs/statusActions';
import { SaveFileButton } from '#ui/files/SaveFileButton';
import { saveCsv } from '#ui/files/saveFile';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { SidePanel, useSidePanel, WithSidePanel } from '#ui/page/SidePanel';
import { StatTiles } from '#ui/page/StatTiles';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { twoLines } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { pharmacyService } from '../services/pharmacyService';
import { loadMedicationIssues, outcomeOf } from './loadMedicationIssues';
import {
  formatTimeAgo,
  type MedicationSafetyItem,
  SAFETY_SEVERITIES,
  SAFETY_STATUSES,
  type SafetyStatus,
  shownSeverity,
} from './safetyItems';
import './safety.css';

type Item = MedicationSafetyItem;

const RANGES = [
  { value: 'today', label: 'Today' },
  { value: 'week', label: '7 days' },
  { value: 'month', label: '30 days' },
  { value: 'all', label: 'All' },
] as const;

const columns: Column<Item>[] = [
  {
    id: 'severity',
    title: 'Severity',
    value: item => SAFETY_SEVERITIES.codes.indexOf(item.severity),
    cell: item => <SAFETY_SEVERITIES.Badge of={shownSeverity(item)} />,
    align: 'left',
    width: 130,
  },
  {
    id: 'issue',
    title: 'Issue',
    value: item => item.title,
    cell: twoLines(
      item => <b>{item.title}</b>,
      item => item.description,
    ),
  },
  {
    id: 'patient',
    title: 'Patient',
    value: item => item.patientName,
    cell: twoLines(
      item => partable(item.patientName),
      item => item.patientId,
    ),
  },
  { id: 'drug', title: 'Drug', value: item => item.drugName, whole: true },
  {
    id: 'reported',
    title: 'Reported',
    value: item => item.reportedAt,
    cell: item => <span title={formatDateTime(item.reportedAt)}>{formatTimeAgo(item.reportedAt)}</span>,
    width: 120,
  },
  {
    id: 'status',
    title: 'Status',
    value: item => SAFETY_STATUSES.codes.indexOf(item.status),
    cell: item => <SAFETY_STATUSES.Badge of={item.status} />,
    align: 'left',
    width: 110,
  },
];

/** An open issue says these of itself, and leaves less room. */
/** The open issue has its description; repeated in a narrow column it would push the other rows away. */
const besidePanel = columns
  .filter(({ id }) => id !== 'reported' && id !== 'status')
  .map(column =>
    column.id === 'issue'
      ? { ...column, cell: (item: Item) => <b className="ui-whole">{item.title}</b> }
      : column,
  );

const EXPORTED: Column<Item>[] = [
  ['Severity', (item: Item) => SAFETY_SEVERITIES.label(shownSeverity(item)).toUpperCase()],
  ['Issue', (item: Item) => item.title],
  ['Description', (item: Item) => item.description],
  ['Patient', (item: Item) => item.patientName],
  ['Patient ID', (item: Item) => item.patientId],
  ['Drug', (item: Item) => item.drugName],
  ['Ward / Location', (item: Item) => item.ward],
  ['Department', (item: Item) => item.department],
  ['Caught by', (item: Item) => item.caughtBy],
  ['Reported', (item: Item) => formatDateTime(item.reportedAt, 'short', '')],
  ['Status', (item: Item) => item.status],
].map(([title, value]) => ({
  id: title as string,
  title: title as string,
  value: value as (item: Item) => string,
}));

/** Every matter of medication safety in one list: reported issues, warnings on orders, and overrides. */
export function MedicationIssuesFeed() {
  const [range, setRange] = useKept<(typeof RANGES)[number]['value']>('medication issues range', 'week');
  const [status, setStatus] = useKept<SafetyStatus | 'all'>('medication issues status', 'all');
  const [typed, setTyped] = useState('');
  /** Issues that were filed although the step after it failed: a second try must not file them again. */
  const filed = useRef(new Map<string, string>());
  const feed = useLoaded({
    choice: [range],
    remember: 'medication issues',
    load: signal => loadMedicationIssues(range, signal),
    changes: ['medication-issues', 'orders', 'dispensing'],
  });
  const items = feed.data?.items ?? [];
  const shown = items.filter(item => {
    const text = `${item.title} ${item.description} ${item.patientName} ${item.patientId} ${item.drugName}`;
    return (status === 'all' || item.status === status) && holdsTyped(text, typed);
  });
  const panel = useSidePanel(
    { rows: shown, search: typed, filters: [range, status], loaded: feed },
    item => item.key,
  );
  const countOf = (wanted: SafetyStatus) => feed.data && items.filter(item => item.status === wanted).length;

  const save = useAction(
    async () => {
      const name = `medication-issues-${today()}.csv`;
      if (!(await saveCsv(name, shown, EXPORTED))) return;
      void activityLogService.log({
        action: 'EXPORT',
        module: 'pharmacy',
        page: '/pharmacy/medication-issues',
        resourceType: 'MedicationIssue',
      });
    },
    { done: false, failed: 'The list could not be exported.' },
  );

  const fileIssue = async (item: Item): Promise<string> => {
    const known = item.issueId || filed.current.get(item.key);
    if (known) return known;
    const answer = await pharmacyService.createMedicationIssue({
      issueType: item.title || 'CDS alert',
      severity: item.severity === 'flagged' ? 'medium' : item.severity,
      description: item.description,
      ...(item.drugName !== '—' && { medication: item.drugName }),
      ...(item.orderIds[0] && { medicationOrderId: item.orderIds[0] }),
      ...(item.patientName !== '—' && { patientName: item.patientName }),
    });
    const id = idOf(recordOf(answer));
    if (!id) throw new Error('Failed to file the issue — no ID returned.');
    filed.current.set(item.key, id);
    return id;
  };
  const move = async (item: Item, next: SafetyStatus, notes = '') =>
    pharmacyService.updateMedicationIssue(await fileIssue(item), next, notes);
  const step = statusActionOf<Item>();
  const failed = 'Could not update this issue.';
  const look = step({
    label: 'Start review',
    tone: 'main',
    warn: false,
    send: item => move(item, 'reviewing'),
    done: 'Under review',
    failed,
  });
  const resolve = step({
    label: 'Resolve',
    tone: 'main',
    warn: false,
    ask: { notes: { kind: 'note', label: 'How it was resolved' } },
    send: (item, { notes }) => move(item, 'resolved', notes),
    done: 'Issue resolved',
    failed,
  });
  const reopen = step({
    label: 'Reopen',
    warn: false,
    send: item => move(item, 'open'),
    done: 'Issue open again',
    failed,
  });
  const steps = { open: [look, resolve], reviewing: [resolve], resolved: [reopen] };

  const open = panel.open && (items.find(({ key }) => key === panel.open?.key) ?? panel.open);
  const outcomes = feed.data ? feed.data.outcomes : feed.error ? null : undefined;
  return (
    <>
      <StatTiles
        flat
        tiles={[
          {
            label: 'Open',
            value: countOf('open') ?? (feed.error ? null : undefined),
            color: countOf('open') ? 'warning' : undefined,
          },
          { label: 'Orders with alerts', value: outcomeOf(outcomes, 'ordersWithAlerts') },
          { label: 'Alerts overridden', value: outcomeOf(outcomes, 'totalOverridden') },
        ]}
      />
      {feed.data && feed.data.missing.length > 0 && (
        <Alert role="alert" color="yellow" icon={<IconAlertTriangle size={18} />} mb="md">
          Not everything is listed: the {feed.data.missing.join(' and the ')} could not be read to the end.{' '}
          <Button size="compact-xs" variant="default" loading={feed.refreshing} onClick={feed.reload}>
            Try again
          </Button>
        </Alert>
      )}
      <ActionError of={save} />
      <WithSidePanel
        panel={
          open && (
            <IssuePanel key={open.key} item={open} onClose={panel.close}>
              <StatusActions
                of={open}
                actions={actionsIn(steps, open.status)}
                about={`${open.title} · ${open.patientName}`}
                reload={feed}
                onDone={panel.close}
              />
            </IssuePanel>
          )
        }
      >
        <PageCard flush>
          <Toolbar
            right={
              <SaveFileButton of={save} disabled={shown.length === 0}>
                Export
              </SaveFileButton>
            }
          >
            <SearchBox value={typed} onChange={setTyped} placeholder="Issue, patient or drug" width={240} />
            <ViewTabs label="Range" value={range} onChange={setRange} options={RANGES} />
            <ViewTabs
              label="Status"
              value={status}
              onChange={setStatus}
              options={[
                { value: 'all' as const, label: 'All' },
                ...SAFETY_STATUSES.options.map(option => ({ ...option, count: countOf(option.value) })),
              ]}
            />
          </Toolbar>
          <Loaded from={feed} failed="Could not load medication issues.">
            {() => (
              <DataTable
                label="Medication issues"
                rows={shown}
                columns={open ? besidePanel : columns}
                people
                rowKey={item => item.key}
                critical={item => item.severity === 'critical' && item.status !== 'resolved'}
                done={isResolved}
                onOpen={panel.show}
                openLabel=""
                openKey={open?.key}
                filtered={items.length > 0}
                onClearFilters={() => {
                  setTyped('');
                  setStatus('all');
                }}
                empty="Nothing was reported or flagged in this time"
              />
            )}
          </Loaded>
        </PageCard>
      </WithSidePanel>
    </>
  );
}

const isResolved = (item: Item) => item.status === 'resolved';

interface IssuePanelProps {
  item: Item;
  onClose: () => void;
  children: ReactNode;
}

function IssuePanel({ item, onClose, children }: IssuePanelProps) {
  return (
    <SidePanel
      title={item.title}
      sub={[item.patientName, item.patientId].filter(text => text && text !== '—').join(' · ')}
      onClose={onClose}
      foot={children}
    >
      {item.description && <Text mb="md">{asText(item.description)}</Text>}
      <FactList
        facts={[
          ['Severity', SAFETY_SEVERITIES.label(shownSeverity(item))],
          ['Status', SAFETY_STATUSES.label(item.status)],
          ['Drug', item.drugName, true],
          ['Where', [item.ward, item.department].filter(Boolean).join(', ')],
          ['Caught by', item.caughtBy],
          ['Before it was handed out', item.caughtPreDispense && 'Yes'],
          ['Reported', item.reportedAt && formatDateTime(item.reportedAt)],
          ['Resolved', item.resolvedAt && formatDateTime(item.resolvedAt)],
          ['How', item.autoResolved ? 'Its order waits no longer' : item.resolutionNotes, true],
        ]}
      />
    </SidePanel>
  );
}
