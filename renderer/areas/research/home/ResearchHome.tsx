/*
 * Draws the landing page of the research area from a single load of `researchService.home`. The
 * tiles, the trial and referral tables, the waiting work and the network card read different parts
 * of that one answer, so a reload refreshes them together. Rows and buttons lead on through
 * `onNavigate`; waiting work finds its screen by key in `ATTENTION_TARGETS`, and a key not listed
 * there leads to the dashboard. `can` hides the buttons for which the user lacks the permission.
 */
import { Anchor, Button, Text } from '@mantine/core';
import { asText } from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { Row, Rows } from '#ui/page/Rows';
import { StatTiles } from '#ui/page/StatTiles';
import type { ScreenProps } from '#ui/shell/screen';
import type { ViewName } from '#ui/shell/views';
import { badgeColumn, twoLines } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { LastRun } from '../pieces';
import type { Trial } from '../services/researchRecords';
import { RESEARCH_CHANGES, researchService } from '../services/researchService';
import { useResearch } from '../shared/researchProfile';
import { TRIAL_STATUSES } from '../vocabulary';
import { greetingAt } from './greeting';

/** Where each kind of waiting work is done. */
const ATTENTION_TARGETS: Readonly<Record<string, ViewName>> = {
  refused_identity: 'audit',
  criteria_to_approve: 'trials',
  exports_to_approve: 'exports',
  screening: 'pipeline',
  consent: 'consent',
  reconsent: 'consent',
  ethics: 'trials',
};

/**
 * A missing count reads as 0, and a missing or zero target is left off: 3 and 20 give "3 of 20", 3
 * and 0 give "3", nothing at all gives "0".
 */
const ofTarget = (reached: number | undefined, target: number | undefined) =>
  `${reached ?? 0}${target ? ` of ${target}` : ''}`;

const columns: Column<Trial>[] = [
  {
    id: 'trial',
    title: 'Trial',
    value: trial => trial.protocolNumber,
    cell: twoLines(
      trial => <b>{trial.protocolNumber}</b>,
      trial => trial.title,
    ),
  },
  badgeColumn('status', 'Status', trial => trial.status, TRIAL_STATUSES, { width: 120 }),
  {
    id: 'enrolled',
    title: 'Enrolled',
    width: 100,
    // The bare number is the value, while the text with the target is for display only. As text,
    // "10 of 20" would come before "9 of 20".
    value: trial => trial.enrolled,
    cell: trial => ofTarget(trial.enrolled, trial.enrolmentTarget),
  },
  {
    id: 'pipeline',
    title: 'Pipeline',
    width: 90,
    // Adds up the stages before enrolment, counting a missing one as 0: 4 identified, 2 in
    // screening and no figure for consented make 6. Enrolled participants have their own column
    // and are not included.
    value: trial => (trial.identified ?? 0) + (trial.inScreening ?? 0) + (trial.consented ?? 0),
  },
  {
    id: 'run',
    title: 'Last run',
    width: 170,
    // A trial that never ran gives undefined here, since building a Date from a missing time would
    // yield an invalid one.
    value: trial => (trial.lastRunAt ? new Date(trial.lastRunAt) : undefined),
    cell: trial => (trial.lastRunAt ? <LastRun of={trial} /> : 'Not run'),
  },
];

