import { counted } from '#core/display/counts';
import { formatDay } from '#core/kit/dates';
import type { HivLabResult, HivRegimenPeriod, HivVisit } from '../services/hivRecords';
import { formatViralLoad } from '../services/viralLoad';
import { bmiBand, bmiOf } from '../shared/bmiBand';
import { GraphicCard, LegendDot } from '../shared/GraphicCard';
import {
  cd4Points,
  cd4Y,
  dayNumber,
  loadLabel,
  loadPoints,
  loadY,
  PLOT,
  startedPeriods,
  timeAxis,
  weightPoints,
  weightScale,
} from './chartRules';

const color = (name: string) => `var(--mantine-color-${name})`;
const [RED, AMBER, GREEN, BLUE, GRID, SLATE] = [
  ...['red-7', 'yellow-7', 'green-7', 'blue-6', 'gray-2', 'gray-6'].map(color),
] as [string, string, string, string, string, string];
const LINES: Readonly<Record<number, string>> = { 1: BLUE, 2: color('violet-6'), 3: color('teal-6') };

const categoryColor = ({ category }: HivLabResult) =>
  category === 'not_suppressed' ? RED : category === 'low_level' ? AMBER : GREEN;
const lineColor = (line: number | undefined) => LINES[line ?? 0] ?? SLATE;
const polyline = (points: readonly (readonly [x: number, y: number])[]) =>
  points.map(([x, y]) => `${x.toFixed(1)},${y.toFixed(1)}`).join(' ');

interface ViralLoadCd4ChartProps {
  labs: readonly HivLabResult[];
  regimens: readonly HivRegimenPeriod[];
  artStartDate: string;
  today: string;
}

