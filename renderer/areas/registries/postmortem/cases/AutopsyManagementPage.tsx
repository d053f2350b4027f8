/*
 * Switches between the register of all autopsies and the detail of one, depending on whether a
 * case id is held in state. The page also owns the order and assign dialog, since both the
 * register and the detail can ask for it; they merely call back with the case concerned. Register,
 * status tabs and figure tiles share one filter through useRegister, while the figures come from a
 * separate request. Both requests listen for changes to autopsies and deaths, so the numbers and
 * the rows are refreshed on the same events.
 */
import { Button } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { formatDay } from '#core/kit/dates';
import { useLoaded } from '#ui/data/useLoaded';
import { PageHeader } from '#ui/page/PageHeader';
import { StatTiles } from '#ui/page/StatTiles';
import { ViewTabs } from '#ui/page/ViewTabs';
import { PersonCell } from '#ui/people/PersonCell';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import { badgeColumn } from '#ui/table/columns';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { useRegister } from '#ui/table/useRegister';
import { DeceasedManagementTabs } from '../../deaths/DeceasedManagementTabs';
import type { PostmortemCase, PostmortemStats } from '../../services/postmortem';
import { postmortemService } from '../../services/postmortemService';
import { UNEXAMINED_STATUSES } from '../../services/postmortemStatuses';
import { POSTMORTEM_PRIORITIES, POSTMORTEM_STATUSES } from '../../vocabulary';
import type { PostmortemOptions } from '../DoctorPostmortemsPage';
import { AutopsyCaseDetail } from './AutopsyCaseDetail';
import { AutopsyOrderDialog } from './AutopsyOrderDialog';
import './cases.css';

/**
 * In each column written out here, value is the plain datum and cell what is drawn. The dates show
 * the difference: value keeps the stored date, cell the short formatted text.
 */
const columns: Column<PostmortemCase>[] = [
  {
    id: 'patient',
    title: 'Patient',
    value: found => found.name,
    cell: found => (
      <PersonCell name={found.name} picture={found.picture || undefined} detail={found.number || '—'} />
    ),
  },
  {
    id: 'caseNumber',
    title: 'Case no.',
    width: 122,
    value: found => found.caseNumber,
    cell: found => <span className="pm-line">{found.caseNumber}</span>,
  },
  {
    id: 'died',
    title: 'Date of death',
    width: 108,
    value: found => found.deathRecord.dateOfDeath,
    cell: found => <span className="pm-line">{formatDay(found.deathRecord.dateOfDeath, 'short')}</span>,
  },
  {
    id: 'doctor',
    title: 'Assigned doctor',
    // Stays empty without a doctor; the words "Not assigned" belong to the cell alone and are no
    // value of the column.
    value: found => found.assignedDoctorName,
    cell: found => found.assignedDoctorName || <span className="pm-none">Not assigned</span>,
  },
  badgeColumn('priority', 'Priority', found => found.priority, POSTMORTEM_PRIORITIES, { width: 84 }),
  badgeColumn('status', 'Status', found => found.status, POSTMORTEM_STATUSES, { width: 128 }),
  {
    id: 'requested',
    title: 'Requested',
    width: 108,
    value: found => found.requestedAt,
    cell: found => <span className="pm-line">{formatDay(found.requestedAt, 'short')}</span>,
  },
];

/**
 * Ties each status filter to its label and to the figure counting it. The first and third entries
 * differ where the statistics use another spelling: the status 'in_progress' is counted under
 * 'inProgress', and 'all' under 'total'.
 */
export const AUTOPSY_LIST_TABS: readonly [value: string, label: string, count: keyof PostmortemStats][] = [
  ['all', 'All', 'total'],
  ['pending', 'Pending', 'pending'],
  ['assigned', 'Assigned', 'assigned'],
  ['in_progress', 'In progress', 'inProgress'],
  ['completed', 'Awaiting review', 'completed'],
  ['reviewed', 'Reviewed', 'reviewed'],
  ['finalized', 'Finalized', 'finalized'],
  ['cancelled', 'Cancelled', 'cancelled'],
];

/** "1.5 d", under a day "24 h". */
export function turnaroundText(hours: number | undefined): string {
  // Without an average there is a dash, which keeps "unknown" apart from a real 0, shown as "0 h".
  if (hours === undefined) return '—';
  // The limit is tested before rounding: 23.7 is below 24 and gives "24 h", while exactly 24 gives
  // "1.0 d" and 36 gives "1.5 d".
  return hours < 24 ? `${Math.round(hours)} h` : `${(hours / 24).toFixed(1)} d`;
}

interface AutopsyManagementPageProps extends ScreenProps {
  options?: PostmortemOptions | null;
}

/**
 * The assign variant must carry its case, so the dialog can't be opened for a doctor without one.
 */
type Ordering = { mode: 'order' } | { mode: 'assign'; postmortem: PostmortemCase };

