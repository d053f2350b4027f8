import {
  COMA_SCORE,
  comaScoreIn,
  consciousnessIn,
  isComaScore,
  UNCONSCIOUS,
} from '#core/clinical/consciousness';
import { asNumber, asText, entriesIn, inside, recordsIn } from '#core/kit/answers';
import type { Call } from '../kit/routes';
import type { Row } from '../kit/table';
import type { Patient } from '../sample/patients';
import { isCalmSince } from './condition';
import { versionsOfEntry } from './formMoments';
import { answersInForms } from './formNumbers';
import { presentEncounter } from './patientNow';
import { isIntensive } from './units';

/** How awake somebody was found, wherever it was. */
export interface Awareness {
  /** Of a form, which alarms nobody by itself: triage, recovery and intensive care look on. */
  formEntry?: { id: string; text: string; score: number };
  at: string;
  isAlert: boolean;
  /** Answers to pain only, or not at all. */
  isGrave: boolean;
  /** In recovery everybody sleeps, and wakes soon. */
  isAfterOperation?: boolean;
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

interface Written {
  id: string;
  at: string;
  word?: string;
  score?: number;
}

/** Whoever answers not even to pain is worse than before. */
const scoreOfWord = (word?: string) => (word === 'unresponsive' ? 3 : coma - 1);

/** An entry that is corrected alarms anew. */
function inForm({ id, at, word = '', score }: Written): Awareness[] {
  const grave = UNCONSCIOUS[word];
  const isByScore = score !== undefined && (score < coma || !grave);
  const text = isByScore ? `GCS ${score}` : (grave ?? '');
  const formEntry = { id: `${id} ${text}`, text, score: isByScore ? score : scoreOfWord(word) };
  return found(at, word, score).map(each => ({ ...each, formEntry }));
}

/** One line of a sheet may hold both a score and a word: the graver of them counts. */
function writtenInForms(call: Call, patientId: string): Awareness[] {
  const moment = ({ id, at }: { id: string; at: number }) => ({ id, at: new Date(at).toISOString() });
  const written: Written[] = [
    ...call
      .table<Row>('ehr:custom-form-entries')
      .by('patientId' as '_id', patientId)
      .filter(({ current, status }) => current !== false && status !== 'entered_in_error')
      .flatMap(entry => {
        const score = asNumber(recordsIn(entry.scores).find(isComaScore)?.total);
        const id = versionsOfEntry(call, entry).at(-1)!._id;
        return score === undefined ? [] : [{ id, at: asText(entry.submittedAt), score }];
      }),
    ...answersInForms(call, patientId, { asked: 'comaScore', read: comaScoreIn }).map(each => ({
      ...moment(each),
      score: each.answers[0],
    })),
    ...answersInForms(call, patientId, { asked: 'consciousness', read: consciousnessIn }).map(each => ({
      ...moment(each),
      word: each.answers[0],
    })),
  ];
  const entries = new Map<string, Written>();
  for (const each of written) entries.set(each.id, { ...entries.get(each.id), ...each });
  return [...entries.values()].flatMap(inForm);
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
        found(recordedAt, consciousnessLevel).map(each => ({ ...each, isAfterOperation: true })),
      ),
    ),
    ...writtenInForms(call, patientId),
  ].sort((a, b) => a.at.localeCompare(b.at));
}

const DAY = 86_400_000;

/** What was found again and again until now; a day on which nobody looked ends it. */
function unbroken(found: readonly Awareness[], isSame: (each: Awareness) => boolean): Awareness[] {
  const lookedNext = (place: number) => Date.parse(found[place + 1]?.at ?? '') || Date.now();
  const last = found.findLastIndex(
    (each, place) => !isSame(each) || Date.parse(each.at) < lookedNext(place) - DAY,
  );
  return found.slice(last + 1);
}

/** How awake somebody was found last, and since when; of a day ago nobody knows whether it holds. */
export function presentAwareness(call: Call, patientId: string): (Awareness & { since: string }) | undefined {
  const found = awarenessOf(call, patientId);
  const last = found.at(-1);
  const [first] = unbroken(
    found,
    each => each.isAlert === last?.isAlert && each.isAfterOperation === last.isAfterOperation,
  );
  return last && first && { ...last, since: first.at };
}

/**
 * "GCS 6": somebody has found it on a ward and written it into a form. A sheet for a head injury is filled each hour: whoever has
 * taken note hears again once it is worse than the line before.
 */
export function comaDanger(
  call: Call,
  patient: Patient,
): { id: string; text: string; recordedAt: string } | undefined {
  const unconscious = unbroken(awarenessOf(call, patient._id), ({ isGrave }) => isGrave);
  const { at = '', formEntry: last } = unconscious.at(-1) ?? {};
  const stay = presentEncounter(call, patient._id);
  if (patient.isDeceased || !last || isCalmSince(patient, at, stay?.startedAt)) return undefined;
  // There nearly everybody sleeps, and somebody is beside them.
  if (isIntensive(call, stay?.wardId)) return undefined;
  const news = unconscious
    .flatMap(({ formEntry }) => formEntry ?? [])
    .findLast(({ score }, place, all) => score < (all[place - 1]?.score ?? Infinity));
  return { id: (news ?? last).id, text: last.text, recordedAt: at };
}
