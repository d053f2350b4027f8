/*
 * Sums up one trial: notices on what stands in the way of recruiting, counts by stage, enrolment,
 * cohort runs, governance and recent activity. The study comes from the parent as a finished
 * record, while the runs and the audit entries are loaded here, each on its own. A failure of
 * either is therefore shown in its own card and leaves the rest of the page readable. The audit
 * part depends on a permission, both for the request and for the card.
 */
import { Alert, Anchor, Group, Text } from '@mantine/core';
import { formatDay } from '#core/kit/dates';
import { inWords } from '#core/kit/words';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { StatTiles } from '#ui/page/StatTiles';
import { momentColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { ResearchAuditList } from '../audit/ResearchAuditList';
import { countText, EnrolmentBar, StoredDocument } from '../pieces';
import type { readRuns } from '../services/researchRecords';
import { recruitmentHalt } from '../services/researchRules';
import { RESEARCH_CHANGES, researchService } from '../services/researchService';
import { useResearch } from '../shared/researchProfile';
import { RESEARCH_STAGES, studyRoleLabel } from '../vocabulary';
import type { TrialTabProps } from './TrialDetail';

/**
 * Taken from what the reader function returns, so a change to the record's shape shows up here as
 * a type error. The import is for types only and adds no code.
 */
type Run = ReturnType<typeof readRuns>['history'][number];

/**
 * Stands outside the component, so the table gets the same array on each render.
 */
const runColumns: Column<Run>[] = [
  momentColumn('at', 'When', run => run.at, { width: 170 }),
  { id: 'how', title: 'How', value: run => inWords(run.trigger) },
  { id: 'match', title: 'Matching', value: run => countText(run.match), align: 'right' },
  { id: 'new', title: 'New', value: run => run.newCandidates, width: 70 },
];

export function TrialOverviewTab({ study, show }: TrialTabProps) {
  // Depends on the study's id, so opening another trial fetches that trial's runs.
  const runs = useLoaded({
    choice: [study._id],
    changes: RESEARCH_CHANGES,
    // Passing the signal on lets the request be aborted when its answer is no longer wanted.
    load: signal => researchService.runs(study._id, signal),
  });
  const { can } = useResearch();
  // The same permission guards the card further down. The two conditions have to stay alike, or
  // the card would wait for a load that is never started.
  const audit = useLoaded({
    choice: [study._id],
    when: can('readAudit'),
    changes: RESEARCH_CHANGES,
    // Eight entries are enough for the compact list; the link in the card's corner switches to the
    // full audit tab.
    load: signal => researchService.studyAudit(study._id, { limit: 8 }, signal),
  });
  // A stage without an entry counts as nobody, here and in the tiles.
  const enrolled = study.stages.enrolled ?? 0;
  // A draft has its own notice, which lists what is still to be done, and a closed trial gets
  // none. For any other status the rule returns either the text to show or nothing.
  const halt = ['draft', 'closed'].includes(study.status) ? undefined : recruitmentHalt(study);
  // Whether the approval has expired comes with the record and is not worked out from the date
  // here, so the red colour and the word "(expired)" rest on the same flag.
  const { ethicsCommittee, ethicsReference, ethicsExpiresAt, ethicsExpired } = study;
  // Some values leave parts out. With 12 enrolled and a target of 40 the card reads "12 of 40",
  // without a target just "12". The ethics line shows a dash for a missing committee but keeps the
  // reference after it; with neither, the dash stands alone. The table takes the first six runs in
  // the order in which they arrived, and a team member without a name appears as "Staff member".
  return (
    <>
      {study.status === 'draft' && study.readiness.length > 0 && (
        <Alert color="yellow" mb="md">
          <b>Before recruiting:</b> {study.readiness.join('; ')}.
        </Alert>
      )}
      {halt && (
        <Alert color="yellow" mb="md">
          {halt}
        </Alert>
      )}
      <StatTiles
        flat
        tiles={RESEARCH_STAGES.options.map(({ value, label }) => ({
          label,
          value: study.stages[value] ?? 0,
        }))}
      />
      <div className="rs-halves">
        <div className="rs-column">
          <PageCard title="Enrolment">
            <Text size="xl" fw={600}>
              {enrolled}
              {study.enrolmentTarget ? ` of ${study.enrolmentTarget}` : ''}
            </Text>
            <EnrolmentBar enrolled={enrolled} target={study.enrolmentTarget} />
            <Text size="sm" c="dimmed" mt="xs">
              Recruitment{' '}
              {study.recruitmentOpens ? `opens ${formatDay(study.recruitmentOpens)}` : 'open date not set'}
              {study.recruitmentCloses && `, closes ${formatDay(study.recruitmentCloses)}`}.
            </Text>
          </PageCard>
          <PageCard title="Cohort runs" flush>
            <Loaded
              from={runs}
              failed="The cohort runs could not be loaded."
              isEmpty={({ history }) => history.length === 0}
              empty="No runs yet."
            >
              {({ history }) => (
                <DataTable label="Cohort runs" rows={history.slice(0, 6)} columns={runColumns} />
              )}
            </Loaded>
          </PageCard>
        </div>
        <div className="rs-column">
          <PageCard title="Governance">
            <FactList
              facts={[
                ['Ethics', [ethicsCommittee || '–', ethicsReference].filter(Boolean).join(', '), true],
                [
                  'Expires',
                  <Text key="expires" component="span" size="sm" c={ethicsExpired ? 'red.7' : undefined}>
                    {formatDay(ethicsExpiresAt, 'short', '–')}
                    {ethicsExpired && ' (expired)'}
                  </Text>,
                ],
                ['Regulator', study.regulatorApproval || '–'],
                ['Sponsor', study.sponsor || '–'],
                ['Registry', study.registryNumber || '–'],
              ]}
            />
            {study.documents.length > 0 && (
              <Group gap="xs" mt="sm">
                {study.documents.map(({ key, name }) => (
                  <StoredDocument key={key} documentKey={key} name={name} />
                ))}
              </Group>
            )}
            <h4 className="rs-label">Study team</h4>
            {study.team.length === 0 ? (
              <Text size="sm">No team yet.</Text>
            ) : (
              study.team.map(({ userId, name, studyRole }) => (
                <Text key={userId} size="sm">
                  {name || 'Staff member'} · {studyRoleLabel(studyRole)}
                </Text>
              ))
            )}
          </PageCard>
          {can('readAudit') && (
            <PageCard
              title="Recent activity"
              tools={
                <Anchor component="button" size="sm" onClick={() => show('audit')}>
                  Full audit
                </Anchor>
              }
            >
              <Loaded from={audit} failed="The recent activity could not be loaded.">
                {items => <ResearchAuditList items={items} compact />}
              </Loaded>
            </PageCard>
          )}
        </div>
      </div>
    </>
  );
}
