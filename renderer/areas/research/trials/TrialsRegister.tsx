/*
 * Lists the facility's trials in a table that can be searched and filtered by status, and opens
 * one when its row is chosen. The columns are fixed outside the component; where a column has
 * both, `value` gives the plain datum and `cell` what is drawn from it. The register hook ties the
 * status filter, the search and the loading together, and the component only lays them out.
 */
import { Button, Select } from '@mantine/core';
import { formatDay } from '#core/kit/dates';
import { PageHeader } from '#ui/page/PageHeader';
import type { ScreenProps } from '#ui/shell/screen';
import { CellLines } from '#ui/table/CellLines';
import { badgeColumn } from '#ui/table/columns';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { useRegister } from '#ui/table/useRegister';
import { EnrolmentBar, LastRun } from '../pieces';
import type { Trial } from '../services/researchRecords';
import { RESEARCH_CHANGES, researchService } from '../services/researchService';
import { useResearch } from '../shared/researchProfile';
import { TRIAL_STATUSES } from '../vocabulary';

/**
 * The column's value, the written number and the bar all use this, so they can't differ. A trial
 * without that stage counts as 0.
 */
const enrolledIn = ({ stages }: Trial) => stages.enrolled ?? 0;

const columns: Column<Trial>[] = [
  {
    id: 'protocol',
    title: 'Protocol',
    value: trial => trial.protocolNumber,
    // Phase and sponsor are filtered before joining, so a trial with only one of them shows no
    // stray dot.
    cell: trial => (
      <CellLines>
        <b>{trial.protocolNumber}</b>
        {trial.title}
        <small>{[trial.phase, trial.sponsor].filter(Boolean).join(' · ')}</small>
      </CellLines>
    ),
  },
  badgeColumn('status', 'Status', trial => trial.status, TRIAL_STATUSES, { width: 110 }),
  {
    id: 'ethics',
    title: 'Ethics',
    width: 170,
    // Uses the same words as the cell for a missing reference.
    value: trial => trial.ethicsReference || 'Not recorded',
    // `undefined` makes React leave the attribute out altogether; a plain `false` would be written
    // as the text "false", and a style that asks only whether the attribute exists would match.
    cell: trial => (
      <CellLines>
        {trial.ethicsReference || <small>Not recorded</small>}
        {trial.ethicsExpiresAt && (
          <small data-late={trial.ethicsExpired || undefined}>
            {trial.ethicsExpired ? 'Expired' : 'Expires'} {formatDay(trial.ethicsExpiresAt)}
          </small>
        )}
      </CellLines>
    ),
  },
  {
    id: 'enrolment',
    title: 'Enrolment',
    width: 130,
    align: 'left',
    value: enrolledIn,
    // Reads "12 of 40" with a target and "12" without one.
    cell: trial => (
      <div>
        {enrolledIn(trial)}
        {trial.enrolmentTarget ? ` of ${trial.enrolmentTarget}` : ''}
        <EnrolmentBar enrolled={enrolledIn(trial)} target={trial.enrolmentTarget} />
      </div>
    ),
  },
  {
    id: 'criteria',
    title: 'Criteria',
    width: 160,
    // Any status other than approved is shown as a draft, for example "Version 3 · draft".
    value: ({ criteria }) =>
      criteria
        ? `Version ${criteria.version} · ${criteria.status === 'approved' ? 'approved' : 'draft'}`
        : 'None yet',
  },
  {
    id: 'run',
    title: 'Last cohort run',
    width: 160,
    // A Date and not the displayed text, so the value stands for a point in time. A trial that
    // never ran has no value, and the word "Never" appears in the cell only.
    value: trial => (trial.lastRunAt ? new Date(trial.lastRunAt) : undefined),
    cell: trial => (trial.lastRunAt ? <LastRun of={trial} /> : 'Never'),
  },
];

/**
 * The text searched covers the three things the search box names. `as const` keeps 'status' as a
 * literal type instead of widening it to any string.
 */
const HERE = {
  textOf: ({ title, protocolNumber, sponsor }: Trial) => `${title} ${protocolNumber} ${sponsor}`,
  sent: ['status'] as const,
};

/** Every protocol of the facility. */
export function TrialsRegister({ onNavigate }: ScreenProps) {
  const { can } = useResearch();
  const register = useRegister({
    name: 'research trials',
    filters: { status: '' },
    changes: RESEARCH_CHANGES,
    here: HERE,
    // Only the status goes to the server with the request; the answer is wrapped, as the register
    // expects its list under `rows`.
    load: async ({ status }, signal) => ({ rows: await researchService.listStudies({ status }, signal) }),
  });
  return (
    <>
      <PageHeader title="Trials" detail="Every protocol registered at this facility">
        {can('createStudies') && <Button onClick={() => onNavigate('newTrial')}>+ New trial</Button>}
      </PageHeader>
      <Register
        of={register}
        label="Trials"
        columns={columns}
        people
        openLabel=""
        search="Search title, protocol number or sponsor"
        onOpen={trial => onNavigate('trial', { studyId: trial._id })}
        empty="No trials match."
      >
        <Select
          aria-label="Status"
          placeholder="All statuses"
          data={TRIAL_STATUSES.options}
          w={160}
          clearable
          {...register.field('status')}
        />
      </Register>
    </>
  );
}
