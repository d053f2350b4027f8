/*
 * Holds the ranges of the temperature and blood pressure gauges and the arithmetic between a
 * value, its tick on the scale and a typed text. Ticks count from zero at the minimum, and
 * temperatures are judged in Fahrenheit whichever scale they come in.
 */
import { toOneDecimal } from '../shared/vitals/vitalNumbers';
import type { TemperatureScale } from './vitalsEntryRules';

export interface GaugeRange {
  min: number;
  max: number;
  step: number;
  /** What the scale shows before there is a value. */
  usual: number;
}

export const TEMPERATURE_RANGES: Record<TemperatureScale, GaugeRange> = {
  C: { min: 35, max: 42, step: 0.2, usual: 37 },
  F: { min: 95, max: 107, step: 0.2, usual: 98.6 },
};

export const PRESSURE_RANGES: Record<'systolic' | 'diastolic', GaugeRange> = {
  systolic: { min: 50, max: 260, step: 1, usual: 120 },
  diastolic: { min: 20, max: 160, step: 1, usual: 80 },
};

/**
 * Both ends count, hence the added one: 35 to 42 in steps of 0.2 gives 36 ticks. Rounding absorbs
 * the floating-point error of dividing by 0.2.
 */
export const tickCount = ({ min, max, step }: GaugeRange): number => Math.round((max - min) / step) + 1;

/**
 * Celsius 37 is tick 10, and valueOfTick turns 10 back into 37. Values outside the range are not
 * held back here.
 */
export const tickOf = (value: number, { min, step }: GaugeRange): number => Math.round((value - min) / step);

export const valueOfTick = (tick: number, { min, step }: GaugeRange): number =>
  toOneDecimal(min + step * tick);

/** A typed value, held inside the range; null when the text is no number. */
export function typedValue(text: string, { min, max, step }: GaugeRange): number | null {
  const number = Number(text.trim().replace(',', '.'));
  // Number('') is 0, so without the first check an empty field would become the minimum.
  if (text.trim() === '' || !Number.isFinite(number)) return null;
  // The step only decides between one decimal and whole numbers; 36.7 stays 36.7 although it lies
  // between two ticks.
  const rounded = step < 1 ? toOneDecimal(number) : Math.round(number);
  return Math.min(max, Math.max(min, rounded));
}

const toFahrenheit = (celsius: number) => (9 * celsius) / 5 + 32;

/**
 * Takes the value to be in the other scale, so calling it twice for the same scale converts twice.
 * 37 becomes 98.6 for F.
 */
export const inScale = (value: number, scale: TemperatureScale): number =>
  toOneDecimal(scale === 'F' ? toFahrenheit(value) : (5 * (value - 32)) / 9);

export function temperatureColor(value: number, scale: TemperatureScale): string {
  // One set of limits serves both scales: 38 °C is 100.4 °F and still orange, 38.2 °C is 100.76 °F
  // and red.
  const fahrenheit = scale === 'F' ? value : toFahrenheit(value);
  if (fahrenheit < 97) return 'blue';
  if (fahrenheit <= 99) return 'yellow';
  return fahrenheit <= 100.4 ? 'orange' : 'red';
}
