import { toCelsius } from '#areas/patients/shared/vitals/vitalNumbers';
import { judgeVital, type VitalKind } from '#core/clinical/vitalLimits';
import { asNumber, asText, firstOf, isRecord } from '#core/kit/answers';

/** A temperature in °C out of whatever a server holds: 37.4, "101.3 F", "38,2" or a record of it. */
export function parseTemperatureCelsius(value: unknown, unit?: unknown): number | null {
  if (isRecord(value))
    return parseTemperatureCelsius(
      firstOf(value.temperature, value.value, value.temp),
      firstOf(unit, value.unit, value.temperatureUnit),
    );
  const text = asText(value).replace(/mixed/gi, '');
  const number = /[+-]?(\d+([.,]\d+)?|[.,]\d+)/.exec(text)?.[0].replace(',', '.');
  if (number === undefined) return null;
  const written = /(?:°\s*|\d\s*)([cf])(?![a-z])/i.exec(text)?.[1];
  const given = /^\W*[cf]/i.test(asText(unit)) ? unit : (written ?? unit);
  return toCelsius(Number(number), given);
}

export interface VitalSignBadge {
  label: string;
  /** A colour of the theme. */
  tone: 'critical' | 'warning' | 'good';
}

const KINDS: Record<'heartRate' | 'systolic' | 'temperature' | 'spo2', VitalKind> = {
  heartRate: 'heartRate',
  systolic: 'systolic',
  temperature: 'temp',
  spo2: 'spo2',
};

/** How a value is marked beside a patient's name; nothing for one that was not measured. */
export function vitalSignBadge(
  kind: keyof typeof KINDS,
  value: unknown,
  ageDays?: number,
): VitalSignBadge | null {
  const number = asNumber(value);
  const judged = number && number > 0 ? judgeVital(KINDS[kind], number, { ageDays }) : undefined;
  return judged ? { label: judged.word, tone: judged.tone } : null;
}
