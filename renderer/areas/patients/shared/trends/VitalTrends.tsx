import { useMemo, useState } from 'react';
import { formatDay, toIsoDay } from '#core/kit/dates';
import { ViewTabs } from '#ui/page/ViewTabs';
import { type VitalSeries, vitalHistories } from '../vitals/latestVitals';
import { VitalTrendCard } from './VitalTrendCard';
import { type ChartOwner, pointsOf, VITAL_CARDS, type VitalCard, type VitalPeriod } from './vitalChart';

interface VitalTrendsProps {
  /** The answer of `getVitalsHistory`. */
  history: unknown;
  /** The patient: without an age, adult limits hold. */
  owner?: ChartOwner;
  /** "YYYY-MM-DD": shows this day only. */
  day?: string | null;
  onAdd?: (tab: VitalCard['tab']) => void;
}

const OPTIONS = VITAL_CARDS.map(({ id, label }) => ({ value: id, label }));

/** The trend of one vital at a time, chosen from the six. */
export function VitalTrends({ history, owner, day, onAdd }: VitalTrendsProps) {
  const rows = useMemo(() => vitalHistories(history), [history]);
  // Newborns seldom have a blood pressure taken.
  const [chosen, setChosen] = useState<VitalSeries>(() =>
    rows.bp.length > 0 ? 'bp' : (VITAL_CARDS.find(({ id }) => rows[id].length > 0)?.id ?? 'bp'),
  );
  const [period, setPeriod] = useState<VitalPeriod>('monthly');
  const points = useMemo(() => {
    if (!day) return pointsOf(chosen, rows[chosen], period);
    return pointsOf(chosen, rows[chosen], 'yearly').filter(({ time }) => toIsoDay(new Date(time)) === day);
  }, [chosen, rows, period, day]);
  const card = VITAL_CARDS.find(({ id }) => id === chosen)!;
  return (
    <>
      <div className="vt-choice">
        <ViewTabs label="Vital" value={chosen} onChange={setChosen} options={OPTIONS} />
      </div>
      <VitalTrendCard
        card={card}
        points={points}
        period={period}
        onPeriod={setPeriod}
        day={day ? formatDay(day, 'short') : undefined}
        owner={owner}
        onAdd={onAdd && (() => onAdd(card.tab))}
      />
    </>
  );
}
