import { Skeleton } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { Tag } from '#ui/badges/Tag';
import { ChartTrouble } from '../../shared/record/ChartTrouble';
import { CriticalResultTags } from '../../shared/results/CriticalResults';
import type { PatientChartData } from '../usePatientChart';
import type { AlertKind } from './alertChips';

const KINDS: [kind: AlertKind, label: string, color: string][] = [
  ['vital', 'Vitals', 'critical'],
  ['condition', 'Conditions', 'neutral'],
];

/** What nobody who treats this patient may overlook, besides the allergies. */
export function AlertChips({ chart }: { chart: PatientChartData }) {
  const { chips, conditions, summary, latest, criticals } = chart;
  const sources = [
    ['conditions', conditions],
    // Some are named only there.
    ['further conditions', summary],
    ['latest vitals', latest],
  ] as const;
  const isLoading = sources.some(([, source]) => source.loading);
  return (
    <div className="pd-alerts">
      <CriticalResultTags from={criticals} />
      {KINDS.map(([kind, label, color]) => {
        const own = chips.filter(chip => chip.kind === kind);
        if (own.length === 0) return null;
        return (
          <div key={kind} className="pd-alert-group">
            <span>{label}</span>
            <ul aria-label={label}>
              {own.map(chip => (
                <li key={chip.id}>
                  <Tag color={color}>
                    {kind === 'vital' && <IconAlertTriangle size={12} aria-hidden="true" />}
                    {chip.label}
                  </Tag>
                </li>
              ))}
            </ul>
          </div>
        );
      })}
      {isLoading && chips.length === 0 && <Skeleton height={20} width={260} />}
      {conditions.data !== undefined &&
        summary.data !== undefined &&
        !chips.some(chip => chip.kind === 'condition') && (
          <span className="pd-quiet">No conditions recorded</span>
        )}
      <ChartTrouble of={sources} />
    </div>
  );
}
