import { COMA_SCORE } from '#core/clinical/earlyWarning';
import { isPresentReading } from '#core/clinical/vitalLimits';
import { asNumber, asText, entriesIn, type Fields, inside, recordsIn } from '#core/kit/answers';
import { capital } from '#core/kit/words';
import type { Call } from '../kit/routes';
import type { Row } from '../kit/table';
import type { Patient } from '../sample/patients';
import { presentEncounter } from './patientNow';
import { isIntensive } from './units';

/** How awake somebody was found, wherever it was. */
export interface Awareness {
  /** Of a form, which alarms nobody by itself: triage, recovery and intensive care look on. */
  formEntry?: { id: string; text: string };
  at: string;
  isAlert: boolean;
  /** Answers to pain only, or not at all. */
  isGrave: boolean;
}

const WORDS: Readonly<Record<string, Pick<Awareness, 'isAlert' | 'isGrave'>>> = {
  alert: { isAlert: true, isGrave: false },
  confused: { isAlert: false, isGrave: false },
  voice: { isAlert: false, isGrave: false },
  drowsy: { isAlert: false, isGrave: false },
  pain: { isAlert: false, isGrave: true },
  unresponsive: { isAlert: false, isGrave: true },
  unconscious: { isAlert: false, isGrave: true },
};

const { awake, coma } = COMA_SCORE;

/** The Glasgow coma score of its three parts; what was not assessed counts as whole. */
const sumOf = (score: unknown): number | undefined => {
  const { eye, verbal, motor } = inside(score) as Record<string, number | null | undefined>;
  return eye || verbal || motor ? (eye || 4) + (verbal || 5) + (motor || 6) : undefined;
};

const NAMES_SCORE = /glasgow|(?<![a-z])gcs(?![a-z])/i;

/** In a form, whoever wrote it. */
function scoreIn({ data, scores }: Fields): number | undefined {
  const score = recordsIn(scores).find(({ code, label }) => NAMES_SCORE.test(`${code} ${label}`));
  return asNumber(score?.total) ?? asNumber(inside(data).gcs);
}

function found(at: unknown, word: unknown, score?: number): Awareness[] {
  const told = WORDS[asText(word)];
  if (!told && score === undefined) return [];
  return [
    {
      at: asText(at),
      isAlert: (told?.isAlert ?? true) && (score ?? awake) >= awake,
      isGrave: (told?.isGrave ?? false) || (score ?? awake) < coma,
    },
  ];
}

/** An entry that is corrected alarms anew. */
function inForm(entry: Row, at: unknown, word?: unknown): Awareness[] {
  const score = scoreIn(entry);
  const text = score === undefined ? capital(asText(word)) : `GCS ${score}`;
  return found(at, word, score).map(each => ({ ...each, formEntry: { id: `${entry._id} ${text}`, text } }));
}

/** What triage, intensive care, recovery and forms say of how awake somebody was, oldest first; wards measure nothing of it. */
export function awarenessOf(call: Call, patientId: string): Awareness[] {
  const own = (table: string) => call.table<Row>(`ehr:${table}`).by('patientId' as '_id', patientId);
  return [
    ...own('emergency-triages').flatMap(({ recordedAt, vitals, triageAssessment }) => {
      const { avpu, gcs, clinicalSigns } = inside(triageAssessment);
      const level = inside(vitals).consciousnessLevel ?? avpu;
      // Whoever is awake and confused is not well: the early warning score counts it as much as sleep.
      const isConfused = entriesIn(inside(clinicalSigns).disability).includes('Confused');
      return found(recordedAt, isConfused && (level ?? 'alert') === 'alert' ? 'confused' : level, sumOf(gcs));
    }),
    ...own('encounters').flatMap(({ _id }) =>
      call
        .table<Row>('ehr:icu-vitals')
        .by('icuAdmissionId' as '_id', _id)
        .flatMap(({ recordedAt, gcs }) => found(recordedAt, undefined, asNumber(gcs))),
    ),
    ...own('theatre-recoveries').flatMap(({ observations }) =>
      recordsIn(observations).flatMap(({ recordedAt, consciousnessLevel }) =>
        found(recordedAt, consciousnessLevel),
      ),
    ),
    ...own('clinical-form-entries').flatMap(entry =>
      inForm(entry, entry.entryDate ?? entry.createdAt, inside(entry.state).consciousness),
    ),
    ...own('custom-form-entries')
      .filter(({ current, status }) => current !== false && status !== 'entered_in_error')
      .flatMap(entry => inForm(entry, entry.submittedAt)),
  ].sort((a, b) => a.at.localeCompare(b.at));
}

/** "GCS 6": somebody has found it on a ward and written it into a form. */
export function comaDanger(
  call: Call,
  { _id: patientId, isDeceased }: Pick<Patient, '_id' | 'isDeceased'>,
): { id: string; text: string; recordedAt: string } | undefined {
  const { at, isGrave, formEntry } = awarenessOf(call, patientId).at(-1) ?? {};
  if (isDeceased || !at || !isGrave || !formEntry) return undefined;
  const stay = presentEncounter(call, patientId);
  // There nearly everybody sleeps, and somebody is beside them.
  if (isIntensive(call, stay?.wardId) || !isPresentReading(at, stay?.startedAt)) return undefined;
  return { ...formEntry, recordedAt: at };
}