/** Every viral load by its powers of ten, every CD4 count in a straight line, over one time. */
export function ViralLoadCd4Chart({ labs, regimens, artStartDate, today }: ViralLoadCd4ChartProps) {
  const loads = loadPoints(labs);
  const counts = cd4Points(labs);
  if (loads.length + counts.length === 0)
    return (
      <GraphicCard title="Viral load & CD4" label="No viral load or CD4 results yet." width={580} height={40}>
        <text x={4} y={24}>
          No viral load or CD4 results yet.
        </text>
      </GraphicCard>
    );
  const start = dayNumber(artStartDate);
  const points = [...loads, ...counts].map(({ day }) => day);
  const { x } = timeAxis([...points, start, dayNumber(today)], PLOT.left, PLOT.right);
  const top = Math.max(800, ...counts.map(({ value }) => value));
  const switches = startedPeriods(regimens).slice(1);
  const latest = loads.at(-1)?.result;
  const latestText = !latest ? 'none' : latest.belowLimit ? 'suppressed' : formatViralLoad(latest);
  const lastCount = counts.at(-1);
  return (
    <GraphicCard
      title="Viral load & CD4 over time"
      label={`Viral load and CD4 over time. Latest viral load ${latestText}.${lastCount ? ` Latest CD4 ${lastCount.value} cells per microlitre.` : ''}`}
      width={580}
      height={250}
      most={920}
      foot={
        <>
          <LegendDot color={RED}>viral load</LegendDot>
          <LegendDot color="#fff" ring={GREEN}>
            baseline / suppressed
          </LegendDot>
          <LegendDot color={BLUE}>CD4</LegendDot>
          <span>dashed red = suppression line (1000) · amber = advanced disease (CD4 200)</span>
        </>
      }
    >
      {[10, 100, 1000, 10_000, 100_000, 1_000_000].map(value => (
        <g key={value}>
          <line x1={PLOT.left} x2={PLOT.right} y1={loadY(value)} y2={loadY(value)} stroke={GRID} />
          <text x={PLOT.left - 5} y={loadY(value) + 4} textAnchor="end">
            {loadLabel(value)}
          </text>
        </g>
      ))}
      {[...new Set([0, 200, 400, 600, Math.round(top)])].map(count => (
        <text key={count} x={PLOT.right + 5} y={cd4Y(count, top) + 4}>
          {count}
        </text>
      ))}
      <line
        x1={PLOT.left}
        x2={PLOT.right}
        y1={loadY(1000)}
        y2={loadY(1000)}
        stroke={RED}
        strokeDasharray="6 4"
      />
      <text x={PLOT.right - 4} y={loadY(1000) - 4} textAnchor="end" style={{ fill: RED }}>
        suppression &lt; 1000
      </text>
      <line
        x1={PLOT.left}
        x2={PLOT.right}
        y1={loadY(50)}
        y2={loadY(50)}
        stroke={GREEN}
        strokeDasharray="2 4"
      />
      <line
        x1={PLOT.left}
        x2={PLOT.right}
        y1={cd4Y(200, top)}
        y2={cd4Y(200, top)}
        stroke={AMBER}
        strokeDasharray="6 4"
      />
      <text x={PLOT.right - 4} y={cd4Y(200, top) - 4} textAnchor="end" style={{ fill: AMBER }}>
        CD4 200
      </text>
      {start !== undefined && (
        <g>
          <line x1={x(start)} x2={x(start)} y1={PLOT.top} y2={PLOT.bottom} stroke={SLATE} />
          <text x={x(start)} y={230} textAnchor={x(start) < 80 ? 'start' : 'middle'}>
            ART start
          </text>
        </g>
      )}
      {switches.map(({ period, start: at }) => (
        <g key={period._id || period.startDate}>
          <line x1={x(at)} x2={x(at)} y1={PLOT.top} y2={PLOT.bottom} stroke={SLATE} strokeDasharray="2 3" />
          <text x={x(at)} y={230} textAnchor="middle">
            L{period.line}
          </text>
        </g>
      ))}
      {counts.length > 1 && (
        <polyline
          points={polyline(counts.map(({ day, value }) => [x(day), cd4Y(value, top)]))}
          fill="none"
          stroke={BLUE}
          strokeWidth={1.5}
        />
      )}
      {counts.map(({ day, value }) => (
        <rect key={day} x={x(day) - 3} y={cd4Y(value, top) - 3} width={6} height={6} fill={BLUE} />
      ))}
      {loads.length > 1 && (
        <polyline
          points={polyline(loads.map(({ day, value }) => [x(day), loadY(value)]))}
          fill="none"
          stroke={RED}
          strokeOpacity={0.4}
          strokeWidth={2}
        />
      )}
      {loads.map(({ day, value, result }) => (
        <circle
          key={result._id}
          cx={x(day)}
          cy={loadY(value)}
          r={5}
          fill={result.baseline ? '#fff' : categoryColor(result)}
          stroke={categoryColor(result)}
          strokeWidth={2}
        >
          <title>
            {formatViralLoad(result)}, {formatDay(result.sampleDate)}
          </title>
        </circle>
      ))}
      <text transform="translate(10 117) rotate(-90)" textAnchor="middle">
        Viral load (copies/mL)
      </text>
      <text transform="translate(571 117) rotate(90)" textAnchor="middle">
        CD4 (cells/µL)
      </text>
    </GraphicCard>
  );
}

