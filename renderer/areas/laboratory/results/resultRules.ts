import { isGrowthInSterile, misleadsInChildren, possibleRange } from '#core/clinical/testFacts';
import { readableUnits } from '#core/display/measures';
import { asNumber, asText, type Fields } from '#core/kit/answers';
import { ageOf, parseMoment } from '#core/kit/dates';
import { NOT_A_NUMBER, readNumber, type TypedNumber } from '#core/kit/typedNumber';
import { isSameText } from '#core/kit/words';
import type { TestNames } from '../services/labCatalogService';
import type { OrderedTest } from '../services/labOrder';
import type { LabPerson } from '../services/labPerson';
import type { ResultFlags, ResultValues } from '../services/labRecords';
import { judge, type ResultFlag, rangeIn, rangeText } from '../services/resultJudgement';
import { markOf, type TestFindings } from '../services/testFindings';

export type { ResultFlag } from '../services/resultJudgement';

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
  /** The same with its unit, where it has to be entered anew: the test is done in another one by now, or it can't be trusted. */
  formerly?: string;
  /** When that was found which can't be trusted, since a control had failed. */
  doubtedAt?: string;
  /** The range is a grown-up's, and the patient is not: only the critical limits count. */
  isAdultRange?: boolean;
}

const emptyLine = { value: '', unit: '', referenceRange: '', fieldName: 'result', testId: '', testCode: '' };

/** The lines as the request alone tells them: one for each test. */
export function linesOfRequest(
  tests: readonly OrderedTest[],
  fallback: string,
  names: TestNames,
): ResultEntryRow[] {
  if (tests.length === 0) return [{ ...emptyLine, key: '0', testName: fallback }];
  return tests.map(({ _id, code, name, unit, referenceRange }, index) => ({
    ...emptyLine,
    key: String(index),
    testId: _id,
    testCode: code,
    testName: name || names[code.toUpperCase()] || code || '—',
    unit,
    referenceRange,
  }));
}

const plain = (text: unknown) =>
  asText(text)
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]/gu, '');

const isOf = (line: ResultEntryRow, { testId, testName, testCode }: TestFindings): boolean => {
  if (line.testId && line.testId === testId) return true;
  const own = [line.panel ?? line.testName, line.testCode].map(plain).filter(Boolean);
  return [testName, testCode].map(plain).some(name => own.includes(name));
};

/**
 * Which result record each line belongs to: those that say so first, then by their names, and only what is left
 * over on both sides by its place: a single one, or several that name no test. Otherwise a value would end up under
 * another test.
 */
export function pairResults<Line extends ResultEntryRow>(
  lines: readonly Line[],
  results: readonly TestFindings[],
): Map<TestFindings, Line[]> {
  const pairs = new Map<TestFindings, Line[]>();
  let open = [...lines];
  const take = (result: TestFindings, own: Line[]) => {
    if (own.length === 0) return;
    pairs.set(result, own);
    open = open.filter(line => !own.includes(line));
  };
  for (const result of results)
    take(
      result,
      open.filter(line => line.resultId && line.resultId === result._id),
    );
  for (const result of results)
    if (!pairs.has(result)) take(result, open.filter(line => isOf(line, result)).slice(0, 1));
  const left = results.filter(result => !pairs.has(result));
  const isSafe =
    left.length === 1 || !left.some(({ testName, testCode }) => plain(testName) || plain(testCode));
  if (left.length === open.length && isSafe)
    for (const [index, result] of left.entries()) take(result, [open[index]!].slice());
  return new Map(results.filter(result => pairs.has(result)).map(result => [result, pairs.get(result)!]));
}

/** What was found in this very sample. Values from before it was taken belong to one that could not be used. */
function heldValues({ values, resultedAt }: TestFindings, collectedAt: string): Fields {
  const [found, taken] = [parseMoment(resultedAt), parseMoment(collectedAt)];
  return values && found && taken && found >= taken ? values : {};
}

/** Under 18; somebody of unknown age counts as grown up, since most patients are. */
export const isUnderAge = ({ dateOfBirth, age }: Pick<LabPerson, 'dateOfBirth' | 'age'>): boolean =>
  (ageOf(dateOfBirth) ?? Number.parseInt(age, 10)) < 18;

/**
 * The lines with what the laboratory keeps for each test: units, ranges and critical limits, and what was saved
 * for this sample before. A value that was saved in another unit is not filled in: under the new one it would be
 * another value. Neither is one that was found while a control had failed.
 */
