import { asText, type Fields, firstOf, inside, isRecord, recordsIn } from '#core/kit/answers';
import { flag, type RecordBy, recordReader, reference, text } from '#core/kit/records';
import { nameIn } from './labPerson';
import { judge, rangeIn, rangeText } from './resultJudgement';

/** How a value is to be taken. Empty where nobody said it and nothing tells: "Positive" is not "normal". */
export type LabFlag =
  'critical low' | 'critical high' | 'critical' | 'low' | 'high' | 'abnormal' | 'normal' | '';

const MARKS = 'isCritical critical isAbnormal abnormal unit referenceRange normalRange range'.split(' ');

/** The marks of this very value, where a server keeps them by the name of what was measured. */
function marksOf(result: Fields): Fields {
  const all = result.fieldFlags;
  if (!isRecord(all)) return {};
  if (MARKS.some(name => name in all)) return all;
  const names = [result.fieldName, result.testCode, result.code, result.testName, result.name, 'value'];
  const own = names.map(name => all[asText(name)]).find(isRecord);
  const records = Object.values(all).filter(isRecord);
  return own ?? (records.length === 1 ? records[0]! : {});
}

const valueIn = text('value', 'resultValue', 'result', 'values');
const unitIn = text('unit', 'valueUnit', 'units', 'resultUnit');

function rangeOf(result: Fields): string {
  const { referenceLow: low, referenceHigh: high, referenceRange, normalRange, range } = result;
  const marks = marksOf(result);
  const told = [referenceRange, normalRange, range, { low, high }];
  return [...told, marks.referenceRange, marks.normalRange, marks.range].map(rangeText).find(Boolean) ?? '';
}

/** How outside laboratories abbreviate it. */
const SHORT: Record<string, string> = {
  hh: 'critical high',
  ll: 'critical low',
  h: 'high',
  l: 'low',
  a: 'abnormal',
  aa: 'critical',
  n: 'normal',
};

/** What somebody or the laboratory has marked counts, also where the number alone looks harmless. */
function flagOf(result: Fields): LabFlag {
  const marks = marksOf(result);
  const told = asText(firstOf(result.flag, marks.flag)).toLowerCase().replaceAll('_', ' ');
  const word = SHORT[told] ?? told;
  const compared = judge(valueIn(result), rangeIn(rangeOf(result)))?.toLowerCase();
  const toldSide = ['low', 'high'].find(each => word.includes(each));
  const side = compared && compared !== 'normal' ? compared : toldSide;
  if (result.isCritical || marks.isCritical || marks.critical || /critical|panic/.test(word))
    return side ? (`critical ${side}` as LabFlag) : 'critical';
  if (side) return side as LabFlag;
  if (result.isAbnormal || marks.isAbnormal || marks.abnormal || word === 'abnormal') return 'abnormal';
  return compared || word === 'normal' ? 'normal' : '';
}

/** What was found for one test, or for one value of a panel, as everybody outside the laboratory reads it. */
export const labResultOf = recordReader(
  'result',
  {
    patientId: reference('patientId', 'patient'),
    encounterId: reference('encounterId', 'encounter'),
    requestNumber: text('requestNumber', 'request.requestNumber'),
    testName: text('testName', 'test.testName', 'test.name', 'name', 'label', 'test', 'testCode', 'code'),
    testCode: text('testCode', 'test.testCode', 'code'),
    value: valueIn,
    unit: result => unitIn(result) || asText(marksOf(result).unit),
    referenceRange: rangeOf,
    flag: flagOf,
    /** Its instrument has measured wrongly: it may have to be measured again. */
    isDoubtful: flag('isDoubtful'),
    /** Preliminary until the laboratory has released it. */
    status: text('status'),
    resultedAt: text('resultedAt', 'resultDate', 'date', 'createdAt'),
    orderedBy: result => nameIn(result.orderedBy, result.requestingClinicianName, result.doctorName),
    verifiedByName: result => nameIn(result.verifiedByName, result.verifiedBy),
    testedBy: result => nameIn(result.testedBy, result.labName),
    comment: text('comment', 'interpretation'),
    /** Who was told of a critical value: nobody may take a call for made that was not. */
    notifiedTo: text('criticalNotification.notifiedTo', 'notifiedTo'),
    notifiedAt: text('criticalNotifiedAt', 'criticalNotification.notifiedAt', 'notifiedAt'),
    readBackBy: text('criticalNotification.readBackBy', 'readBackBy'),
    /** "phone", "in-person" or "message". */
    notifiedBy: text('criticalNotification.method'),
    notifiedNotes: text('criticalNotification.notes'),
    /** Findings that are no single value, such as those of a culture. */
    parts: (result): Fields[] => {
      const parts = firstOf(result.results, result.components, inside(result.values).results);
      return recordsIn(parts);
    },
  },
  'labResults',
);
export type LabResult = RecordBy<typeof labResultOf>;

export const isCriticalFlag = (flag: LabFlag): boolean => flag.startsWith('critical');
