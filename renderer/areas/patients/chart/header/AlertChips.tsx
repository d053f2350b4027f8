/*
 * Shows the warnings and illnesses that stand in the header of a chart. Both components read the
 * same chips of the chart and split them by kind: AlertChips takes the vitals, KnownConditions the
 * conditions. They also read the state of the sources behind the chips, so that a list still
 * loading or not loaded is not mistaken for an empty one.
 */
import { Skeleton } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { Tag } from '#ui/badges/Tag';
import { ChartTrouble } from '../../shared/record/ChartTrouble';
import { CriticalResultTags } from '../../shared/results/CriticalResults';
import type { PatientChartData } from '../usePatientChart';

/** What nobody who treats this patient may overlook, besides the allergies. */
export function AlertChips({ chart }: { chart: PatientChartData }) {
  const { chips, conditions, summary, latest, criticals } = chart;
  const vitals = chips.filter(({ kind }) => kind === 'vital');
  return (
    <div className="pt-alerts pd-alerts">
      <CriticalResultTags from={criticals} of={chart.patient} />
      {vitals.length > 0 && (
        <ul aria-label="Vitals">
          {vitals.map(chip => (
            <li key={chip.id}>
              <Tag color="critical">
                <IconAlertTriangle size={12} aria-hidden="true" />
                {chip.label}
              </Tag>
            </li>
          ))}
        </ul>
      )}
      <ChartTrouble
        of={[
          ['conditions', conditions],
          // Some are named only there.
          ['further conditions', summary],
          ['latest vitals', latest],
        ]}
      />
    </div>
  );
}

/**
 * Matches only at the very end of a name. It has no g flag, so test() keeps no position between
 * calls and can be reused for every item.
 */
const SUSPECTED = / \(suspected\)$/;

/** The illnesses that somebody lives with, beside the name. */
export function KnownConditions({ chart: { chips, conditions, summary } }: { chart: PatientChartData }) {
  const named = chips.filter(({ kind }) => kind === 'condition');
  // "Asthma (suspected)" goes to the second list and is shown there as "Asthma", since the heading
  // already says it. A list without items is dropped along with its heading.
  const lists = [
    { title: 'Known', label: 'Conditions', items: named.filter(({ name }) => !SUSPECTED.test(name)) },
    { title: 'Suspected', label: 'Suspected', items: named.filter(({ name }) => SUSPECTED.test(name)) },
  ].filter(({ items }) => items.length > 0);
  // Comes before the loading check, so names already known are shown while the other source is
  // still on its way.
  if (lists.length > 0)
    return (
      <div className="pd-known">
        {lists.map(({ title, label, items }) => (
          <div key={title}>
            {title}:{' '}
            <ul aria-label={label}>
              {items.map(item => (
                <li key={item.id} title={item.label}>
                  {item.name.replace(SUSPECTED, '')}
                </li>
              ))}
            </ul>
          </div>
        ))}
      </div>
    );
  if (conditions.loading || summary.loading) return <Skeleton height={14} width={160} />;
  // "No conditions recorded" is a clinical statement, so it needs an answer from both sources. If
  // either has no data, nothing is said here; AlertChips passes the same two to ChartTrouble.
  const isWhole = conditions.data !== undefined && summary.data !== undefined;
  return isWhole ? <span className="pd-quiet">No conditions recorded</span> : null;
}
