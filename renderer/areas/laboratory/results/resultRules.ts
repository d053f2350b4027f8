import { asNumber, asText, firstOf, idOf, isRecord } from '#core/kit/answers';
import { labCatalogService, type TestNames } from '../services/labCatalogService';
import type { LabResult, ResultFlags, ResultRange, ResultValues } from '../services/labRecords';

/** One value to be entered. Panels such as a blood count have several. */
export interface ResultEntryRow {
  key: string;
  testId: string;
  testCode: string;
  testName: string;
  /** The panel that the value belongs to. */
  panel?: string;
  value: string;
  unit: string;
  referenceRange: string;
  /** What the person ticked; left alone, both follow the flag. */
  abnormal?: boolean;
  critical?: boolean;
  critLow?: number;
  critHigh?: number;
  resultId?: string;
  fieldName: string;
}

const emptyLine = { value: '', unit: '', referenceRange: '', fieldName: 'result', testId: '', testCode: '' };

/** The lines as the request alone tells them: one for each test. */
export function linesOfRequest(tests: unknown, fallback: string, names: TestNames): ResultEntryRow[] {
  if (!Array.isArray(tests) || tests.length === 0) return [{ ...emptyLine, key: '0', testName: fallback }];
  return tests.map((test, index) => {
    const record = isRecord(test) ? test : {};
    const plain = isRecord(test) ? asText(firstOf(test.testName, test.name, test.testCode)) : asText(test);
    return {
      ...emptyLine,
      key: String(index),
      testId: idOf(record),
      testCode: isRecord(test) ? asText(test.testCode) : asText(test),
      testName: labCatalogService.resolveTestLabel(test, names, plain || '—'),
      unit: asText(record.unit),
      referenceRange: asText(firstOf(record.referenceRange, record.normalRange)),
    };
  });
}

const plain = (text: unknown) =>
  asText(text)
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]/gu, '');

const isOf = (line: ResultEntryRow, { test, testId }: LabResult): boolean => {
  if (line.testId && [idOf(test), asText(testId)].includes(line.testId)) return true;
  const own = [line.panel ?? line.testName, line.testCode].map(plain).filter(Boolean);
  return [test?.testName, test?.testCode].map(plain).some(name => own.includes(name));
};

/**
 * Which result record each line belongs to: those that say so first, then by their names, and only what is left
 * over on both sides by its place. Otherwise a value would end up under another test.
 */
export function pairResults<Line extends ResultEntryRow>(
  lines: readonly Line[],
  results: readonly LabResult[],
): Map<LabResult, Line[]> {
  const pairs = new Map<LabResult, Line[]>();
  let open = [...lines];
  const take = (result: LabResult, own: Line[]) => {
    if (own.length === 0) return;
    pairs.set(result, own);
    open = open.filter(line => !own.includes(line));
  };
  for (const result of results)
    take(
      result,
      open.filter(line => line.resultId && line.resultId === idOf(result)),
    );
  for (const result of results)
    if (!pairs.has(result)) take(result, open.filter(line => isOf(line, result)).slice(0, 1));
  const left = results.filter(result => !pairs.has(result));
  if (left.length === open.length)
    for (const [index, result] of left.entries()) take(result, [open[index]!].slice());
  return new Map(results.filter(result => pairs.has(result)).map(result => [result, pairs.get(result)!]));
}

const bound = (value: unknown) => asText(value);

function rangeText(range: string | ResultRange | undefined): string | undefined {
  if (!isRecord(range)) return asText(range) || undefined;
  const { low, high } = range as ResultRange;
  return firstOf(low, high) === undefined ? undefined : `${bound(low)} - ${bound(high)}`;
}

/** The lines with what the laboratory keeps for each test: units, ranges and critical limits. */
export function withResults(
  lines: readonly ResultEntryRow[],
  results: readonly LabResult[],
): ResultEntryRow[] {
  const pairs = pairResults(lines, results);
  const resultOf = new Map([...pairs].flatMap(([result, own]) => own.map(line => [line, result] as const)));
  return lines.flatMap(line => {
    const result = resultOf.get(line);
    const fields = result?.test?.fieldDefinitions ?? [];
    if (!result || fields.length === 0) return [{ ...line, ...(result && { resultId: idOf(result) }) }];
    return fields.map((field, index): ResultEntryRow => {
      const limits = (isRecord(field.referenceRange) ? field.referenceRange : {}) as ResultRange;
      const isPart = fields.length > 1;
      return {
        ...line,
        // What was typed for the panel as a whole is none of its values.
        key: isPart ? `${line.key}.${asText(field.fieldName) || index}` : line.key,
        ...(isPart && { testName: asText(field.label) || line.testName, panel: line.testName }),
        unit:
          asText(firstOf(field.unit, isPart ? undefined : result.test?.unit)) || (isPart ? '' : line.unit),
        referenceRange: rangeText(field.referenceRange) ?? (isPart ? '' : line.referenceRange),
        critLow: asNumber(limits.criticalLow),
        critHigh: asNumber(limits.criticalHigh),
        resultId: idOf(result),
        fieldName: asText(field.fieldName) || 'result',
      };
    });
  });
}

