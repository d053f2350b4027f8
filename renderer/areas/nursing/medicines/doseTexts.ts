import type { MarShiftView } from '#areas/pharmacy/services/medicationOrdersService';
import { knownAllergyTo } from '#areas/pharmacy/services/medicineChecks';
import { type AllergyState, everyAllergy } from '#core/clinical/allergyState';
import { dayTotalIn, isDosedByWeight } from '#core/clinical/doseLimits';
import type { MedicineFacts } from '#core/clinical/medicineFacts';
import type { PatientWarning } from '#core/clinical/patientWarnings';
import { resultAgainst } from '#core/clinical/resultDangers';
import { lengthText } from '#core/display/lengths';
import { formatWeight } from '#core/display/measures';
import { formatDay, momentText, parseMoment } from '#core/kit/dates';
import { dayTotalText } from '../services/dosesOfDay';
import {
  type DoseAnswer,
  type DoseRecord,
  type MarDose,
  type MarDoseRow,
  reasonLabel,
} from '../services/medicationAdministrationRules';

const MINUTE = 60_000;

/** "at 21:53", "yesterday 09:10" */
const atText = (time: string | undefined) => momentText(time).replace(/^(?=\d\d:)/, 'at ');

const gapOf = (dose: MarDose, now: number) => now - (parseMoment(dose.scheduledTime)?.getTime() ?? now);

/**
 * From when on a planned dose may be given, where its hour comes too soon after another one: "21:08"; else empty. Who ordered
 * it for now knew of that.
 */
export function waitsUntil({ nextFrom, scheduledTime, isNow }: MarDose, now: number): string {
  const [from, planned] = [nextFrom, scheduledTime].map(time => parseMoment(time)?.getTime() ?? 0);
  return planned && !isNow && from! > Math.max(now, planned) ? momentText(nextFrom) : '';
}

/** "2 h 6 min late", "3 h early"; nothing within an hour of its time. */
export function unusualTime(dose: MarDose, now: number): string {
  const from = parseMoment(dose.nextFrom)?.getTime() ?? 0;
  if (!dose.scheduledTime && from > now && !dose.isGapUsual)
    return `${lengthText((from - now) / MINUTE)} too early`;
  if (dose.state === 'due') return '';
  const gap = gapOf(dose, now);
  return `${lengthText(Math.abs(gap) / MINUTE)} ${gap > 0 ? 'late' : 'early'}`;
}

/**
 * What somebody has to confirm before they give it: "2 h 6 min late", "only 6 min after the last dose", "with 5000 mg of
 * paracetamol in 24 hours". Of a single dose it is never too late.
 */
export function doubtfulTime(dose: MarDose, now: number): string {
  const from = parseMoment(dose.nextFrom)?.getTime() ?? 0;
  const last = parseMoment(dose.lastGivenAt)?.getTime();
  const isSoon = (dose.scheduledTime || dose.isGapUsual) && last !== undefined && from > now;
  const only = dose.scheduledTime ? 'only ' : '';
  const after = isSoon && `${only}${lengthText((now - last) / MINUTE)} after the last dose`;
  const other = dose.isSoonAfterOther && from > now && afterOtherDose(dose);
  const ordered = dose.isUnplanned && `by the order: ${dose.row.facts.frequency}`;
  const unusual = !(dose.row.isOnce && dose.state === 'overdue') && unusualTime(dose, now);
  const tooMuch = dose.dayTotal && !dose.dayTotal.isAgreed && `with ${dose.dayTotal.text}`;
  const next = parseMoment(dose.followedAt)?.getTime();
  const soon =
    next !== undefined && `though the next is due in ${lengthText(Math.max(0, next - now) / MINUTE)}`;
  return [unusual, soon, ordered, other || after, tooMuch].filter(Boolean).join(', ');
}

const NEWS: Readonly<Record<string, (said: string) => string>> = {
  DOSE_TOO_EARLY: () => 'so soon after the last dose',
  DAY_LIMIT: said => {
    const total = dayTotalIn(said)?.said;
    return total ? `with ${total}` : 'though it is more than usual in a day';
  },
};

