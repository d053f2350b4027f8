/*
 * Draws vital signs as a table: a column for each hour, a row for each field, then the latest
 * value and, if asked for, a cell for a new one. VitalsDay sorts the readings into hours once and
 * hands the same hours to each VitalRow, so all rows share one time axis. A row judges its values
 * by the patient's context and lays a strip chart across the hour columns. That strip is drawn
 * inside the first hour cell, with a width measured from the first column's header.
 */
import { useElementSize } from '@mantine/hooks';
import { Fragment, type ReactNode, useMemo } from 'react';
import type { VitalContext } from '#core/clinical/vitalLimits';
import { formatDay, formatTime } from '#core/kit/dates';
import { TimeStrip } from '#ui/charts/TimeChart';
import type { IcuVitalsReading } from '../services/icuAdmissionsService';
import { formatVitalNumber, type IcuVitalField, judgeIcuVital } from './icuVitals';
import { HOURS_SHOWN, type HourOfDay, hoursOf, isCorrected, newestOf, readAt } from './vitalsDay';
import './icu.css';

interface VitalsDayProps {
  fields: readonly IcuVitalField[];
  readings: readonly IcuVitalsReading[];
  /** By what the values are judged. */
  context: VitalContext;
  /** Under the title of the latest values: the way to correct them. */
  latestTools?: ReactNode;
  /** The field for a new value, beside the last one, so that 18 for 81 shows at once. */
  entry?: (field: IcuVitalField) => ReactNode;
}

/**
 * One hour in milliseconds: 60 × 60 × 1000.
 */
const HOUR = 3_600_000;

/** The last 24 hours, a row for each vital sign, on one time axis and a scale that never changes. */
export function VitalsDay({ fields, readings, context, latestTools, entry }: VitalsDayProps) {
  // Measures the header of the first hour only. Multiplied by HOURS_SHOWN it gives the width of
  // the strip, which holds as long as the hour columns are equally wide; a style that widens one
  // of them would shift the points away from their numbers.
  const { ref, width } = useElementSize<HTMLTableCellElement>();
  // Depends on the identity of the array, so a caller that passes a fresh array at each render has
  // the hours worked out each time.
  const hours = useMemo(() => hoursOf(readings), [readings]);
  // A Set keeps the order of first appearance, so the order of `fields` decides that of the
  // groups. Fields of one group need not be neighbours: groups A, B, A give A with two rows, then
  // B.
  const groups = [...new Set(fields.map(field => field.group))];
  // The time of the newest reading of all, for the column heading. 0 means no readable time, and
  // the heading then says just "Latest". A row's own latest value may be older, when the newest
  // reading left that field out.
  const newest = readings.reduce((best, each) => Math.max(best, readAt(each) ?? 0), 0);
  return (
    <div className="icu-day">
      <table>
        <thead>
          <tr>
            <th scope="col">Typical range</th>
            {hours.map((hour, index) => (
              <th
                key={hour.from}
                ref={index === 0 ? ref : undefined}
                scope="col"
                className="icu-hour"
                data-midnight={hour.isMidnight || undefined}
                data-tone={hour.reading?.isCriticalAlert ? 'critical' : undefined}
                title={hour.reading ? String(hour.reading.recordedByName ?? '') : 'No reading'}
              >
                {hour.label}
                {(index === 0 || hour.isMidnight) && (
                  <small>{formatDay(hour.from).replace(/ \d{4}$/, '')}</small>
                )}
              </th>
            ))}
            <th scope="col" className="icu-last">
              Latest {newest > 0 && formatTime(newest)}
              {latestTools}
            </th>
            {entry && (
              <th scope="col" className="icu-new">
                New reading
              </th>
            )}
          </tr>
        </thead>
        {groups.map(group => (
          <tbody key={group}>
            <tr className="icu-group">
              <th scope="rowgroup" colSpan={HOURS_SHOWN + 2 + (entry ? 1 : 0)}>
                {group}
              </th>
            </tr>
            {fields
              .filter(field => field.group === group)
              .map(field => (
                <Fragment key={field.key}>
                  <VitalRow
                    field={field}
                    hours={hours}
                    readings={readings}
                    context={context}
                    entry={entry}
                    width={width * HOURS_SHOWN}
                  />
                </Fragment>
              ))}
          </tbody>
        ))}
      </table>
    </div>
  );
}

