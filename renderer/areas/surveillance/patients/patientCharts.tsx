/*
 * Draws the headline cards, the chart of daily activity and the chart of patient flow from figures
 * that patientRules has already put in order. Both charts wrap an IndexChart in a ChartFrame,
 * which also receives rows and columns. IndexChart calls back with an index and a scale, so values
 * and dates have to run parallel. A null value is a day without reports and is told as such in the
 * tips. The activity chart keeps its hidden lines itself, while the facility filter belongs to the
 * parent.
 */
import { Select, UnstyledButton } from '@mantine/core';
import {
  IconAlertTriangle,
  IconBabyCarriage,
  IconBed,
  IconCircleCheck,
  IconCross,
  IconFlask,
  IconPrescription,
  IconSquareCheck,
  IconUsers,
  IconUsersGroup,
} from '@tabler/icons-react';
import { type CSSProperties, useId, useState } from 'react';
import { parseMoment } from '#core/kit/dates';
import { ChartFrame } from '#ui/charts/ChartFrame';
import { isoDateFromToday } from '../services/surveillanceDays';
import { IndexChart } from '../shared/IndexChart';
import { type ChartBox, linePath } from '../shared/indexChartRules';
import { formatSurveillanceDate } from '../shared/surveillanceDates';
import { useGeoScope } from '../shared/useGeoScope';
import { FACILITY_TYPE_FILTERS, PATIENT_ACTIVITY_SERIES } from '../vocabulary';
import { areaPath } from './areaPath';
import {
  type ActivityKey,
  type ActivitySeries,
  axisTop,
  type FlowPoint,
  type FlowStageCard,
  type StagePicture,
  type StatCard,
} from './patientRules';

/**
 * Hands a colour to the stylesheet as a custom property. The cast is needed because CSSProperties
 * does not know names of that kind.
 */
const toned = (color: string) => ({ '--tone': color }) as CSSProperties;

const CARD_ICONS = {
  patients: IconUsersGroup,
  admitted: IconBed,
  emergency: IconAlertTriangle,
  births: IconBabyCarriage,
  deaths: IconCross,
};

/**
 * Red is bad, green is good and amber is a trend without a sign. The order of the tests matters:
 * words of alarm come first, then deaths, whose signs are read the other way round. '+4%' is green
 * for births and red for deaths.
 */
const trendColor = (trend: string, icon: StatCard['icon']) => {
  if (trend === 'Critical' || trend === 'Elevated') return '#EF4444';
  // More deaths are no good news.
  if (icon === 'deaths' && /^[+-]/.test(trend)) return trend.startsWith('+') ? '#EF4444' : '#10B981';
  // By now a signed trend belongs to a card other than deaths, so a rise is green. Text such as
  // 'Stable' ends in amber.
  return trend.startsWith('+') ? '#10B981' : trend.startsWith('-') ? '#EF4444' : '#F59E0B';
};
/**
 * A plus sign wins over the words, and a label with neither, such as a month, keeps the inherited
 * colour. 'CFR 1.2%' turns red.
 */
const labelColor = (label: string) =>
  label.includes('+') ? '#047857' : /CFR|Threshold/.test(label) ? '#B91C1C' : undefined;

/**
 * The tone is set twice: on the card for the icon's colour, and again on the trend, where the
 * inner value overrides the inherited one. An empty trend draws no badge at all.
 */
export function PatientStatCard({ title, value, trend, trendLabel, icon, color }: StatCard) {
  const Icon = CARD_ICONS[icon];
  return (
    <article className="sp-stat" style={toned(color)}>
      <i>
        <Icon size={20} aria-hidden />
      </i>
      {trend && (
        <small className="sp-trend" style={toned(trendColor(trend, icon))}>
          {trend}
        </small>
      )}
      <strong>{value}</strong>
      <span>{title}</span>
      <small style={{ color: labelColor(trendLabel) }}>{trendLabel}</small>
    </article>
  );
}

/**
 * In units of the drawing: the lines get 464 by 176 of them, and the rest is margin. The bottom is
 * also passed to areaPath, so the fills have to use the same box as the chart.
 */
const VOLUME: ChartBox = { width: 520, height: 220, left: 40, right: 504, top: 16, bottom: 192 };