/** What a colleague's dose has brought up, as it is asked about: "with 5000 mg of paracetamol in 24 hours"; else empty. */
export const askedSince = (code: string | undefined, said: string): string =>
  (code && Object.hasOwn(NEWS, code) && NEWS[code]!(said)) || '';

/**
 * The list may not tell it yet. A total is told in any case, in the place of a smaller one: who confirms it agrees to that one, and to the
 * first of two.
 */
export function withNews(doubt: string, news: string): string {
  const [told, since] = [dayTotalIn(doubt), dayTotalIn(news)];
  if (since && told?.substance === since.substance)
    return told.total < since.total ? doubt.replace(told.said, since.said) : doubt;
  return doubt.includes(news) || (doubt && !since) ? doubt : [news, doubt].filter(Boolean).join(', ');
}

/** What is confirmed with a doubt: the same as long as nothing but time passes. */
export function doubtAbout(doubt: string, { lastGivenAt, elsewhere }: MarDose): string {
  const { at = '', isTimeUnknown } = elsewhere ?? {};
  // "Before 10:32" moves on with the clock as long as the operation goes on.
  const asked = isTimeUnknown ? doubt.replace(momentText(at), '') : doubt;
  return asked && [asked.replace(/\d+ (min|h|d)\b ?/g, ''), lastGivenAt, isTimeUnknown ? '' : at].join();
}

/** What was given in the last day where a dose makes it too much; else empty. */
export const dayTotalNote = ({ dayTotal }: MarDose): string =>
  dayTotal ? dayTotalText(dayTotal, at => momentText(new Date(at))) : '';

/** "though paracetamol 1 g was given at 21:53 on another order" */
function afterOtherDose({ elsewhere }: MarDose): string {
  if (!elsewhere) return '';
  const { orderId, name, dose, at, isTimeUnknown } = elsewhere;
  const medicine = [name, dose].filter(Boolean).join(' ');
  const when = isTimeUnknown ? `before ${momentText(at)}` : atText(at);
  return `though ${medicine} was given ${when} ${orderId ? 'on another order' : 'in theatre'}`;
}

/** "Weight 3.2 kg (30 Dec 2026)" of a child, whose doses go by it; else empty. */
export function childWeightText({ dosedFor, weighed }: Partial<MarShiftView> = {}): string {
  if (!dosedFor || !isDosedByWeight(dosedFor)) return '';
  if (!weighed) return 'Not weighed';
  const isOld = dosedFor.weightKg === undefined;
  return `Weight ${formatWeight(weighed.kg)} (${formatDay(weighed.at, 'short')}${isOld ? ': weigh again' : ''})`;
}

/** "paracetamol 1 g, oral" */
export const shortMedicine = ({ name, dose, route }: MedicineFacts): string =>
  [[name, dose].filter(Boolean).join(' '), route].filter(Boolean).join(', ');

/** What the nurse has to know of the doses before: "Last given 04:05 · 3 in 24 hours". */
export function historyText({ lastGivenAt, givenIn24Hours, elsewhere, row }: MarDose): string {
  const none = elsewhere ? 'None on this one' : 'No dose on record';
  const parts = [
    lastGivenAt ? `Last given ${momentText(lastGivenAt)}` : none,
    givenIn24Hours && `${givenIn24Hours} in 24 hours`,
    row.instructions,
  ];
  return parts.filter(Boolean).join(' · ');
}

/** "Another order: morphine 2 mg given 00:23, 4 in 24 hours" */
export const elsewhereText = ({ elsewhere }: MarDose): string => {
  if (!elsewhere) return '';
  const { orderId, name, dose, at, isTimeUnknown, in24Hours = 1 } = elsewhere;
  const medicine = [name, dose].filter(Boolean).join(' ');
  const when = isTimeUnknown ? `before ${momentText(at)}` : momentText(at);
  const more = in24Hours > 1 ? `, ${in24Hours} in 24 hours` : '';
  return `${orderId ? 'Another order' : 'In theatre'}: ${medicine} given ${when}${more}`;
};