export function withResults(
  lines: readonly ResultEntryRow[],
  results: readonly TestFindings[],
  collectedAt = '',
  isChild = false,
): ResultEntryRow[] {
  const pairs = pairResults(lines, results);
  const resultOf = new Map([...pairs].flatMap(([result, own]) => own.map(line => [line, result] as const)));
  return lines.flatMap(line => {
    const result = resultOf.get(line);
    if (!result) return [line];
    const { _id: resultId, fields } = result;
    const saved = heldValues(result, collectedAt);
    const before = (name: string, unit: string): Partial<ResultEntryRow> => {
      const held = asText(saved[name]);
      const itsUnit = asText(markOf(result, name).unit);
      const isOtherUnit = itsUnit !== '' && !isSameText(itsUnit, unit);
      if (held && (isOtherUnit || result.failedControl))
        return {
          held,
          formerly: readableUnits([held, itsUnit || unit].filter(Boolean).join(' ')),
          // Where no instrument was named, it may have been another one than the one that failed.
          ...(result.failedControl && result.equipmentId && { doubtedAt: result.resultedAt }),
        };
      return held ? { held, value: held } : {};
    };
    if (fields.length === 0) return [{ ...line, resultId, ...before(line.fieldName, line.unit) }];
    return fields.map((field, index): ResultEntryRow => {
      const isPart = fields.length > 1;
      const fieldName = field.name || 'result';
      const unit = field.unit || (isPart ? '' : result.unit || line.unit);
      const limits = typeof field.range === 'string' ? {} : field.range;
      const own = rangeText(field.patientRange);
      return {
        ...line,
        // What was typed for the panel as a whole is none of its values.
        key: isPart ? `${line.key}.${field.name || index}` : line.key,
        ...(isPart && { testName: field.label || line.testName, panel: line.testName }),
        unit,
        referenceRange: own || rangeText(field.range) || (isPart ? '' : line.referenceRange),
        isAdultRange: isChild && !own && misleadsInChildren(result.testCode || line.testCode),
        critLow: asNumber(limits.criticalLow),
        critHigh: asNumber(limits.criticalHigh),
        resultId,
        fieldName,
        ...before(fieldName, unit),
      };
    });
  });
}

const SIGN = /^[<>≤≥]\s*/;

/** What was typed without its unit. */
function withoutUnit({ value, unit }: Pick<ResultEntryRow, 'value' | 'unit'>): string {
  const text = value.trim();
  const hasUnit = unit !== '' && text.toLowerCase().endsWith(unit.toLowerCase());
  return hasUnit ? text.slice(0, -unit.length).trim() : text;
}

/** What the one reader of typed numbers makes of it, the "<" or ">" before it set aside. */
const readOf = (line: Pick<ResultEntryRow, 'value' | 'unit'>): TypedNumber =>
  readNumber(withoutUnit(line).replace(SIGN, ''));

/** One plain number, also after "<" or ">". A titre such as 1:80 is none. */
export function numberIn(line: Pick<ResultEntryRow, 'value' | 'unit'>): number | undefined {
  const read = readOf(line);
  return read.state === 'number' ? read.value : undefined;
}

/** How a value stands to its range. The critical limits count by themselves, also where no range can be read. */
export function resultFlag(line: ResultEntryRow): ResultFlag | undefined {
  const number = numberIn(line);
  if (number === undefined) return undefined;
  const [sign = ''] = SIGN.exec(withoutUnit(line)) ?? [];
  const { critLow: criticalLow, critHigh: criticalHigh } = line;
  const flag = judge(`${sign}${number}`, { ...rangeIn(line.referenceRange), criticalLow, criticalHigh });
  // A grown-up's range says nothing of a child; its critical limits count all the same.
  return line.isAdultRange && !flag?.startsWith('CRITICAL') ? undefined : flag;
}

const hasLimits = (line: ResultEntryRow): boolean =>
  Object.keys(rangeIn(line.referenceRange)).length > 0 ||
  line.critLow !== undefined ||
  line.critHigh !== undefined;

/** Typed where numbers have limits, but no number: nothing would tell that it is critical. */
export const escapesLimits = (line: ResultEntryRow): boolean =>
  line.value.trim() !== '' && numberIn(line) === undefined && hasLimits(line);

export const isFlagCritical = (line: ResultEntryRow): boolean =>
  resultFlag(line)?.startsWith('CRITICAL') ?? false;
export const isCritical = (line: ResultEntryRow): boolean => line.critical ?? isFlagCritical(line);
export function isAbnormal(line: ResultEntryRow): boolean {
  const flag = resultFlag(line);
  return line.abnormal ?? (flag !== undefined && flag !== 'NORMAL');
}

/** "6.8 H", as analysers print it: compared with nothing, a critical value would alarm nobody. */
const isNumberWithMore = (line: ResultEntryRow): boolean =>
  escapesLimits(line) && /^[<>≤≥]?\s*-?\d[\d.,]*\s*[^\d\s.,:/]/.test(withoutUnit(line));

/** "LAB260104": scanned into the field of a test that is measured. */
const isCode = (line: ResultEntryRow): boolean =>
  escapesLimits(line) && /^[a-z]+[-\s]?\d{4,}$/i.test(line.value.trim());