/** Each eighth day, so that the labels have room, and the last one. */
const volumeLabels = (count: number) => {
  // For 30 days the step is 4, which gives 0, 4 and so on up to 28. Day 28 is only one place
  // before the last and less than half a step away, so it is dropped, leaving 0 to 24 and 29. The
  // lower bound of 1 keeps the remainder below defined when there are no days.
  const step = Math.max(1, Math.ceil(count / 8));
  const places = Array.from({ length: count }, (_, at) => at);
  // One right before the last would stand under it.
  return places.filter(at => (at % step === 0 && count - 1 - at >= step / 2) || at === count - 1);
};

/**
 * Draws one line for each series that is not hidden. The list of hidden keys starts empty, so at
 * first every series is seen.
 */
export function PatientVolumeTrendChart({ series, labels }: ActivitySeries) {
  const [hidden, setHidden] = useState<readonly ActivityKey[]>([]);
  // Filtering the vocabulary, not the hidden list, keeps the order and colours of the lines the
  // same however often they are switched.
  const shown = PATIENT_ACTIVITY_SERIES.filter(({ key }) => !hidden.includes(key));
  // Only the shown lines count, so hiding the tallest one stretches the others over the full
  // height. With all of them hidden the axis ends at 5.
  const top = axisTop(shown.flatMap(({ key }) => series[key]));
  // All facilities are silent together: one line tells it for all.
  const reported = labels.map((_, at) => series.opd[at] ?? series.ipd[at] ?? null);
  // The rows of the table are bare indexes, so each column looks its value up by place. Hidden
  // series stay in the table.
  const columns = [
    { id: 'day', title: 'Day', value: (at: number) => labels[at] },
    ...PATIENT_ACTIVITY_SERIES.map(({ key, label }) => ({
      id: key,
      title: label,
      // Only null or a missing place becomes words; a counted 0 stays 0.
      value: (at: number) => series[key][at] ?? 'no reports',
    })),
  ];
  return (
    <ChartFrame
      title="Patient Volume Trend — 30 Days"
      detail="Daily patient activity across categories"
      rows={labels.map((_, at) => at)}
      columns={columns}
      height={250}
      tools={PATIENT_ACTIVITY_SERIES.map(({ key, label, color }) => {
        // Read from the state at each render. A click on a shown series adds its key to the hidden
        // ones, and a click on a hidden series takes it out again, both as a new array so that
        // React sees the change.
        const isShown = !hidden.includes(key);
        return (
          <UnstyledButton
            key={key}
            className="sp-key"
            aria-pressed={isShown}
            style={toned(isShown ? color : '#CBD5E1')}
            onClick={() => setHidden(isShown ? [...hidden, key] : hidden.filter(each => each !== key))}
          >
            {label}
          </UnstyledButton>
        );
      })}
    >
      <IndexChart
        box={VOLUME}
        count={labels.length}
        range={{ from: 0, to: top }}
        parts={5}
        dayOf={at => labels[at] ?? ''}
        labelled={volumeLabels(labels.length)}
        reported={reported}
        endsOn={isoDateFromToday()}
        mark={(at, { x, y }) =>
          shown.map(({ key, color }) => {
            // Tested against null and undefined rather than for truth, so that a day with 0
            // patients still gets its dot.
            const value = series[key][at];
            return value === null || value === undefined ? null : (
              <circle key={key} cx={x(at)} cy={y(value)} r={4} fill={color} stroke="#fff" strokeWidth={1.5} />
            );
          })
        }
        tip={at => (
          <>
            <b>{labels[at]}</b>
            {shown.map(({ key, label, color }) => (
              <div key={key} className="sp-dot" style={toned(color)}>
                {label}: {series[key][at]?.toLocaleString() ?? (reported[at] === null ? 'no reports' : 0)}
              </div>
            ))}
          </>
        )}
      >
        {scale => (
          <>
            {shown.map(({ key, color }) => (
              <path key={key} d={areaPath(series[key], scale, VOLUME.bottom)} fill={color} opacity={0.08} />
            ))}
            {shown.map(({ key, color }) => (
              <path
                key={key}
                d={series[key].length > 1 ? linePath(series[key], scale) : ''}
                fill="none"
                stroke={color}
                strokeWidth={2}
              />
            ))}
          </>
        )}
      </IndexChart>
    </ChartFrame>
  );
}

/**
 * Typed over the whole StagePicture union, so a picture added there without an icon here does not
 * compile.
 */
const STAGE_ICONS: Record<StagePicture, typeof IconUsers> = {
  people: IconUsers,
  registered: IconCircleCheck,
  alert: IconAlertTriangle,
  prescription: IconPrescription,
  bed: IconBed,
  flask: IconFlask,
  discharged: IconSquareCheck,
};

