/*
 * Shows a tile for each vital, a line with weight, height and pain, and the trend of the tile that
 * was pressed. The tiles read the newest values from `chart.vitals`, while the trend is built from
 * `chart.vitalSources` through `trendRows` and `pointsOf`, so it can be drawn even without a
 * history. Pressing a tile sets `chosen`, which picks both the points and the card. Weight has its
 * own request, `useLatestWeight`; height and pain are read from the latest vitals.
 */
import { Anchor, Skeleton } from '@mantine/core';
import { useMemo, useState } from 'react';
import { isPresentReading, readingDay, readingWhen } from '#core/clinical/vitalLimits';
import { formatHeight, formatWeight } from '#core/display/measures';
import { Tag } from '#ui/badges/Tag';
import { PageCard } from '#ui/page/PageCard';
import { useLatestWeight } from '../../services/useLatestWeight';
import { visitLink } from '../../shared/presentVisit';
import { ChartTrouble } from '../../shared/record/ChartTrouble';
import { VitalTrendCard } from '../../shared/trends/VitalTrendCard';
import {
  CHART_HEIGHT,
  howMeasured,
  pointStatus,
  pointsOf,
  pointText,
  VITAL_CARDS,
  type VitalCard,
  type VitalPeriod,
} from '../../shared/trends/vitalChart';
import { VITAL_STATUS_COLOURS } from '../../shared/trends/vitalStatus';
import { LogWeightHeightModal } from '../../shared/vitals/LogWeightHeightModal';
import type { VitalSeries } from '../../shared/vitals/latestVitals';
import { centimetres } from '../../shared/vitals/vitalNumbers';
import { readVital, type VitalKey } from '../../shared/vitals/vitalReader';
import type { PatientChartData } from '../usePatientChart';
import { trendRows } from './currentVitals';

interface VitalsSectionProps {
  chart: PatientChartData;
  /** Opens the entry of one vital; left out where nothing may be recorded. */
  onAdd?: (tab: VitalCard['tab']) => void;
}

/**
 * Vitals written as text beside the weight, without a tile or a trend. The height is brought to
 * centimetres by its unit before it is formatted.
 */
const OTHERS: { key: VitalKey; write: (value: number, unit?: string) => string }[] = [
  { key: 'height', write: (value, unit) => `Height ${formatHeight(centimetres(value, unit))}` },
  { key: 'pain', write: value => `Pain ${value}/10` },
];

/** The six vitals as they are now, and how the chosen one went. */
export function VitalsSection({ chart, onAdd }: VitalsSectionProps) {
  const { vitals, vitalSources, history, stayBegan } = chart;
  const [chosen, setChosen] = useState<VitalSeries>('bp');
  // Kept here and not in `VitalTrendCard`: that card is mounted anew for each chosen vital because
  // of its key, and the period would be lost with it.
  const [period, setPeriod] = useState<VitalPeriod>('monthly');
  // This holds its result only as long as `vitalSources` stays the same object, which the memo in
  // `usePatientChart` sees to.
  const points = useMemo(
    () => pointsOf(chosen, trendRows(chosen, vitalSources), period),
    [chosen, vitalSources, period],
  );
  // The dialog is mounted only while this is true, so it starts with fresh state each time it is
  // opened.
  const [isSizing, setIsSizing] = useState(false);
  const weighed = useLatestWeight(chart.patientId);
  const weight = weighed.data;
  const weightDay = weight && readingDay(weight.at);
  const weightText = weight && `Weight ${formatWeight(weight.kg)}${weightDay && ` (${weightDay})`}`;
  // A vital without a reading returns an empty list and so leaves no gap. Missing parts are
  // dropped too: a pain of 4 without a day but with the note 'at rest' gives 'Pain 4/10 at rest'.
  const measured = OTHERS.flatMap(({ key, write }) => {
    const reading = readVital(vitalSources.latest, key);
    if (!reading) return [];
    const day = readingDay(reading.recordedAt);
    return [[write(reading.value, reading.unit), day && `(${day})`, reading.note].filter(Boolean).join(' ')];
  });
  // Empty when there is neither weight, height nor pain; the line then says why, with `noSize`.
  const others = [weightText, ...measured].filter(Boolean).join(' · ');
  // The tiles draw on both answers, so '--' must wait until neither is loading.
  const isLoading = chart.latest.loading || history.loading;
  // Loading is asked first, so that 'not measured' is not claimed while an answer may still bring
  // a value.
  const noSize =
    isLoading || weighed.loading ? 'are loading' : chart.latest.data ? 'not measured' : 'could not be loaded';
  // `chosen` is only ever set to an id from `VITAL_CARDS`, so a card is found.
  const card = VITAL_CARDS.find(({ id }) => id === chosen)!;
  return (
    <>
      <ChartTrouble of={[['vitals history', history]]} />
      <fieldset className="pd-vitals" aria-label="Vitals">
        {VITAL_CARDS.map(({ id, label, unit }) => {
          const vital = vitals[id];
          // The status is judged for this patient. Its word stays on an older reading, but the tag
          // turns grey when `isPresentReading`, given the start of the stay, does not count the
          // reading as present.
          const status = vital && pointStatus(id, vital, chart.patient);
          // When this is empty the whole small line goes, including how the reading was measured.
          // A value that came without a readable date has the time 0.
          const day = vital ? readingWhen(vital.time) : '';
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
                {vital ? pointText(id, vital) : isLoading ? <Skeleton height={20} width={56} my={3} /> : '--'}{' '}
                {vital && <small>{unit}</small>}
              </b>
              {status && (
                <Tag color={isPresentReading(vital.time, stayBegan) ? VITAL_STATUS_COLOURS[status] : 'gray'}>
                  {status}
                </Tag>
              )}
              {day && <small>{[vital && howMeasured(vital), day].filter(Boolean).join(', ')}</small>}
            </button>
          );
        })}
      </fieldset>
      <p className="pd-pain">
        <span>{others || `Weight and height ${noSize}`}</span>
        {onAdd && (
          <Anchor component="button" type="button" size="sm" onClick={() => setIsSizing(true)}>
            Record weight and height
          </Anchor>
        )}
      </p>
      {isSizing && (
        <LogWeightHeightModal
          patient={{ ...chart.patient, _id: chart.patientId }}
          visitLink={visitLink(chart.visit)}
          onClose={() => setIsSizing(false)}
        />
      )}
      {/* Without the history an empty chart would say that nothing was measured. */}
      {points.length > 0 || history.data !== undefined ? (
        <VitalTrendCard
          key={chosen}
          card={card}
          points={points}
          period={period}
          onPeriod={setPeriod}
          owner={chart.patient}
          onAdd={onAdd && (() => onAdd(card.tab))}
        />
      ) : (
        history.loading && (
          <PageCard title={card.label}>
            <Skeleton height={CHART_HEIGHT + 36} />
          </PageCard>
        )
      )}
    </>
  );
}