interface VitalRowProps extends Pick<VitalsDayProps, 'readings' | 'context' | 'entry'> {
  field: IcuVitalField;
  hours: readonly HourOfDay[];
  width: number;
}

/**
 * Bounds of 12 and 20 read "12 to 20" with the unit; two equal bounds collapse into the single
 * number without it. A field with no typical range shows nothing.
 */
const rangeText = ({ typical, unit }: IcuVitalField) =>
  typical && (typical[0] === typical[1] ? `${typical[0]}` : `${typical[0]} to ${typical[1]} ${unit}`);

function VitalRow({ field, hours, readings, context, entry, width }: VitalRowProps) {
  // Looked up for this field alone, among all the readings and not just the value in the last
  // column, so a sign measured less often still has a latest value.
  const latest = newestOf(readings, field.key);
  const judged = latest && judgeIcuVital(field, latest.value, context);
  // Needs at least one hour, also when there are no readings: the empty table has its columns too.
  const from = hours[0]!.from;
  const until = from + HOURS_SHOWN * HOUR;
  const valueIn = ({ reading }: HourOfDay) => {
    const value = reading?.[field.key];
    // Missing or non-numeric values become null. A measured 0 stays a value, which is why the
    // tests here compare with null instead of checking for truthiness.
    return typeof value === 'number' ? value : null;
  };
  // Hours without a value are left out instead of being drawn as zero. Points of neighbouring
  // columns lie exactly one hour apart, and with one column empty between them two hours; the
  // strip's gap of 1.5 hours falls between the two, so it tells a missed hour from an ordinary
  // step.
  const points = hours
    .filter(hour => valueIn(hour) !== null)
    .map(hour => ({
      // In the middle of its column, under its number.
      at: hour.from + HOUR / 2,
      value: valueIn(hour),
      tone: judgeIcuVital(field, valueIn(hour), context)?.tone,
    }));
  // The last column shows an arrow and a word when the judgement is anything but good, and
  // otherwise the time of the value. The strip waits for a width above 0, since nothing has been
  // measured at the first render.
  return (
    <tr>
      <th scope="row">
        <b>{field.label}</b>
        <span>{rangeText(field)}</span>
      </th>
      {hours.map((hour, index) => {
        const value = valueIn(hour);
        // Also asked for empty cells, whose value is null, hence the optional access to the tone.
        // Each tone colours its cell, but only a critical one adds the arrow.
        const tone = judgeIcuVital(field, value, context);
        return (
          <td
            key={hour.from}
            className="icu-value"
            data-tone={tone?.tone}
            data-midnight={hour.isMidnight || undefined}
            data-corrected={(hour.reading && isCorrected(hour.reading, field.key)) || undefined}
          >
            {index === 0 && width > 0 && (
              <span className="icu-strip">
                <TimeStrip
                  points={points}
                  from={from}
                  to={until}
                  range={field.scale}
                  band={field.typical && { from: field.typical[0], to: field.typical[1] }}
                  gap={HOUR * 1.5}
                  width={width}
                  height={20}
                />
              </span>
            )}
            <span>
              {value !== null && formatVitalNumber(value)}
              {tone?.tone === 'critical' && <i>{tone.arrow}</i>}
            </span>
          </td>
        );
      })}
      <td className="icu-last" data-tone={judged?.tone}>
        {latest ? (
          <>
            <b>
              {formatVitalNumber(latest.value)}
              {judged?.arrow}
            </b>
            <span>
              {judged && judged.tone !== 'good' ? judged.word.toLowerCase() : `at ${formatTime(latest.at)}`}
            </span>
          </>
        ) : (
          '—'
        )}
      </td>
      {entry && <td className="icu-new">{entry(field)}</td>}
    </tr>
  );
}
