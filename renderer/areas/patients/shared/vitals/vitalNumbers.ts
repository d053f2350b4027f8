/** A finite number, also from a text that is a number as a whole; null for anything else. */
export function toFiniteNumber(value: unknown): number | null {
  if (typeof value === 'number') return Number.isFinite(value) ? value : null;
  if (typeof value !== 'string' || value.trim() === '') return null;
  const number = Number(value);
  return Number.isFinite(number) ? number : null;
}

/** The decimal number that a text starts with ("98.6 F" gives 98.6), or a number as it is. */
export function leadingNumber(value: unknown): number | null {
  const number = typeof value === 'string' ? Number.parseFloat(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : null;
}

export const toOneDecimal = (value: number): number => Math.round(value * 10) / 10;

/** "°C", " c" and "Celsius" all begin with the same letter. */
const scaleOf = (unit: unknown) =>
  String(unit ?? '')
    .toLowerCase()
    .replace(/^[^a-z]+/, '')[0];

/** A body temperature in °C. Without a unit, nobody measures above 50 °C; what is no number comes back as it is. */
export function toCelsius(value: number, unit?: unknown): number;
export function toCelsius(value: unknown, unit?: unknown): unknown;
export function toCelsius(value: unknown, unit?: unknown): unknown {
  const number = leadingNumber(value);
  if (number === null) return value;
  const scale = scaleOf(unit);
  const isFahrenheit = scale === 'f' || (scale !== 'c' && number > 50);
  return toOneDecimal(isFahrenheit ? ((number - 32) * 5) / 9 : number);
}

export const MG_PER_MMOL = 18.016;

/** Blood sugar in mg/dL: some meters and laboratories report mmol/L. */
export const toMgPerDl = (value: number, unit: unknown): number =>
  /mmol/i.test(String(unit ?? '')) ? Math.round(value * MG_PER_MMOL) : value;

/** "37.2°C", "98.6°F"; a text without a number stays as it is, and nothing is "--". */
export function formatTemperature(value: unknown): string {
  const text = String(value ?? '')
    .replace(/mixed/gi, '')
    .trim();
  const number = /^[+-]?(\d+\.?\d*|\.\d+)/.test(text) ? Number.parseFloat(text) : null;
  if (number === null) return text || '--';
  const lastLetter = /([a-z])[^a-z]*$/i.exec(text)?.[1]?.toUpperCase() ?? '';
  const scale = ['C', 'F'].includes(lastLetter) ? lastLetter : number > 45 ? 'F' : 'C';
  return `${number}°${scale}`;
}

/** A height in cm, from whatever unit it was measured in. */
export const centimetres = (value?: number, unit = '') => value && value * (/^in/i.test(unit) ? 2.54 : 1);
