import { Skeleton } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { Tag } from '#ui/badges/Tag';
import { ChartTrouble } from '../ChartTrouble';
import type { PatientChartData } from '../usePatientChart';
import type { AlertKind } from './alertChips';

const KINDS: [kind: AlertKind, label: string, color: string][] = [
  ['allergy', 'Allergies', 'urgent'],
  ['condition', 'Conditions', 'critical'],
  ['vital', 'Vitals', 'critical'],
];

/** What nobody who treats this patient may overlook. */
export function AlertChips({ chart }: { chart: PatientChartData }) {
  const { chips, allergies, conditions, latest } = chart;
  const sources = [
    ['allergies', allergies],
    ['conditions', conditions],
    ['latest vitals', latest],
  ] as const;
  const isLoading = sources.some(([, source]) => source.loading);
  const isKnown = sources.every(([, source]) => source.data !== undefined);
  return (
    <div className="pd-alerts">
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
                    <IconAlertTriangle size={12} aria-hidden="true" />
                    {chip.label}
                  </Tag>
                </li>
              ))}
            </ul>
          </div>
        );
      })}
      {isLoading && chips.length === 0 && <Skeleton height={20} width={260} />}
      {isKnown && chips.length === 0 && <span className="pd-quiet">No allergies or conditions recorded</span>}
      <ChartTrouble of={sources} />
    </div>
  );
}
