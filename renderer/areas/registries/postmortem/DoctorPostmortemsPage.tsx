import { useState } from 'react';
import { readAllPages } from '#core/kit/allPages';
import { idOf } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { useKept } from '#ui/data/useKept';
import { PageHeader } from '#ui/page/PageHeader';
import { StatTiles } from '#ui/page/StatTiles';
import { ViewTabs } from '#ui/page/ViewTabs';
import { PersonCell } from '#ui/people/PersonCell';
import type { ScreenProps } from '#ui/shell/screen';
import { CellLines } from '#ui/table/CellLines';
import { badgeColumn } from '#ui/table/columns';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { useRegister } from '#ui/table/useRegister';
import { DOCTOR_EDITABLE_STATUSES, isTheirs, type PostmortemCase } from '../services/postmortem';
import { postmortemService } from '../services/postmortemService';
import { POSTMORTEM_PRIORITIES, POSTMORTEM_STATUSES } from '../vocabulary';
import { AutopsyEditor } from './examination/AutopsyEditor';

/** What other screens may ask of the page. */
export interface PostmortemOptions {
  /** The case that opens at once. */
  postmortemId?: string;
}

const SUBMITTED = ['completed', 'reviewed', 'finalized'];
const isActive = ({ status }: PostmortemCase) => DOCTOR_EDITABLE_STATUSES.includes(status);
const isSubmitted = ({ status }: PostmortemCase) => SUBMITTED.includes(status);

const RANKS = ['stat', 'urgent', 'routine'];
const rankOf = ({ priority }: PostmortemCase) => {
  const rank = RANKS.indexOf(priority);
  return rank < 0 ? RANKS.length : rank;
};
/** The most urgent first, and of those the one that waits longest. */
export const byUrgency = (a: PostmortemCase, b: PostmortemCase): number =>
  rankOf(a) - rankOf(b) || a.requestedAt.localeCompare(b.requestedAt);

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
    id: 'case',
    title: 'Case no.',
    value: found => found.caseNumber,
    cell: found => <span className="pm-line">{found.caseNumber}</span>,
  },
  {
    id: 'died',
    title: 'Date of death',
    value: found => new Date(found.deathRecord.dateOfDeath),
    cell: found => <span className="pm-line">{formatDay(found.deathRecord.dateOfDeath, 'short')}</span>,
  },
  {
    id: 'cause',
    title: 'Recorded cause',
    value: found => found.deathRecord.causeOfDeath || '—',
    cell: found => (
      <CellLines>
        {found.deathRecord.causeOfDeath || '—'}
        {found.reason && <small>Reason: {found.reason}</small>}
      </CellLines>
    ),
  },
  {
    id: 'priority',
    title: 'Priority',
    align: 'left',
    value: found => rankOf(found),
    cell: found => <POSTMORTEM_PRIORITIES.Badge of={found.priority} />,
  },
  badgeColumn('status', 'Status', found => found.status, POSTMORTEM_STATUSES),
  {
    id: 'assigned',
    title: 'Assigned',
    value: found => (found.assignedAt ? new Date(found.assignedAt) : undefined),
    cell: found => <span className="pm-line">{formatDay(found.assignedAt, 'short')}</span>,
  },
];

const HERE = {
  textOf: ({ name, number, caseNumber }: PostmortemCase) => `${name} ${number} ${caseNumber}`,
  limit: 100,
  which: 'newest',
};
const NEXT: Readonly<Record<string, string>> = { assigned: 'Start examination', in_progress: 'Continue' };

interface DoctorPostmortemsPageProps extends ScreenProps {
  options?: PostmortemOptions | null;
}

/** The autopsies that a doctor has to do, and those that are handed in. */
export function DoctorPostmortemsPage({ user, options }: DoctorPostmortemsPageProps) {
  const [opened, open] = useState(options?.postmortemId);
  if (opened)
    return (
      <AutopsyEditor key={opened} postmortemId={opened} userId={idOf(user)} onBack={() => open(undefined)} />
    );
  return <CaseList userId={idOf(user)} onOpen={open} />;
}

interface CaseListProps {
  userId: string;
  onOpen: (id: string) => void;
}

function CaseList({ userId, onOpen }: CaseListProps) {
  const [tab, setTab] = useKept('postmortems.tab', 'active');
  const register = useRegister({
    name: 'own postmortems',
    load: (_query, signal) =>
      readAllPages<PostmortemCase>((page, limit) => postmortemService.getAll({ page, limit }, signal), {
        keys: ['rows'],
      }),
    here: HERE,
    size: 20,
    changes: ['postmortems', 'clinical-tasks'],
  });
  const all = register.loaded.data?.rows;
  const count = (is: (found: PostmortemCase) => boolean) =>
    register.loaded.error && !all ? null : all?.filter(is).length;
  const isOwn = isTheirs(userId);
  const isWaiting = (found: PostmortemCase) => isActive(found) && isOwn(found);
  const tabs: Readonly<Record<string, (found: PostmortemCase) => boolean>> = {
    active: isWaiting,
    submitted: isSubmitted,
    all: () => true,
  };
  const isTab = tabs[tab] ?? isWaiting;
  const rows = register.rows.filter(isTab);
  const shown = { ...register, rows: tab === 'active' ? rows.sort(byUrgency) : rows };
  const tabOf = (value: string, label: string) => ({
    value,
    label,
    count: register.loaded.loading ? undefined : count(tabs[value]!) || null,
  });
  const finalized = count(({ status }) => status === 'finalized');
  return (
    <>
      <PageHeader title="Postmortem / Autopsy" />
      <StatTiles
        flat
        tiles={[
          { label: 'Total autopsies', value: count(() => true) },
          {
            label: 'Assigned',
            value: count(found => isOwn(found) && ['pending', 'assigned'].includes(found.status)),
          },
          { label: 'In progress', value: count(found => isOwn(found) && found.status === 'in_progress') },
          {
            label: 'Submitted',
            value: count(isSubmitted),
            detail: finalized ? `${finalized} finalized` : undefined,
          },
          { label: 'Cancelled', value: count(({ status }) => status === 'cancelled') },
        ]}
      />
      <Register
        of={shown}
        label="Autopsies"
        people
        columns={columns}
        search="Search patient, Velto ID or case no."
        failed="Could not load your autopsies."
        empty={tab === 'active' ? 'No autopsies waiting for you.' : 'Nothing here yet.'}
        onOpen={({ _id }) => onOpen(_id)}
        openLabel=""
        next={found => ({
          label: (isOwn(found) && NEXT[found.status]) || 'View',
          onClick: () => onOpen(found._id),
        })}
      >
        <ViewTabs
          label="Which"
          value={tab}
          onChange={setTab}
          options={[tabOf('active', 'Waiting for you'), tabOf('submitted', 'Submitted'), tabOf('all', 'All')]}
        />
      </Register>
    </>
  );
}
