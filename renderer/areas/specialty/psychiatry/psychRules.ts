import { addDays, formatDay, today } from '#core/kit/dates';

export const INSTRUMENT_NAMES = { phq9: 'PHQ-9', gad7: 'GAD-7' } as const;
export type InstrumentCode = keyof typeof INSTRUMENT_NAMES;
export const INSTRUMENT_CODES = Object.keys(INSTRUMENT_NAMES) as InstrumentCode[];

/** One for each item; empty where nobody has answered yet. */
export type Answers = readonly (number | undefined)[];

/** Thoughts of harming oneself. */
const SELF_HARM = 8;
export const isSelfHarmItem = (instrument: string, item: number): boolean =>
  instrument === 'phq9' && item === SELF_HARM;
export const speaksOfSelfHarm = (instrument: string, answers: Answers): boolean =>
  instrument === 'phq9' && (answers[SELF_HARM] ?? 0) > 0;

export const SELF_HARM_ALERT = 'Question 9 is positive: assess suicide risk today, whatever the total score.';

export const answered = (answers: Answers): number => answers.filter(each => each !== undefined).length;
export const totalOf = (answers: Answers): number =>
  answers.reduce<number>((sum, each) => sum + (each ?? 0), 0);

/** "−25%" for a score that fell by a quarter, "+10%" for one that rose. */
export const changeText = (changePercent: number): string =>
  `${changePercent > 0 ? '−' : '+'}${Math.abs(changePercent)}%`;

export const isReviewLate = (nextReviewOn: string, now = today()): boolean =>
  nextReviewOn !== '' && nextReviewOn.slice(0, 10) < now;

export const RISK_FLAGS = {
  suicidalIdeation: 'Suicidal ideation',
  suicidePlan: 'Plan',
  suicideIntent: 'Intent',
  previousAttempt: 'Previous attempt',
  accessToMeans: 'Access to means',
  safetyPlan: 'Safety plan agreed',
} as const;
export type RiskFlag = keyof typeof RISK_FLAGS;
export const RISK_FLAG_NAMES = Object.keys(RISK_FLAGS) as RiskFlag[];

export const RISK_PARTS = {
  riskToSelf: 'Risk to self',
  riskToOthers: 'Risk to others',
  selfNeglect: 'Self-neglect / vulnerability',
} as const;
export type RiskPart = keyof typeof RISK_PARTS;
export const RISK_PART_NAMES = Object.keys(RISK_PARTS) as RiskPart[];

export type RiskForm = Record<RiskPart, string> &
  Record<RiskFlag, boolean> & {
    assessedOn: string;
    protectiveFactors: string;
    actionsTaken: string;
    nextReviewOn: string;
  };

/** Nobody has judged anything yet: a risk that stood there already would take a warning away unseen. */
export const newRiskForm = (): RiskForm => ({
  assessedOn: today(),
  riskToSelf: '',
  riskToOthers: '',
  selfNeglect: '',
  suicidalIdeation: false,
  suicidePlan: false,
  suicideIntent: false,
  previousAttempt: false,
  accessToMeans: false,
  safetyPlan: false,
  protectiveFactors: '',
  actionsTaken: '',
  nextReviewOn: '',
});

/** Whoever thinks of suicide is at risk, and is looked at again. */
const contradictsItself = ({ riskToSelf, suicidalIdeation, suicidePlan, suicideIntent }: RiskForm): boolean =>
  riskToSelf === 'none' && (suicidalIdeation || suicidePlan || suicideIntent);

export const checkRisk = (form: RiskForm): Partial<Record<keyof RiskForm, string>> => ({
  ...(!form.assessedOn && { assessedOn: 'When was it assessed?' }),
  ...Object.fromEntries(RISK_PART_NAMES.filter(part => !form[part]).map(part => [part, 'Choose the level'])),
  ...(contradictsItself(form) && { riskToSelf: 'Not "None" with thoughts of suicide' }),
  ...(form.nextReviewOn &&
    form.nextReviewOn <= form.assessedOn && { nextReviewOn: 'After the assessment, please.' }),
});

const REVIEWED_AFTER: Readonly<Record<string, number>> = { high: 1, medium: 7, low: 28 };

/** Asked once before saving: whoever is at high risk can hardly wait for months. */
export function lateReviewQuestion(form: RiskForm): string {
  const isHigh = form.suicidePlan || form.suicideIntent;
  const levels = isHigh ? ['high'] : RISK_PART_NAMES.map(part => form[part]);
  const level = ['high', 'medium', 'low'].find(each => levels.includes(each)) ?? '';
  const days = REVIEWED_AFTER[level];
  if (!days || !form.nextReviewOn || form.nextReviewOn <= addDays(form.assessedOn, days)) return '';
  return `${level[0]?.toUpperCase()}${level.slice(1)} risk: next review only on ${formatDay(form.nextReviewOn)}?`;
}

export function riskBody({ protectiveFactors, actionsTaken, nextReviewOn, ...form }: RiskForm): object {
  const texts = {
    protectiveFactors: protectiveFactors.trim(),
    actionsTaken: actionsTaken.trim(),
    nextReviewOn,
  };
  return { ...form, ...Object.fromEntries(Object.entries(texts).filter(([, text]) => text)) };
}
