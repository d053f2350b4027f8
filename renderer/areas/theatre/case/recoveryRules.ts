/*
 * Holds the rules for observing a patient after the operation, from the typed form to the
 * sentences that are read later. A form is checked as a whole and turned into a body in which the
 * signs are texts; recorded observations come back as judged signs, which the texts and the list
 * of critical values share. The functions over several observations take the newest from the end,
 * so they need the list oldest first.
 */
import { checkMeasure, type MeasureTexts } from '#core/clinical/measureRules';
import { judgeVital, type VitalContext } from '#core/clinical/vitalLimits';
import { checkPressure, vitalMeasures } from '#core/clinical/vitalMeasures';
import { facilityClock } from '#core/display/facilityTime';
import { serverNow } from '#core/http/serverTime';
import type { RecoveryObservation } from '../services/theatreRecords';
import { CONSCIOUSNESS_LEVELS } from '../vocabulary';

/**
 * From the names the measures have to those the form and the record use: spo2 is spO2 there. The
 * values are also the keys of vitals.
 */
const FIELDS = {
  systolicBP: 'systolicBP',
  diastolicBP: 'diastolicBP',
  heartRate: 'heartRate',
  spo2: 'spO2',
  temperature: 'temperature',
};

export const recoveryMeasures = ({ ageDays, isPregnant }: VitalContext = {}) =>
  vitalMeasures(FIELDS, ageDays, undefined, isPregnant);

export const checkRecoveryPressure = checkPressure();

export interface ObservationForm {
  painScore: number | null;
  aldreteScore: number | null;
  nauseaLevel: string | null;
  consciousnessLevel: string | null;
  vitals: MeasureTexts;
}

export const NO_OBSERVATION: ObservationForm = {
  painScore: null,
  aldreteScore: null,
  nauseaLevel: null,
  consciousnessLevel: null,
  vitals: {},
};

/** What is wrong with it as a whole; nothing that nobody looked at has to be entered. */
export function observationProblem({ vitals, ...answers }: ObservationForm): string | undefined {
  const refused = recoveryMeasures().some(
    field => checkMeasure(field, vitals[field.key] ?? '').state === 'refused',
  );
  if (refused || Object.keys(checkRecoveryPressure(vitals)).length > 0)
    return 'Please check the marked values.';
  // null alone means that nobody looked: a pain score of 0 is an answer and makes the form worth
  // sending.
  const isEmpty =
    Object.values(answers).every(value => value === null) &&
    Object.values(vitals).every(text => !text.trim());
  return isEmpty ? 'Please enter what was observed.' : undefined;
}

/** Only what somebody has looked at; a sign that was not measured is sent empty. */
export function observationBody(
  { vitals, ...answers }: ObservationForm,
  recordedAt = serverNow().toISOString(),
) {
  const given = Object.entries(answers).filter(([, value]) => value !== null);
  // The signs go out as texts, and a decimal comma becomes a point: " 36,8 " is sent as "36.8".
  const vitalSigns = Object.fromEntries(
    Object.values(FIELDS).map(name => [name, (vitals[name] ?? '').trim().replace(',', '.')]),
  );
  return { ...Object.fromEntries(given), vitalSigns, recordedAt };
}

const NOT_MEASURED = '---';

/** "BP 118/70", "HR 72", "SpO2 98%", "36.8C", each with what it means for this patient. */
export function vitalsIn(
  { systolicBP, diastolicBP, heartRate, spO2, temperature }: RecoveryObservation,
  context: VitalContext = {},
) {
  // A pressure with one half missing gets a question mark, as in "BP 118/?". Signs without a
  // judgement drop out at the end, whatever their text says.
  const pressure = { systolic: systolicBP, diastolic: diastolicBP };
  return [
    {
      sign: 'bp',
      text: `BP ${systolicBP ?? '?'}/${diastolicBP ?? '?'}`,
      judged: judgeVital('bp', pressure, context),
    },
    { sign: 'heartRate', text: `HR ${heartRate}`, judged: judgeVital('heartRate', heartRate, context) },
    { sign: 'spo2', text: `SpO2 ${spO2}%`, judged: judgeVital('spo2', spO2, context) },
    { sign: 'temp', text: `${temperature}C`, judged: judgeVital('temp', temperature, context) },
  ].filter(({ judged }) => judged !== undefined);
}

/** "BP 118/70, HR 72, SpO2 98%, 36.8C" */
export const vitalsText = (observation: RecoveryObservation): string =>
  vitalsIn(observation)
    .map(({ text }) => text)
    .join(', ') || NOT_MEASURED;

/** "BP 70/40", "HR 150": what was critical when somebody measured it last. Not each sign is measured each time. */
export function criticalAtLast(
  observations: readonly RecoveryObservation[],
  context?: VitalContext,
): string[] {
  const signs = observations.flatMap(each => vitalsIn(each, context));
  // A later entry for the same sign replaces the earlier one in the map. HR 150 followed by an
  // observation with a blood pressure alone still reports HR 150; a later HR 72 that is not
  // critical takes it off the list.
  const newest = new Map(signs.map(each => [each.sign, each]));
  return [...newest.values()].flatMap(({ text, judged }) => (judged?.level === 'critical' ? text : []));
}

const score = (value: number | undefined) => `${value ?? '---'}/10`;

export const scoresText = ({ painScore, aldreteScore }: RecoveryObservation): string =>
  `Aldrete ${score(aldreteScore)}, pain ${score(painScore)}`;

/** What somebody should know before the patient leaves: the last scores, who is not awake, and what was measured last. */
export function lastObserved(observations: readonly RecoveryObservation[], zone?: string): string {
  // Scores, signs and consciousness are looked up apart and carry their own times, as they may
  // stem from three different observations. A score of 0 counts, since undefined alone means none.
  const scored = observations.findLast(
    each => each.aldreteScore !== undefined || each.painScore !== undefined,
  );
  const measured = observations.findLast(each => vitalsText(each) !== NOT_MEASURED);
  const awake = observations.findLast(each => each.consciousnessLevel);
  return [
    scored
      ? `Last score: ${scoresText(scored)} at ${facilityClock(scored.recordedAt, zone)}.`
      : 'No score was recorded.',
    awake &&
      awake.consciousnessLevel !== 'alert' &&
      `Consciousness: ${CONSCIOUSNESS_LEVELS.label(awake.consciousnessLevel)} at ${facilityClock(awake.recordedAt, zone)}.`,
    measured && `Last vital signs: ${vitalsText(measured)} at ${facilityClock(measured.recordedAt, zone)}.`,
  ]
    .filter(Boolean)
    .join(' ');
}