/**
 * Wider and flatter than the volume chart: 610 by 114 units for the curve. Its bottom is the base
 * line of the filled area too.
 */
const FLOW: ChartBox = { width: 660, height: 150, left: 40, right: 650, top: 12, bottom: 126 };

interface NationalPatientFlowChartProps {
  flowData: readonly FlowStageCard[];
  /** Of which the stages are: the curve below them shows many. */
  day?: string;
  /**
   * Days in the order in which they are drawn, oldest first, as the last one is taken for the end
   * of the axis. Fewer than two points make no curve, and a sentence stands there instead.
   */
  series: readonly FlowPoint[];
  /**
   * Held by the parent: the select only reports a choice through onFacilityChange, and a null from
   * it is passed on as an empty string.
   */
  facilityType: string;
  onFacilityChange: (type: string) => void;
}

/**
 * A date that cannot be parsed, such as 'Mon', is shown as it came.
 */
const dayOf = ({ date }: FlowPoint) =>
  parseMoment(date)?.toLocaleDateString([], { month: 'short', day: 'numeric' }) ?? date;

/** How far patients get on a day, and how many come. */
export function NationalPatientFlowChart(props: NationalPatientFlowChartProps) {
  const { flowData, day, series, facilityType, onFacilityChange } = props;
  // Changes the wording alone; the figures are drawn as they were passed in.
  const { isNationalScope } = useGeoScope();
  // Ids of SVG gradients hold for the whole page, so a fixed one would clash when two of these
  // charts stand on it.
  const fill = useId();
  const values = series.map(({ value }) => value);
  // Days without reports count as 0 here, and the floor of 1 keeps the range from shrinking to
  // nothing when no day has a patient.
  const most = Math.max(1, ...values.map(value => value ?? 0));
  return (
    <ChartFrame
      title={isNationalScope ? 'National Patient Flow' : 'Patient Flow'}
      detail={`End-to-end journey across all ${isNationalScope ? '' : 'your '}facilities${day ? ` · ${formatSurveillanceDate(day, 'short')}` : ''}`}
      rows={flowData}
      columns={[
        { id: 'stage', title: 'Stage', value: stage => stage.label },
        { id: 'value', title: 'Patients', value: stage => stage.value },
        { id: 'breakdown', title: 'Of them', value: stage => stage.breakdown },
      ]}
      height={282}
      tools={
        <Select
          size="xs"
          w={130}
          aria-label="Facilities of the patient flow"
          allowDeselect={false}
          data={FACILITY_TYPE_FILTERS}
          value={facilityType}
          onChange={type => onFacilityChange(type ?? '')}
        />
      }
    >
      <div className="sp-stages">
        {flowData.map(({ label, value, breakdown, icon, color }) => {
          const Icon = STAGE_ICONS[icon];
          return (
            <div key={label} style={toned(color)}>
              <i>
                <Icon size={16} aria-hidden />
              </i>
              <b>{value}</b>
              <span>{label}</span>
              {breakdown && <small>{breakdown}</small>}
            </div>
          );
        })}
      </div>
      <div className="sp-flow">
        {series.length < 2 ? (
          <p>No patient-flow trend data available</p>
        ) : (
          <IndexChart
            box={FLOW}
            count={series.length}
            range={{ from: 0, to: most }}
            parts={2}
            dayOf={at => dayOf(series[at]!)}
            reported={values}
            endsOn={series.at(-1)?.date}
            tie="earlier"
            mark={(at, { x, y }) =>
              values[at] === null ? null : (
                <circle
                  cx={x(at)}
                  cy={y(values[at]!)}
                  r={5.5}
                  fill="#2563EB"
                  stroke="#fff"
                  strokeWidth={1.5}
                />
              )
            }
            tip={at => (
              <>
                <b>{values[at] === null ? 'no reports' : `${values[at]!.toLocaleString()} patients`}</b>
                {series[at]!.date && <div>{dayOf(series[at]!)}</div>}
              </>
            )}
          >
            {scale => (
              <>
                <linearGradient id={fill} x1="0" x2="0" y1="0" y2="1">
                  <stop offset="0" stopColor="#4599F6" stopOpacity={0.18} />
                  <stop offset="1" stopColor="#4599F6" stopOpacity={0.01} />
                </linearGradient>
                <path d={areaPath(values, scale, FLOW.bottom)} fill={`url(#${fill})`} />
                <path d={linePath(values, scale)} fill="none" stroke="#4599F6" strokeWidth={2.5} />
              </>
            )}
          </IndexChart>
        )}
      </div>
    </ChartFrame>
  );
}
