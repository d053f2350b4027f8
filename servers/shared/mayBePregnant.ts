/*
 * Decides whether pregnancy is still an open question for a patient. Sex and age are checked
 * first, then four reasons that close the question: a known pregnancy, a recent negative test, an
 * answer given today at imaging, or a womb that was removed. One reason is enough, and missing
 * data leaves the question open.
 */
import { asNumber } from '#core/kit/answers';
import { ageOf } from '#core/kit/dates';
import type { Call } from '../kit/routes';
import { dayThere, todayOf } from '../kit/wallClock';
import type { Patient } from '../sample/patients';
import { diagnosesOf } from './diagnoses';
import { type Result, requestsOf, resultsOf, samplesOf } from './laboratory';
import { pregnancyNow } from './pregnancyNow';
import { bookingsOf } from './theatre';

const FROM_YEARS = 12;
const TO_YEARS = 55;
/** So long a test tells of now. Source: American College of Radiology. */
const TEST_HOLDS = 72 * 3_600_000;
const PREGNANCY_TESTS = ['PREG', 'HCG'];
/** IU/L */
const HCG_FROM = 5;

/**
 * A result without any filled value is not negative: `every` alone would be true for an empty
 * list.
 */
const isNegative = ({ values = {} }: Result): boolean => {
  const found = Object.values(values).filter(value => value !== '');
  const isLow = (text: string) => {
    const number = asNumber(text.replace(/^\s*</, ''));
    // "<5" counts as low though its number is 5, because the true value lies below it; a bare "5"
    // does not, nor does "<10".
    return number !== undefined && (number < HCG_FROM || (number === HCG_FROM && text.includes('<')));
  };
  const isOne = (value: unknown) =>
    /^\s*(neg|not (detected|pregnant)|non.?reactive)/i.test(String(value)) || isLow(String(value));
  return found.length > 0 && found.every(isOne);
};

const wasTestedLately = (call: Call, patientId: string): boolean =>
  requestsOf(call)
    .by('patientId', patientId)
    .some(request => {
      const tests = resultsOf(call)
        .by('requestId', request._id)
        .filter(each => each.status === 'verified' && PREGNANCY_TESTS.includes(each.testCode ?? ''));
      // The time of the sample goes before that of the result, as a late result still tells of the
      // day the sample was taken. With neither time the parse gives NaN, the comparison is false
      // and the test does not count.
      const takenAt = samplesOf(call).by('requestId' as '_id', request._id)[0]?.collectedAt;
      return tests.some(
        each => isNegative(each) && Date.now() - Date.parse(String(takenAt ?? each.resultedAt)) < TEST_HOLDS,
      );
    });

/** The picture before this one may have been taken a minute ago. */
const wasAskedToday = (call: Call, patientId: string): boolean =>
  call
    .table('ehr:imaging-requests')
    .by('patientId', patientId)
    .some(
      ({ pregnancyAnswer, performedAt }) =>
        pregnancyAnswer === 'not_pregnant' && dayThere(call, String(performedAt)) === todayOf(call),
    );

const hasNoWomb = (call: Call, patientId: string): boolean =>
  bookingsOf(call)
    .by('patientId', patientId)
    .some(each => each.status === 'completed' && /hysterectomy/i.test(String(each.procedureNameSnapshot))) ||
  diagnosesOf(call, patientId).some(({ code, text }) => /^Z90\.?7/i.test(code) || /hysterectomy/i.test(text));

/**
 * Whether somebody could be pregnant without anybody here knowing of it. Who is known to be pregnant is no such case:
 * `pregnancyNow` tells of her.
 */
export function mayBePregnant(call: Call, patientId: unknown): boolean {
  const id = String(patientId);
  const { gender = '', dateOfBirth } = call.table<Patient>('ehr:patients').get(id) ?? {};
  const years = ageOf(dateOfBirth);
  // An unknown age or an empty gender does not end the question here. Both limits are inclusive:
  // 12 and 55 are still asked.
  if (/^m/i.test(gender) || (years !== undefined && (years < FROM_YEARS || years > TO_YEARS))) return false;
  return !(
    pregnancyNow(call, id) ||
    wasTestedLately(call, id) ||
    wasAskedToday(call, id) ||
    hasNoWomb(call, id)
  );
}
