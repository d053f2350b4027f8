import { asNumber, asText, type Fields, firstOf, isRecord } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';

export interface LabFlag {
  label: string;
  critical: boolean;
  abnormal: boolean;
  hasValue: boolean;
  value: string;
  unit: string;
  range: string;
  color: string;
  background: string;
}

const COLORS = { critical: '#DC2626', low: '#2563EB', high: '#D97706', normal: '#00AA28' };
const FLAGS = [
  'isCritical',
  'critical',
  'isAbnormal',
  'abnormal',
  'unit',
  'referenceRange',
  'normalRange',
  'range',
];

/** The flags that concern this result, where the server keeps them by the name of the measured value. */
function flagsOf(entry: Fields): Fields {
  const all = entry.fieldFlags;
  if (!isRecord(all)) return {};
  if (FLAGS.some(name => name in all)) return all;
  const names = [entry.testCode, entry.code, entry.testName, entry.name, 'value'].map(asText);
  const own = names.map(name => all[name]).find(isRecord);
  const records = Object.values(all).filter(isRecord);
  return own ?? (records.length === 1 ? records[0]! : {});
}

const NUMBER = /-?\d+(?:\.\d+)?/g;

/** The one number that a result says; "120/80" holds two and "Negative" none, so neither is compared. */
function measured(value: string): number | undefined {
  const numbers = value.match(NUMBER) ?? [];
  return numbers.length === 1 ? asNumber(numbers[0]) : undefined;
}

const RANGE = /(-?\d+(?:\.\d+)?)\s*[-–]\s*(-?\d+(?:\.\d+)?)/;

/** How the value lies to what is normal; undefined where that cannot be told. */
function sideOf(value: string, range: string): 'LOW' | 'HIGH' | 'NORMAL' | undefined {
  const number = measured(value);
  const [, low, high] = RANGE.exec(range) ?? [];
  if (number === undefined || low === undefined) return undefined;
  if (number < Number(low)) return 'LOW';
  return number > Number(high) ? 'HIGH' : 'NORMAL';
}

const rangeOf = (entry: Fields, flags: Fields): string => {
  const { referenceLow, referenceHigh } = entry;
  const limits =
    firstOf(referenceLow) !== undefined && firstOf(referenceHigh) !== undefined
      ? `${asText(referenceLow)} - ${asText(referenceHigh)}`
      : '';
  const own = firstOf(entry.referenceRange, entry.normalRange, entry.range, limits);
  return asText(firstOf(own, flags.referenceRange, flags.normalRange, flags.range));
};

/** Who was told of a critical result, as far as the record says it: nobody may take a call for made that was not. */
export function criticalCallText(entry: Fields): string {
  const call = isRecord(entry.criticalNotification) ? entry.criticalNotification : entry;
  const to = asText(call.notifiedTo);
  const at = asText(firstOf(entry.criticalNotifiedAt, call.notifiedAt));
  if (!to && !at) return 'No record that the ordering clinician was told.';
  const readBack = asText(call.readBackBy);
  const told = [to || 'the ordering clinician', at && formatDateTime(at, 'short')].filter(Boolean).join(', ');
  return `Told to ${told}${readBack && `, read back by ${readBack}`}.`;
}

/**
 * How a laboratory result is to be taken: normal, low, high or critical. "Positive" beside no flag has no
 * label: nobody said that it is normal.
 */
export function labResultFlag(entry: Fields): LabFlag {
  const flags = flagsOf(entry);
  const word = asText(entry.flag).toLowerCase();
  const value = asText(firstOf(entry.value, entry.resultValue, entry.result, entry.values)).trim();
  const range = rangeOf(entry, flags);
  const compared = sideOf(value, range);
  const side = compared === 'NORMAL' ? undefined : compared;
  const critical =
    Boolean(entry.isCritical || flags.isCritical || flags.critical) || word.includes('critical');
  const told = Boolean(entry.isAbnormal || flags.isAbnormal || flags.abnormal);
  const abnormal = critical || told || side !== undefined || ['low', 'high', 'abnormal'].includes(word);
  const direction = side ?? (word.includes('low') ? 'LOW' : word.includes('high') ? 'HIGH' : '');
  const label = critical
    ? ['CRITICAL', direction].filter(Boolean).join(' ')
    : abnormal
      ? direction || 'ABNORMAL'
      : compared || word === 'normal'
        ? 'NORMAL'
        : '';
  const color = critical
    ? COLORS.critical
    : label === 'LOW'
      ? COLORS.low
      : abnormal
        ? COLORS.high
        : COLORS.normal;
  return {
    label,
    critical,
    abnormal,
    hasValue: value !== '',
    value,
    unit: asText(firstOf(entry.unit, entry.units, entry.resultUnit, flags.unit)),
    range,
    color,
    background: `color-mix(in srgb, ${color} 12%, transparent)`,
  };
}
