/*
 * Counts the patients at connected sites who match the criteria of one trial, and lists the result
 * by site. NetworkFeasibility loads the trial, or explains how to get here when none was given,
 * and passes it to Sites. There nothing is counted until somebody presses the button. The answer
 * is kept together with the scope it was asked for, and the table, the total, the warnings and the
 * report button all depend on that scope still being the chosen one.
 */
import { Button, Select, Text } from '@mantine/core';
import { IconArrowLeft } from '@tabler/icons-react';
import { useState } from 'react';
import { Tag } from '#ui/badges/Tag';
import { ActionErrors } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import type { ScreenProps } from '#ui/shell/screen';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { countText } from '../pieces';
import type { Feasibility, Trial } from '../services/researchRecords';
import { researchService } from '../services/researchService';
import { useResearch } from '../shared/researchProfile';
import { FEASIBILITY_SCOPES } from '../vocabulary';

/**
 * Taken from the answer's own type, so the columns follow when the shape of a site changes.
 */
type Site = Feasibility['sites'][number];

const columns: Column<Site>[] = [
  {
    id: 'site',
    title: 'Site',
    value: site => site.name,
    // The cell adds a tag for the home site, while `value` above stays the bare name.
    cell: site => (
      <span>
        {site.name} {site.isHome && <Tag color="info">This site</Tag>}
      </span>
    ),
  },
  { id: 'match', title: 'Matching patients', align: 'right', value: site => countText(site.match) },
  {
    id: 'coded',
    title: 'Records with a coded diagnosis',
    align: 'right',
    // Only a missing figure becomes a dash; a site with a completeness of 0 shows "0%".
    value: site => (site.completeness === undefined ? '–' : `${site.completeness}%`),
  },
];

interface NetworkFeasibilityProps extends ScreenProps {
  studyId?: string;
}

/** How many patients other sites have for a trial: counts, never identities. */
export function NetworkFeasibility({ studyId, onNavigate }: NetworkFeasibilityProps) {
  // Stands before the early return below because hooks have to run in the same order at each
  // render. Without a trial `when` is false, and that is what makes the `studyId!` in `load` hold.
  const trial = useLoaded({
    choice: [studyId],
    when: Boolean(studyId),
    load: signal => researchService.getStudy(studyId!, signal),
  });
  if (!studyId)
    return (
      <PageHeader
        title="Network feasibility"
        detail='Open a trial in the Cohort Builder and choose "Check across network".'
      />
    );
  // The key ties Sites to one trial. Moving to another trial mounts it anew, so the scope and the
  // counts of the former one are dropped.
  return (
    <Loaded from={trial} failed="The trial could not be loaded.">
      {study => <Sites key={study._id} study={study} onNavigate={onNavigate} />}
    </Loaded>
  );
}

function Sites({ study, onNavigate }: Pick<ScreenProps, 'onNavigate'> & { study: Trial }) {
  const { can } = useResearch();
  const [scope, setScope] = useState('region');
  // `of` is the scope that was asked, kept because the Select may have moved on since.
  const [result, setResult] = useState<{ of: string; answer: Feasibility }>();
  // The function uses the scope as it was at the click. If 'region' is asked and somebody chooses
  // another scope before the reply, the answer is still stored under 'region', stays hidden, and
  // appears when 'region' is chosen again. When the request fails, `setResult` isn't reached and
  // the former result remains.
  const check = useAction(
    async () => setResult({ of: scope, answer: await researchService.feasibility(study._id, scope) }),
    { done: false },
  );
  // Asks for the scope that was counted and not for the one in the Select. The button shows only
  // while the two are equal, so the report covers the counts on the screen. Afterwards it goes to
  // the exports of the same trial.
  const report = useAction(
    () => researchService.requestExport({ kind: 'feasibility', studyId: study._id, scope: result?.of }),
    { done: 'Sponsor report requested', onDone: () => onNavigate('exports', { studyId: study._id }) },
  );
  // Another scope is another question: the former answer would stand under its name.
  const answer = result?.of === scope ? result.answer : undefined;
  // Without an answer for the chosen scope the table receives an empty list and invites to check
  // the counts, and the warnings, the rounding tag and the agreement are left out.
  return (
    <>
      <PageHeader
        back={
          <Button
            variant="subtle"
            color="gray"
            px={8}
            aria-label="Back to the cohort builder"
            onClick={() => onNavigate('cohort', { studyId: study._id })}
          >
            <IconArrowLeft size={20} />
          </Button>
        }
        title="Network feasibility"
        detail={`${study.protocolNumber} · ${study.title}${study.criteria ? ` · criteria version ${study.criteria.version}` : ''}`}
      >
        <Select
          aria-label="Scope"
          data={FEASIBILITY_SCOPES.options}
          allowDeselect={false}
          w={190}
          value={scope}
          onChange={value => value && setScope(value)}
        />
        {answer && can('createExports') && (
          <Button variant="default" loading={report.busy} onClick={() => report.run()}>
            Sponsor report
          </Button>
        )}
        <Button disabled={check.busy} onClick={() => check.run()}>
          {check.busy ? 'Checking…' : 'Check counts'}
        </Button>
      </PageHeader>
      <Text size="sm" mb="md">
        Same criteria at each connected site. Counts only, never identities. Each site records the query in
        its own audit log, and network queries need a data sharing agreement recorded in Research settings.
      </Text>
      <ActionErrors of={[check, report]} />
      <PageCard
        flush
        title={`${answer?.total || '–'} matching`}
        tools={answer?.isRounded && <Tag color="warning">Rounded: a site is under {answer.threshold}</Tag>}
      >
        {answer?.warnings.map(warning => (
          <Text key={warning} size="sm" c="yellow.9" px="md" pt="sm">
            {warning}
          </Text>
        ))}
        <DataTable
          label="Sites"
          rows={answer?.sites ?? []}
          rowKey={site => site.facilityId}
          columns={columns}
          empty="Check counts to see the sites."
        />
        {answer?.agreement && (
          <Text size="sm" c="dimmed" p="md">
            Data sharing agreement: {answer.agreement}
          </Text>
        )}
      </PageCard>
    </>
  );
}