/** Beside a recorded dose: "due 08:00 · Refused · nausea". */
export function recordNote({ scheduledTime, record, row }: MarDose): string {
  const parts = [
    // Of what is given as needed servers send the time at which it was given.
    scheduledTime && !row.isAsNeeded && `due ${momentText(scheduledTime)}`,
    record?.reasonCode && reasonLabel(record.reasonCode),
    record?.notes,
    [record?.by, record?.coSignedBy].filter(Boolean).join(' and '),
  ];
  return parts.filter(Boolean).join(' · ');
}

/** "Also entered as given at 09:56 by Anna Wari: given twice? Tell the doctor" */
export function secondEntryText({ outcome, other }: DoseRecord): string {
  const who = [atText(other?.at), other?.by].filter(Boolean).join(' by ');
  return outcome === 'given'
    ? `Entered a second time ${who}: given twice? Tell the doctor`
    : `Entered as given as well, ${who}: tell the doctor`;
}

/** "Penicillin allergy: anaphylaxis"; nothing where no known allergy speaks against the medicine. */
export const allergyTo = (
  { medicationName, facts: { name, brand } }: MarDoseRow,
  allergies: AllergyState,
): string | undefined => knownAllergyTo({ drug: `${medicationName} ${name}`, brand }, allergies);

/** What a dangerous result says against the dose. */
export const resultAgainstDose = (
  { medicationName, facts }: MarDoseRow,
  warnings: readonly PatientWarning[],
): string | undefined => resultAgainst(facts.name || medicationName, warnings);

/** "Metronidazole strengthens warfarin: danger of bleeding." as long as nobody has said why both are given. */
export const openInteractions = ({ interactions = [] }: MarDose): string =>
  interactions
    .filter(({ reason }) => !reason)
    .map(({ message }) => message)
    .join(' ');

/** "Given anyway: INR is watched (Anna Wari, yesterday 09:10)"; empty where nobody has said why. */
export function givenAnyway(answer: DoseAnswer | undefined): string {
  if (!answer?.reason) return '';
  const told = [answer.by, momentText(answer.at)].filter(Boolean).join(', ');
  return `Given anyway: ${answer.reason}${told && ` (${told})`}`;
}

/** The same of the allergies; nothing where one was written down since, be it on this device alone. */
export function allergyAnswered({ row, allergyAnswer }: MarDose, known: AllergyState): string {
  const since = parseMoment(allergyAnswer?.at)?.getTime() ?? 0;
  const isNews = ({ recordedAt }: { recordedAt?: string }) =>
    (parseMoment(recordedAt)?.getTime() ?? 0) > since;
  const every = everyAllergy(known);
  const news = every.kind === 'named' ? { ...every, allergies: every.allergies.filter(isNews) } : every;
  return allergyTo(row, news) ? '' : givenAnyway(allergyAnswer);
}

/** Whether a dose was given since the prescriber answered: whoever gives the first is asked as well. */
export const wasBorne = ({ allergyAnswer, lastGivenAt }: MarDose, answer: string): boolean =>
  answer !== '' &&
  (parseMoment(lastGivenAt)?.getTime() ?? 0) > (parseMoment(allergyAnswer?.at)?.getTime() ?? 0);

/** "Metronidazole strengthens warfarin: … Given anyway: INR is watched (Anna Wari, yesterday 09:10)" */
export const answeredInteractions = ({ interactions = [] }: MarDose): string[] =>
  interactions.filter(({ reason }) => reason).map(each => `${each.message} ${givenAnyway(each)}`);

/** Whether whoever fasts may not have it. */
export const isByMouth = ({ facts: { route = '' } }: MarDoseRow): boolean => /oral|mouth|gastric/.test(route);