const NUMBER = /^([<>≤≥])?\s*(-?\d{1,3}(?:,\d{3})+(?:\.\d+)?|-?\d*\.?\d+|-?\d+\.)$/;

/** What was typed without its unit. */
function withoutUnit({ value, unit }: Pick<ResultEntryRow, 'value' | 'unit'>): string {
  const text = value.trim();
  const hasUnit = unit !== '' && text.toLowerCase().endsWith(unit.toLowerCase());
  return hasUnit ? text.slice(0, -unit.length).trim() : text;
}

/** One plain number, also after "<" or ">". A titre such as 1:80 is none. */
export function numberIn(line: Pick<ResultEntryRow, 'value' | 'unit'>): number | undefined {
  const [, , digits] = NUMBER.exec(withoutUnit(line)) ?? [];
  return digits === undefined ? undefined : asNumber(digits.replaceAll(',', ''));
}

const RANGE = /(-?\d+(?:\.\d+)?)\s*(?:[-–]|to)+\s*(-?\d+(?:\.\d+)?)/i;

export type ResultFlag = 'CRITICAL LOW' | 'CRITICAL HIGH' | 'LOW' | 'HIGH' | 'NORMAL';

/** How a value stands to its range. The critical limits count by themselves, also where no range can be read. */
export function resultFlag(line: ResultEntryRow): ResultFlag | undefined {
  const value = numberIn(line);
  if (value === undefined) return undefined;
  const { critLow, critHigh } = line;
  if (critLow !== undefined && value <= critLow) return 'CRITICAL LOW';
  if (critHigh !== undefined && value >= critHigh) return 'CRITICAL HIGH';
  const [, low, high] = RANGE.exec(line.referenceRange) ?? [];
  if (low === undefined || high === undefined) return undefined;
  return value < Number(low) ? 'LOW' : value > Number(high) ? 'HIGH' : 'NORMAL';
}

export const isFlagCritical = (line: ResultEntryRow): boolean =>
  resultFlag(line)?.startsWith('CRITICAL') ?? false;
export const isCritical = (line: ResultEntryRow): boolean => line.critical ?? isFlagCritical(line);
export function isAbnormal(line: ResultEntryRow): boolean {
  const flag = resultFlag(line);
  return line.abnormal ?? (flag !== undefined && flag !== 'NORMAL');
}

/** What has to be put right before anything is sent. */
export function problemWith(lines: readonly ResultEntryRow[]): string {
  if (lines.some(({ value }) => !value.trim())) return 'Please enter a result value for all tests.';
  const comma = lines.find(line => /^[<>]?\s*-?\d+,\d{1,2}$/.test(withoutUnit(line)));
  return comma ? `${comma.testName}: write decimals with a point, ${comma.value.replace(',', '.')}.` : '';
}

function sentValue(line: ResultEntryRow): string | number {
  const text = withoutUnit(line);
  const number = numberIn(line);
  return number !== undefined && !/^[<>≤≥]/.test(text) ? number : line.value.trim();
}

/** What one result record is sent. */
export function valuesOf(lines: readonly ResultEntryRow[], equipmentId = '', notes = ''): ResultValues {
  const flags = (line: ResultEntryRow): ResultFlags => ({
    isAbnormal: isAbnormal(line),
    isCritical: isCritical(line),
    ...(line.referenceRange.trim() && { referenceRange: line.referenceRange.trim() }),
    ...(line.unit.trim() && { unit: line.unit.trim() }),
  });
  return {
    values: Object.fromEntries(lines.map(line => [line.fieldName, sentValue(line)])),
    fieldFlags: Object.fromEntries(lines.map(line => [line.fieldName, flags(line)])),
    ...(equipmentId && { equipmentId }),
    ...(notes.trim() && { notes: notes.trim() }),
  };
}
