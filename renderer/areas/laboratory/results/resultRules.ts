import { asNumber, asText, type Fields, firstOf, idOf, inside, isRecord } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';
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
  /** The value that the server has for it already. */
  held?: string;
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
 * over on both sides by its place: a single one, or several that name no test. Otherwise a value would end up under
 * another test.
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
  const isSafe =
    left.length === 1 || !left.some(({ test }) => plain(test?.testName) || plain(test?.testCode));
  if (left.length === open.length && isSafe)
    for (const [index, result] of left.entries()) take(result, [open[index]!].slice());
  return new Map(results.filter(result => pairs.has(result)).map(result => [result, pairs.get(result)!]));
}

const bound = (value: unknown) => asText(value);

function rangeText(range: string | ResultRange | undefined): string | undefined {
  if (!isRecord(range)) return asText(range) || undefined;
  const { low, high } = range as ResultRange;
  return firstOf(low, high) === undefined ? undefined : `${bound(low)} - ${bound(high)}`;
}

/** What was found in this very sample. Values from before it was taken belong to one that could not be used. */
export function heldValues({ values, resultedAt }: LabResult, collectedAt: string): Fields {
  const [found, taken] = [parseMoment(asText(resultedAt)), parseMoment(collectedAt)];
  return isRecord(values) && found && taken && found >= taken ? values : {};
}

/**
 * The lines with what the laboratory keeps for each test: units, ranges and critical limits, and what was saved
 * for this sample before.
 */
export function withResults(
  lines: readonly ResultEntryRow[],
  results: readonly LabResult[],
  collectedAt = '',
): ResultEntryRow[] {
  const pairs = pairResults(lines, results);
  const resultOf = new Map([...pairs].flatMap(([result, own]) => own.map(line => [line, result] as const)));
  return lines.flatMap(line => {
    const result = resultOf.get(line);
    if (!result) return [line];
    const fields = result.test?.fieldDefinitions ?? [];
    const saved = heldValues(result, collectedAt);
    const before = (name: string) => {
      const held = asText(saved[name]);
      return held && { held, value: held };
    };
    if (fields.length === 0) return [{ ...line, resultId: idOf(result), ...before(line.fieldName) }];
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
        ...before(asText(field.fieldName) || 'result'),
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

/** Typed where numbers have limits, but no number: nothing would tell that it is critical. */
export const escapesLimits = (line: ResultEntryRow): boolean =>
  line.value.trim() !== '' &&
  numberIn(line) === undefined &&
  (RANGE.test(line.referenceRange) || line.critLow !== undefined || line.critHigh !== undefined);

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

/** Whether the server has exactly this already, so that sending it again would only undo what followed. */
export function isHeld(result: LabResult, sent: ResultValues, collectedAt: string): boolean {
  const values = heldValues(result, collectedAt);
  const flags = isRecord(result.fieldFlags) ? result.fieldFlags : {};
  const isSame = ([name, value]: [string, unknown]) => {
    const [own, its] = [sent.fieldFlags[name], flags[name]];
    const isMarkedAlike =
      isRecord(its) && own?.isAbnormal === its.isAbnormal && (!own?.isCritical || its.isCritical === true);
    return values[name] === value && isMarkedAlike;
  };
  return (
    Object.entries(sent.values).every(isSame) &&
    (!sent.equipmentId || sent.equipmentId === result.equipmentId) &&
    (!sent.notes || sent.notes === result.notes)
  );
}

/** The critical value that this one takes the place of, as somebody may have been told it. */
export function criticalBefore(result: LabResult, line: ResultEntryRow, collectedAt: string): string {
  const values = collectedAt ? heldValues(result, collectedAt) : inside(result.values);
  const before = asText(values[line.fieldName]);
  const wasCritical = inside(inside(result.fieldFlags)[line.fieldName]).isCritical === true;
  if (!wasCritical || !before || before === asText(sentValue(line))) return '';
  return [before, line.unit].filter(Boolean).join(' ');
}

/** What a colleague has saved for the same sample since this form was opened; it must not be overwritten unseen. */
export function enteredMeanwhile(
  pairs: Iterable<readonly [LabResult, readonly ResultEntryRow[]]>,
  collectedAt: string,
): string {
  for (const [result, lines] of pairs) {
    const values = heldValues(result, collectedAt);
    for (const line of lines) {
      const now = asText(values[line.fieldName]);
      if (!now || now === line.held || now === asText(sentValue(line))) continue;
      const who = asText(result.enteredByName) || 'Somebody else';
      const found = [line.testName, now, line.unit].filter(Boolean).join(' ');
      return `${who} has saved ${found} meanwhile. Close this form and open it again to see it.`;
    }
  }
  return '';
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