export function TreatmentTimelineChart({
  regimens,
  labs,
  today,
}: Pick<ViralLoadCd4ChartProps, 'regimens' | 'labs' | 'today'>) {
  const periods = startedPeriods(regimens);
  if (periods.length === 0) return null;
  const loads = loadPoints(labs);
  const now = dayNumber(today);
  const ends = periods.map(({ end }) => end ?? now);
  // A sample from before the treatment has no place under its bars.
  const { first, last, x } = timeAxis(
    [periods[0]!.start, now, ...ends, ...loads.map(({ day }) => day).filter(day => day >= periods[0]!.start)],
    8,
    572,
  );
  return (
    <GraphicCard
      title="Treatment timeline"
      label={`Treatment timeline with ${periods.length} regimen period(s).`}
      width={580}
      height={86}
      most={920}
      foot={
        <>
          <LegendDot color={GREEN}>suppressed VL</LegendDot>
          <LegendDot color={RED}>high VL</LegendDot>
          <span>bars = regimen by line</span>
        </>
      }
    >
      {periods.map(({ period, start, end }) => {
        const width = Math.max(2, x(end ?? last) - x(start));
        return (
          <g key={period._id || period.startDate}>
            <text x={Math.min(x(start), 420)} y={14}>
              {period.label}
              {end === undefined && ' (current)'}
            </text>
            <rect x={x(start)} y={20} width={width} height={16} rx={3} fill={lineColor(period.line)}>
              <title>{period.label}</title>
            </rect>
          </g>
        );
      })}
      {loads
        .filter(({ day }) => day >= first)
        .map(({ day, result }) => (
          <circle
            key={result._id}
            cx={x(day)}
            cy={50}
            r={5}
            fill={result.belowLimit ? GREEN : categoryColor(result)}
          >
            <title>
              {formatViralLoad(result)}, {formatDay(result.sampleDate)}
            </title>
          </circle>
        ))}
      <text x={8} y={78}>
        {formatDay(periods[0]!.period.startDate)}
      </text>
      <text x={572} y={78} textAnchor="end">
        {formatDay(today)}
      </text>
    </GraphicCard>
  );
}

interface WeightTrendProps {
  visits: readonly HivVisit[];
  dateOfBirth: string;
  today: string;
}

export function WeightTrendChart({ visits, dateOfBirth, today }: WeightTrendProps) {
  const points = weightPoints(visits);
  const latest = points.at(-1);
  if (!latest) return null;
  const { low, high, y } = weightScale(points.map(({ weight }) => weight));
  const { x } = timeAxis([...points.map(({ day }) => day), dayNumber(today)], 40, 546);
  const bmi = bmiOf(latest.weight, latest.heightCm);
  const band = bmiBand(bmi, dateOfBirth);
  const name = band?.label === 'healthy weight' ? 'normal' : band?.label;
  return (
    <GraphicCard
      title="Weight trend"
      hint={bmi ? `BMI ${bmi.toFixed(1)}` : `${latest.weight} kg`}
      label={`Weight over time. Latest ${latest.weight} kilograms${bmi ? `, BMI ${bmi.toFixed(1)}` : ''}.`}
      width={560}
      height={180}
      most={920}
      foot={
        <>
          {bmi && band && (
            <LegendDot color={color(`${band.color}-6`)}>
              BMI {bmi.toFixed(1)} — {name}
            </LegendDot>
          )}
          <span>weight in kg · {counted(points.length, 'measurement')}</span>
        </>
      }
    >
      {[low, Math.round((low + high) / 2), high].map(weight => (
        <g key={weight}>
          <line x1={40} x2={546} y1={y(weight)} y2={y(weight)} stroke={GRID} />
          <text x={35} y={y(weight) + 4} textAnchor="end">
            {weight}
          </text>
        </g>
      ))}
      {points.length > 1 && (
        <polyline
          points={polyline(points.map(({ day, weight }) => [x(day), y(weight)]))}
          fill="none"
          stroke={BLUE}
          strokeWidth={2}
        />
      )}
      {points.map(({ day, date, weight }) => (
        <circle key={`${day} ${weight}`} cx={x(day)} cy={y(weight)} r={4} fill={BLUE}>
          <title>
            {weight} kg, {formatDay(date)}
          </title>
        </circle>
      ))}
      <text x={40} y={174}>
        {formatDay(points[0]!.date)}
      </text>
      {points.length > 1 && (
        <text x={546} y={174} textAnchor="end">
          {formatDay(latest.date)}
        </text>
      )}
    </GraphicCard>
  );
}
