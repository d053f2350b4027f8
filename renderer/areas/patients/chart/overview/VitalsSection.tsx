import { useMemo, useState } from 'react';
import { isPresentReading, readingDay } from '#core/clinical/vitalLimits';
import { Tag } from '#ui/badges/Tag';
import { VitalTrendCard } from '../../shared/trends/VitalTrendCard';
import {
  pointStatus,
  pointsOf,
  pointText,
  VITAL_CARDS,
  type VitalCard,
  type VitalPeriod,
} from '../../shared/trends/vitalChart';
import { VITAL_STATUS_COLOURS } from '../../shared/trends/vitalStatus';
import type { VitalSeries } from '../../shared/vitals/latestVitals';
import { readVital } from '../../shared/vitals/vitalReader';
import { ChartTrouble } from '../ChartTrouble';
import type { PatientChartData } from '../usePatientChart';
import { trendRows } from './currentVitals';

interface VitalsSectionProps {
  chart: PatientChartData;
  /** Opens the entry of one vital; left out where nothing may be recorded. */
  onAdd?: (tab: VitalCard['tab']) => void;
}

/** The six vitals as they are now, and how the chosen one went. */
export function VitalsSection({ chart, onAdd }: VitalsSectionProps) {
  const { vitals, vitalSources, history, stayBegan } = chart;
  const [chosen, setChosen] = useState<VitalSeries>('bp');
  const [period, setPeriod] = useState<VitalPeriod>('monthly');
  const points = useMemo(
    () => pointsOf(chosen, trendRows(chosen, vitalSources), period),
    [chosen, vitalSources, period],
  );
  const pain = readVital(vitalSources.latest, 'pain');
  const card = VITAL_CARDS.find(({ id }) => id === chosen)!;
  return (
    <>
      <ChartTrouble of={[['vitals history', history]]} />
      <fieldset className="pd-vitals" aria-label="Vitals">
        {VITAL_CARDS.map(({ id, label, unit }) => {
          const vital = vitals[id];
          const status = vital && pointStatus(id, vital, chart.patient);
          const day = vital ? readingDay(vital.time) : '';
          return (
            <button
              key={id}
              type="button"
              aria-pressed={id === chosen}
              className="pd-vital"
              onClick={() => setChosen(id)}
            >
              <span>{label}</span>
              <b>
                {vital ? pointText(id, vital) : '--'} {vital && <small>{unit}</small>}
              </b>
              {status && (
                <Tag color={isPresentReading(vital.time, stayBegan) ? VITAL_STATUS_COLOURS[status] : 'gray'}>
                  {status}
                </Tag>
              )}
              {day && <small>{day}</small>}
            </button>
          );
        })}
      </fieldset>
      {pain && (
        <p className="pd-pain">
          Pain {pain.value}/10
          {readingDay(pain.recordedAt) && ` · ${readingDay(pain.recordedAt)}`}
          {pain.note && ` · ${pain.note}`}
        </p>
      )}
      {/* Without the history an empty chart would say that nothing was measured. */}
      {(points.length > 0 || history.data !== undefined) && (
        <VitalTrendCard
          key={chosen}
          card={card}
          points={points}
          period={period}
          onPeriod={setPeriod}
          owner={chart.patient}
          onAdd={onAdd && (() => onAdd(card.tab))}
        />
      )}
    </>
  );
}