/** What has to be put right before anything is sent. */
export function problemWith(lines: readonly ResultEntryRow[]): string {
  if (lines.some(({ value }) => !value.trim())) return 'Please enter a result value for all tests.';
  for (const line of lines) {
    const read = readOf(line);
    const isDoubtful =
      read.state === 'unclear' || (read.state === 'refused' && read.message !== NOT_A_NUMBER);
    if (isDoubtful) return `${line.testName}: ${read.message}`;
    if (isCode(line)) return `${line.testName}: ${line.value.trim()} is a code, not a value.`;
    if (isNumberWithMore(line))
      return `${line.testName}: write only the number, without "${line.value.trim().replace(/^[<>≤≥\s\d.,-]+/, '')}".`;
  }
  return '';
}

/** Their sodium, acid or protein is another one than that of blood. */
const OTHER_FLUIDS = /urin|csf|spinal|fluid|aspirate|stool|semen|sweat|saliva|vagin|gastric|dialys/i;

/** What was typed anew and hardly anybody alive has: "Potassium 45 mmol/L, where living people have 1 to 12". */
export const hardlyPossible = (lines: readonly ResultEntryRow[]): string[] =>
  lines.flatMap(line => {
    const number = numberIn(line);
    const range = possibleRange(line.testName, line.unit);
    if (number === undefined || !range || line.value === line.held) return [];
    if (OTHER_FLUIDS.test(line.panel ?? '')) return [];
    if (number >= range[0] && number <= range[1]) return [];
    const found = [line.testName, savedText(line), readableUnits(line.unit)].filter(Boolean).join(' ');
    return [`${found}, where living people have ${range[0]} to ${range[1]}`];
  });

/** Germs in blood or in the fluid around the brain, of which nobody has said yet whether they alarm. */
export const asksForAlarm = ({ testCode, value, held, critical }: ResultEntryRow): boolean =>
  critical === undefined && value !== held && isGrowthInSterile(testCode, value);

function sentValue(line: ResultEntryRow): string | number {
  const text = withoutUnit(line);
  const number = numberIn(line);
  if (number === undefined) return line.value.trim();
  const [sign = ''] = SIGN.exec(text) ?? [];
  return sign ? `${sign.trim()}${number}` : number;
}

/** A value as whoever asks the server reads it: "6,9" is 6.9. */
export const savedText = (line: ResultEntryRow): string => asText(sentValue(line));

/** Typed exactly as it was found while a control had failed: copied, it would pass for measured anew. */
export const isAsDoubted = (line: ResultEntryRow): boolean =>
  line.doubtedAt !== undefined && savedText(line) === line.held;

/** Whether the server has exactly this already, so that sending it again would only undo what followed. */
export function isHeld(
  result: TestFindings,
  sent: ResultValues,
  collectedAt: string,
  doubtedAt?: string,
): boolean {
  // Measured again, the same value is another finding. Sent a second time, what this form has entered since is none.
  if (result.failedControl && result.resultedAt === doubtedAt) return false;
  const values = heldValues(result, collectedAt);
  const isSame = ([name, value]: [string, unknown]) => {
    const [own, its] = [sent.fieldFlags[name], markOf(result, name)];
    const isMarkedAlike = own?.isAbnormal === its.isAbnormal && (!own?.isCritical || its.isCritical === true);
    return values[name] === value && isMarkedAlike;
  };
  return (
    Object.entries(sent.values).every(isSame) &&
    (!sent.equipmentId || sent.equipmentId === result.equipmentId) &&
    (!sent.notes || sent.notes === result.notes)
  );
}

/** The critical value that this one takes the place of, as somebody may have been told it. */
export function criticalBefore(result: TestFindings, line: ResultEntryRow, collectedAt: string): string {
  const values = collectedAt ? heldValues(result, collectedAt) : (result.values ?? {});
  const before = asText(values[line.fieldName]);
  const { isCritical: wasCritical, unit } = markOf(result, line.fieldName);
  if (wasCritical !== true || !before || before === savedText(line)) return '';
  return readableUnits([before, asText(unit) || line.unit].filter(Boolean).join(' '));
}

/** What a colleague has saved for the same sample since this form was opened; it must not be overwritten unseen. */
export function enteredMeanwhile(
  pairs: Iterable<readonly [TestFindings, readonly ResultEntryRow[]]>,
  collectedAt: string,
  /** What this form has sent before: some of it may be saved. */
  tried: readonly ResultEntryRow[] = [],
): string {
  const isOwn = ({ key }: ResultEntryRow, now: string) =>
    tried.some(each => each.key === key && savedText(each) === now);
  for (const [result, lines] of pairs) {
    const values = heldValues(result, collectedAt);
    for (const line of lines) {
      const now = asText(values[line.fieldName]);
      if (!now || now === line.held || now === savedText(line) || isOwn(line, now)) continue;
      const who = result.enteredByName || 'Somebody else';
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
