import { counted } from '#core/display/counts';
import { asNumber } from '#core/kit/answers';
import { addDays, dateOnly, formatDay, parseDay } from '#core/kit/dates';

/** From the last period to the expected delivery. */
export const TERM_DAYS = 280;
const DAY = 86_400_000;

/** Weeks of the eight antenatal contacts of the WHO. */
export const ANC_WEEKS: readonly number[] = [12, 20, 26, 30, 34, 36, 38, 40];

/** From here on a pressure may be that of pre-eclampsia. */
export const isRaisedPressure = (systolic: number | undefined, diastolic: number | undefined): boolean =>
  (systolic ?? 0) >= 140 || (diastolic ?? 0) >= 90;

/** To be treated within the hour, until six weeks after the birth. Sources: WHO, NICE. */
export const SEVERE_PRESSURE = { systolic: 160, diastolic: 110 };
export const isSeverePressure = (systolic: number | undefined, diastolic: number | undefined): boolean =>
  (systolic ?? 0) >= SEVERE_PRESSURE.systolic || (diastolic ?? 0) >= SEVERE_PRESSURE.diastolic;

/** The baseline between contractions, in beats a minute. Sources: FIGO, NICE. */
export const FETAL_HEART = { least: 110, most: 160 };

/** What one answer of a form says against a mother or her child. */
export interface AnswerAlarm {
  arrow: '↓' | '↑';
  /** "under 110" */
  limit: string;
  /** What to do, while it is being written down. */
  advice: string;
}

/** Each hospital writes its own forms: "Fetal heart", "FHR (bpm)", "Foetal heart rate". */
const FETAL_HEART_NAMES = /\bfo?etal[ _]?heart|(?<![a-z])fhr(?![a-z])/i;
/** Its variability is a small number, and so are these counts. */
const OF_ITS_CURVE = /variab|accel|decel/i;

/** Whether a field of a form asks for the counted heart of a child that is not born yet. */
export const asksForFetalHeart = ({ code, label, type }: { code: string; label: string; type: string }) =>
  type === 'number' &&
  [code, label].some(name => FETAL_HEART_NAMES.test(name)) &&
  !OF_ITS_CURVE.test(`${code} ${label}`);

/** What a child's heart rate before birth says against it; nothing of a usual one, or where none was counted. */
export function fetalHeartAlarm(perMinute: number | undefined): AnswerAlarm | undefined {
  const { least, most } = FETAL_HEART;
  if (perMinute === undefined || (perMinute >= least && perMinute <= most)) return undefined;
  const isSlow = perMinute < least;
  const limit = isSlow ? `under ${least}` : `over ${most}`;
  const mother = isSlow ? 'make sure it isn’t the mother’s pulse, ' : '';
  return {
    arrow: isSlow ? '↓' : '↑',
    limit,
    advice: `Fetal heart ${limit}: ${mother}listen again at once, and call a doctor if it stays.`,
  };
}

/** The same of a number that is still being typed: "14" is on its way to 140. */
export const typedFetalHeartAlarm = (perMinute: number | undefined): AnswerAlarm | undefined =>
  perMinute && perMinute <= 25 ? undefined : fetalHeartAlarm(perMinute);

/** After a birth, in mL: too much, and what kills within hours. Source: WHO. */
export const BLOOD_LOSS = { much: 500, severe: 1000 };
/** Beside it: a woman who bleeds inwards has a fast pulse first. Source: WHO. */
export const PULSE_AFTER_BIRTH = 100;

/** What a woman has lost since her child was born, in one observation or in all together. */
export function bloodLossAlarm(millilitres = 0, isTogether = false): AnswerAlarm | undefined {
  const { much, severe } = BLOOD_LOSS;
  if (millilitres < much) return undefined;
  const isSevere = millilitres >= severe;
  const said = isTogether
    ? `${Math.round(millilitres)} mL of blood lost, counting the lines above as well`
    : `Blood loss of ${isSevere ? severe : much} mL or more after a birth`;
  const call = isSevere ? 'call for help and a doctor at once' : 'call a doctor at once';
  return {
    arrow: '↑',
    limit: `${isSevere ? severe : much} or more`,
    advice: `${said}: ${call}, feel whether the uterus is firm, and measure pulse and blood pressure.`,
  };
}

const pulseAfterBirthAlarm = (perMinute = 0): AnswerAlarm | undefined =>
  perMinute > PULSE_AFTER_BIRTH
    ? {
        arrow: '↑',
        limit: `over ${PULSE_AFTER_BIRTH}`,
        advice: `Pulse over ${PULSE_AFTER_BIRTH} after a birth: she may be bleeding, inwards too. Measure blood loss and blood pressure, and call a doctor if it stays.`,
      }
    : undefined;

type AskedField = Parameters<typeof asksForFetalHeart>[0];