export function ResearchHome({ user, onNavigate }: ScreenProps) {
  const { can } = useResearch();
  // `RESEARCH_CHANGES` is the same set of changes that the exports screen passes for its list.
  const home = useLoaded({ load: researchService.home, changes: RESEARCH_CHANGES });
  const { data } = home;
  // Placeholder for a tile without data: null after a failed load, undefined while there is
  // neither data nor an error. `figure` and the referrals tile both use it, so the tiles agree on
  // the state of the one load.
  const failed = home.error ? null : undefined;
  // Stays undefined until data is there, because `?.` skips the whole chain. Afterwards it is a
  // number, 0 for an empty list; rows with counts 3, none and 2 add up to 5.
  const referrals = data?.referralsByClinic.reduce((sum, each) => sum + (each.count ?? 0), 0);
  // Loaded data wins over an error, so figures already fetched stay visible if `home` keeps its
  // data when a reload fails. A total absent from the answer becomes null, while a real 0 is kept
  // because `??` replaces only null and undefined.
  const figure = (name: string) => (data ? (data.totals[name] ?? null) : failed);
  // Falls back to the part of `name` before its first space. When both are empty the result is an
  // empty string, which the title filters out, so the greeting stands alone without a trailing
  // comma.
  const firstName = asText(user.firstName) || asText(user.name).split(' ')[0];
  return (
    <>
      <PageHeader
        title={[greetingAt(timeNow()), firstName].filter(Boolean).join(', ')}
        detail="Clinical research unit"
      >
        {can('runCohorts') && (
          <Button variant="default" onClick={() => onNavigate('cohort')}>
            Open cohort builder
          </Button>
        )}
        {can('createStudies') && <Button onClick={() => onNavigate('newTrial')}>+ New trial</Button>}
      </PageHeader>
      <StatTiles
        tiles={[
          {
            label: 'Recruiting trials',
            value: figure('recruiting'),
            detail: data && `${data.trials.length} open in total`,
          },
          {
            label: 'Candidates in pipeline',
            value: figure('inPipeline'),
            detail: 'Identified, screening and consented',
          },
          { label: 'Enrolled', value: figure('enrolled'), detail: 'Across open trials', color: 'good' },
          {
            label: 'Clinician referrals',
            value: data ? referrals : failed,
            detail: 'From trial alerts, last 90 days',
          },
        ]}
      />
      <div className="rs-home">
        <div className="rs-column">
          <PageCard
            title="Open trials"
            flush
            tools={
              <Anchor component="button" size="sm" onClick={() => onNavigate('trials')}>
                All trials
              </Anchor>
            }
          >
            <Loaded from={home} failed="The trials could not be loaded.">
              {({ trials }) => (
                <DataTable
                  label="Open trials"
                  rows={trials}
                  columns={columns}
                  people
                  openLabel=""
                  onOpen={trial => onNavigate('trial', { studyId: trial._id })}
                  empty={`No open trials yet.${can('createStudies') ? ' Register one with New trial.' : ''}`}
                />
              )}
            </Loaded>
          </PageCard>
          <PageCard title="Referrals by clinician" flush>
            <Loaded from={home} failed="The referrals could not be loaded.">
              {({ referralsByClinic }) => (
                <DataTable
                  label="Referrals by clinician"
                  rows={referralsByClinic}
                  rowKey={row => `${row.clinicianName} ${row.clinic}`}
                  columns={referralColumns}
                  empty="No clinician referrals in the last 90 days."
                />
              )}
            </Loaded>
          </PageCard>
        </div>
        <div className="rs-column">
          <PageCard
            title="Needs attention"
            flush
            tools={
              <Anchor component="button" size="sm" onClick={() => void home.reload()}>
                Refresh
              </Anchor>
            }
          >
            <Loaded
              from={home}
              failed="What waits could not be loaded."
              isEmpty={({ needsAttention }) => needsAttention.length === 0}
              empty="Nothing waiting. Well done."
            >
              {({ needsAttention }) => (
                <Rows label="Needs attention" rows={needsAttention}>
                  {({ key, count, label }) => (
                    <Row
                      key={key}
                      icon={<b className="rs-count">{count}</b>}
                      title={label}
                      onOpen={() => onNavigate(ATTENTION_TARGETS[key] ?? 'dashboard')}
                    />
                  )}
                </Rows>
              )}
            </Loaded>
          </PageCard>
          <PageCard title="Network">
            <Loaded from={home} failed="The network could not be loaded.">
              {({ networkTrials, threshold }) => (
                <Text size="sm">
                  {networkTrials ?? '–'} recruiting {networkTrials === 1 ? 'trial' : 'trials'} shared for
                  network feasibility. Other Velto sites see counts only, never identities.
                  <Text component="span" display="block" size="xs" c="dimmed" mt="xs">
                    Counts under {threshold} are shown as "Fewer than {threshold}".
                  </Text>
                </Text>
              )}
            </Loaded>
          </PageCard>
        </div>
      </div>
    </>
  );
}

/**
 * Taken from what `home` resolves to, so a change to the shape of its answer shows up as a type
 * error in the columns below.
 */
type Referral = Awaited<ReturnType<typeof researchService.home>>['referralsByClinic'][number];

/**
 * Standing below the component is fine: the constant is read when `ResearchHome` renders, which is
 * after the module has been evaluated. Moving that read to the top level of the module, above this
 * line, would throw. A referral without a clinic shows a dash.
 */
const referralColumns: Column<Referral>[] = [
  { id: 'clinician', title: 'Clinician', value: row => row.clinicianName },
  { id: 'clinic', title: 'Clinic', value: row => row.clinic || '–' },
  { id: 'count', title: 'Referrals', value: row => row.count, width: 100 },
];