/** All autopsies of the hospital, and what each waits for. */
export function AutopsyManagementPage({ user, options, onNavigate, onLogout }: AutopsyManagementPageProps) {
  // The id from the options counts only when the page mounts. Later changes of the options don't
  // move an already mounted page to another case.
  const [opened, open] = useState(options?.postmortemId);
  // Undefined means no dialog. It is kept apart from the opened id, so the dialog can lie over the
  // register or the detail without changing which of them is shown.
  const [ordering, order] = useState<Ordering>();
  const close = () => order(undefined);
  const assign = (postmortem: PostmortemCase) => order({ mode: 'assign', postmortem });
  // The detail is keyed by the id, so opening another case remounts it and no local state, such as
  // an open report dialog, carries over.
  return (
    <AdminDashboardShell
      user={user}
      activePage="postmortem"
      breadcrumbItems={['Deceased Management', 'Postmortem / Autopsy', ...(opened ? ['Case'] : [])]}
      onNavigate={onNavigate}
      onLogout={onLogout}
    >
      {opened ? (
        <AutopsyCaseDetail
          key={opened}
          id={opened}
          onBack={() => open(undefined)}
          onAssign={assign}
          onOpenDeath={deathId => onNavigate('deceased', { deathId })}
        />
      ) : (
        <>
          <PageHeader title="Deceased Management">
            <Button leftSection={<IconPlus size={16} />} onClick={() => order({ mode: 'order' })}>
              Request autopsy
            </Button>
          </PageHeader>
          <DeceasedManagementTabs active="postmortem" user={user} onNavigate={onNavigate} />
          <CaseRegister onOpen={open} onAssign={assign} />
        </>
      )}
      {ordering?.mode === 'order' && (
        <AutopsyOrderDialog
          mode="order"
          onDone={({ _id }) => {
            // The dialog is closed first, then the new case is opened in place of the register.
            close();
            // An answer without an id leaves the register standing; there would be nothing to load
            // in the detail.
            if (_id) open(_id);
          }}
          onClose={close}
        />
      )}
      {ordering?.mode === 'assign' && (
        <AutopsyOrderDialog mode="assign" postmortem={ordering.postmortem} onDone={close} onClose={close} />
      )}
    </AdminDashboardShell>
  );
}

interface CaseRegisterProps {
  onOpen: (id: string) => void;
  onAssign: (found: PostmortemCase) => void;
}

function CaseRegister({ onOpen, onAssign }: CaseRegisterProps) {
  // The status filter starts at 'all' and is also what the tabs and the tiles set, so all of them
  // show the same choice.
  const register = useRegister({
    name: 'postmortems',
    load: (query, signal) => postmortemService.getAll(query, signal),
    filters: { status: 'all' },
    tabs: ['status'],
    size: 20,
    ordered: true,
    changes: ['postmortems', 'deaths'],
  });
  // The figures are requested with an empty query. They cover all cases, whatever search or status
  // the register has at the moment.
  const stats = useLoaded({
    remember: 'postmortem figures',
    load: signal => postmortemService.getStats({}, signal),
    changes: ['postmortems', 'deaths'],
  });
  const figures = stats.data;
  // Three outcomes are kept apart: undefined while the figures are still loading, null when they
  // failed, and otherwise a number. Within loaded figures a missing status counts as 0, but a
  // missing total stays null, since claiming zero autopsies would mislead.
  const figureOf = (name: keyof PostmortemStats) =>
    figures ? (figures[name] ?? (name === 'total' ? null : 0)) : stats.error ? null : undefined;
  // Builds a tile that also selects its status in the register. The color is given only for a
  // value above nothing: 3 pending cases get 'warning', 0 or an unknown figure stays plain.
  const tile = (label: string, name: keyof PostmortemStats, status: string, color?: string) => {
    const value = figureOf(name);
    return { label, value, color: value ? color : undefined, ...register.tile({ status }) };
  };
  // A pending row offers "Assign" as its next step, any other row "View". "Reassign" is added for
  // unexamined cases that are past pending, so a pending row doesn't offer the same dialog twice.
  // In the tabs a count of 0 becomes null, unlike in the tiles, where the 0 is kept.
  return (
    <>
      <StatTiles
        flat
        tiles={[
          { label: 'Total autopsies', value: figureOf('total') },
          tile('Awaiting assignment', 'pending', 'pending', 'warning'),
          tile('Assigned', 'assigned', 'assigned'),
          tile('In progress', 'inProgress', 'in_progress'),
          tile('Awaiting review', 'completed', 'completed', 'warning'),
          tile('Reviewed', 'reviewed', 'reviewed'),
          {
            ...tile('Finalized', 'finalized', 'finalized'),
            detail: figures && `Avg. turnaround ${turnaroundText(figures.avgTurnaroundHours)}`,
          },
          tile('Cancelled', 'cancelled', 'cancelled'),
        ]}
      />
      <Register
        of={register}
        label="Autopsies"
        people
        columns={columns}
        search="Search patient, Velto ID or case no."
        failed="Could not load autopsies."
        empty="No autopsies in this view."
        onOpen={({ _id }) => onOpen(_id)}
        openLabel=""
        next={found =>
          found.status === 'pending'
            ? { label: 'Assign', onClick: () => onAssign(found) }
            : { label: 'View', onClick: () => onOpen(found._id) }
        }
        actions={found => [
          found.status !== 'pending' &&
            UNEXAMINED_STATUSES.includes(found.status) && {
              label: 'Reassign',
              onClick: () => onAssign(found),
            },
        ]}
      >
        <ViewTabs
          label="Status"
          {...register.field('status')}
          options={AUTOPSY_LIST_TABS.map(([value, label, name]) => ({
            value,
            label,
            count: figures && (figures[name] || null),
          }))}
        />
      </Register>
    </>
  );
}
