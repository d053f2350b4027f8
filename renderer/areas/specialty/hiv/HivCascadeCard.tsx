/*
 * Draws the treatment cascade of a cohort: a funnel built from `CASCADE_STEPS`, with the rates
 * below. With `onOpen`, the enrolled total and the counts of those who missed a step become
 * buttons that report which group was chosen; the parent keeps that choice and hands it back as
 * `open`.
 */
import { UnstyledButton } from '@mantine/core';
import { PageCard } from '#ui/page/PageCard';
import type { HivBoard, HivCohort } from '../services/hivRecords';
import { CascadeFunnel } from '../shared/CascadeFunnel';
import { CASCADE_STEPS, type Missing, share } from './cascadeSteps';

interface HivCascadeCardProps {
  cohort: HivCohort;
  /** After so many days somebody who missed an appointment counts as lost. */
  ltfuDays: number;
  /** How many did not take each step; a server that doesn't count them leaves them out. */
  missing?: HivBoard['missing'];
  /**
   * An empty string means the total is chosen, undefined that nothing is.
   */
  open?: Missing | '';
  onOpen?: (missing: Missing | '') => void;
}

/**
 * Without `missing`, no step gets a count of those left out; a count of 0 is still passed on.
 */
export function HivCascadeCard({ cohort, ltfuDays, missing = {}, open, onOpen }: HivCascadeCardProps) {
  const { onArt, preArt, vlEligible, vlDone12m, vlSuppressed, ltfu } = cohort;
  // Those on treatment and those before it together: 120 and 30 give "150 enrolled".
  const enrolled = `${onArt + preArt} enrolled`;
  return (
    <PageCard
      title="HIV treatment cascade"
      tools={
        onOpen ? (
          <UnstyledButton className="hc-all" aria-pressed={open === ''} onClick={() => onOpen('')}>
            {enrolled}
          </UnstyledButton>
        ) : (
          <small className="gc-hint">{enrolled}</small>
        )
      }
    >
      <CascadeFunnel
        steps={CASCADE_STEPS.map(({ key, label, tone, count, missing: name, missingLabel }) => ({
          key,
          label,
          value: count(cohort),
          tone: `var(--mantine-color-${tone})`,
          ...(name &&
            missing[name] !== undefined && {
              missing: {
                count: missing[name],
                label: missingLabel!,
                ...(onOpen && { onOpen: () => onOpen(name), isOpen: open === name }),
              },
            }),
        }))}
      />
      <p className="hc-rates">
        Coverage <b>{share(vlDone12m, vlEligible)}</b> of eligible · suppression{' '}
        <b>{share(vlSuppressed, vlDone12m)}</b> of tested · {ltfu} lost to follow-up (&gt; {ltfuDays}d)
      </p>
    </PageCard>
  );
}
