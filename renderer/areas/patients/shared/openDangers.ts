import type { LeavingScore } from '#areas/patients/services/patient';
import { patientService } from '#areas/patients/services/patientService';
import { type PatientWarning, warningInWords } from '#core/clinical/patientWarnings';
import { isRefusal } from '#core/http/ApiError';
import { momentText } from '#core/kit/dates';
import { askPerson } from '#ui/dialogs/usePrompt';

/** The signs of a visit, and how their readings begin in a warning. */
const SIGNS: Readonly<Record<string, string>> = {
  systolicBP: 'Blood pressure',
  heartRate: 'Heart rate',
  respiratoryRate: 'Breathing',
  spo2: 'SpO₂',
  temperature: 'Temperature',
};

const NOT_LOOKED_UP = 'Whether the record warns of something could not be looked up.';

/** Whoever ends a visit waits no longer for a slow line. */
const LOOK_UP_MS = 5_000;

/** "NEWS2 at least 6: SpO₂ 93 % (today 03:44), Heart rate 112 bpm, Blood pressure 106/60 mmHg (16:19)". */
export function scoreInWords({ text, readings }: LeavingScore): string {
  const known = readings.map(each => ({
    text: warningInWords(each.text),
    when: momentText(each.recordedAt),
  }));
  const told = [...new Set(known.map(({ when }) => when))].map(when => {
    const taken = known.filter(each => each.when === when).map(each => each.text);
    return `${taken.join(', ')}${when && ` (${when})`}`;
  });
  return [text, told.join(', ')].filter(Boolean).join(': ');
}

type Vitals = Readonly<Record<string, string | undefined>>;

/**
 * What somebody has to act on before an outpatient goes home; whoever lies in a bed stays. A sign that was measured anew stands
 * beside its own limits, and says nothing of the others.
 */
export async function openDangersOf(patientId: string, measured: Vitals = {}): Promise<string[]> {
  // A caller who was booked without a record has none.
  if (!patientId) return [];
  const patient = await patientService
    .getById(patientId, AbortSignal.timeout(LOOK_UP_MS))
    .catch((error: unknown) => ({ error }));
  if ('error' in patient) return isRefusal(patient.error) ? [] : [NOT_LOOKED_UP];
  if (['IPD', 'ED'].includes(patient.visit.type.toUpperCase())) return [];
  const anew = Object.entries(SIGNS).flatMap(([sign, label]) => (measured[sign]?.trim() ? label : []));
  const isOutdated = ({ kind, text }: PatientWarning) =>
    kind === 'score'
      ? anew.length === Object.keys(SIGNS).length
      : kind === 'reading' && anew.some(label => text.startsWith(label));
  const { warnings = [], scoreAgainstLeaving: score } = patient;
  // It says what the warning says, with its readings, and speaks earlier.
  const known = score
    ? [
        ...warnings.filter(({ kind }) => kind !== 'score'),
        { kind: 'score', text: scoreInWords(score), isUrgent: true },
      ]
    : warnings;
  return known
    .filter(warning => warning.isUrgent && !isOutdated(warning))
    .map(({ text }) => `${warningInWords(text)}.`);
}

export const VISIT_STAYS_OPEN = 'Not saved: the visit is still open.';

/** With the visit an outpatient goes home, and leaves every list on which somebody would see it. */
export async function isVisitEndMeant(patientId: string, name: string, measured?: Vitals): Promise<boolean> {
  const dangers = await openDangersOf(patientId, measured);
  if (dangers.length === 0) return true;
  return askPerson({
    title: `End the visit of ${name} all the same?`,
    message: `${dangers.join(' ')} Make sure that somebody takes care of it before ${name} leaves.`,
    confirmLabel: 'End visit',
    cancelLabel: 'Go on with it',
    danger: true,
  });
}