/** Any form may ask for a date of birth, and for the delivery of oxygen. */
const OF_A_BIRTH =
  /\b(uterus|fund(us|al)|lochia|vagina|perine|placenta|(?<!(date|day|place|year) of )birth(?! ?(date|day))|(?<!(oxygen|o2|o₂) )deliver)/i;

/** An operation's is asked for as well: it is that of a birth where the form says so, or asks for the womb beside it. */
const asksForLoss = ({ code, label, type }: AskedField, beside: readonly AskedField[]): boolean =>
  type === 'number' &&
  (/^((total|cumulative) )?(post.?partum|vaginal|pv) blood loss/i.test(label) ||
    (/^((total|cumulative) )?blood[ _]?loss/i.test(label || code) &&
      beside.some(each => OF_A_BIRTH.test(each.label))));

const IN_ALL = /\b(total|cumulative|so far|in all|altogether|since (the )?(birth|delivery))\b/i;

/** What was lost since the line before. */
export const asksForBloodLoss = (field: AskedField, beside: readonly AskedField[]): boolean =>
  asksForLoss(field, beside) && !IN_ALL.test(field.label);
/** What was lost since the birth: each line holds those above it, and nobody adds them up once more. */
export const asksForLossInAll = (field: AskedField, beside: readonly AskedField[]): boolean =>
  asksForLoss(field, beside) && IN_ALL.test(field.label);

/**
 * What an answer says against a mother or her child; nothing of all fields that ask for something else. A pulse that is asked for
 * beside the blood loss is hers.
 */
export function answerAlarm(
  field: AskedField,
  value: unknown,
  { beside = [], isTyped = false }: { beside?: readonly AskedField[]; isTyped?: boolean } = {},
): AnswerAlarm | undefined {
  const number = asNumber(value);
  if (asksForFetalHeart(field)) return (isTyped ? typedFetalHeartAlarm : fetalHeartAlarm)(number);
  if (asksForLoss(field, beside)) return bloodLossAlarm(number);
  const isPulse = field.type === 'number' && /^(maternal )?(pulse|heart rate)/i.test(field.label);
  return isPulse && beside.some(each => asksForLoss(each, beside)) ? pulseAfterBirthAlarm(number) : undefined;
}

/** Of the risks that a board names, those that somebody has to look at within the hour. */
export const isAcuteRisk = (risk: string): boolean => /^(severe|fetal heart)/i.test(risk);

/** The expected day of delivery that follows from the last period. */
export const termOf = (lastPeriod: string): string => addDays(dateOnly(lastPeriod), TERM_DAYS);

/** Days of a pregnancy on a day, by its expected delivery; below zero before it can have begun. */
export function pregnantDays(expectedDelivery: string, day: string): number | undefined {
  const [term, on] = [parseDay(dateOnly(expectedDelivery)), parseDay(dateOnly(day))];
  return term && on && TERM_DAYS - Math.round((term.getTime() - on.getTime()) / DAY);
}

export interface Gestation {
  weeks: number;
  days: number;
}

export function gestationOn(expectedDelivery: string, day: string): Gestation | undefined {
  const days = pregnantDays(expectedDelivery, day);
  return days === undefined || days < 0 ? undefined : { weeks: Math.floor(days / 7), days: days % 7 };
}

/** What holds of a woman now: a running pregnancy, or the six weeks after a birth. Servers send it with the patient. */
export interface PregnancyNow {
  /** Where it is known when the child is due. */
  weeks?: number;
  days?: number;
  dueOn?: string;
  /** The day, once the child is born: no medicine reaches it any more, but a raised pressure stays as dangerous. */
  bornAt?: string;
  /** Nobody knows the day of the birth, only that it was not later. */
  isOnOrBefore?: boolean;
  /** How many of the children of this birth were stillborn or have died since; nothing where all live. */
  lost?: { died: number; born: number };
}

/** "on 11 Dec 2026"; "on or before 11 Dec 2026" where a clinic has only closed the pregnancy. */
export const birthDayText = (at: string, isOnOrBefore = false): string =>
  `${isOnOrBefore ? 'on or before' : 'on'} ${formatDay(at)}`;

/** "Pregnant, 36 weeks"; "Gave birth 11 Dec 2026"; "Gave birth 11 Dec 2026, baby died"; "…, 1 of 2 babies died". */
export function pregnancyText({ weeks, bornAt, isOnOrBefore, lost }: PregnancyNow): string {
  if (bornAt) {
    const day = `${isOnOrBefore ? 'on or before ' : ''}${formatDay(bornAt, 'short')}`;
    const babies = lost && (lost.born > 1 ? `${lost.died} of ${lost.born} babies` : 'baby');
    return `Gave birth ${day}${babies ? `, ${babies} died` : ''}`;
  }
  return weeks === undefined ? 'Pregnant' : `Pregnant, ${counted(weeks, 'week')}`;
}
