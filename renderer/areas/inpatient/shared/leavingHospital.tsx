import { Group, Text } from '@mantine/core';
import { OWED, OwedElsewhere } from '#areas/billing/shared/OwedElsewhere';
import { customFormsService } from '#areas/forms/services/customFormsService';
import { type CriticalResults, criticalResultsOf } from '#areas/laboratory/services/criticalResults';
import { formatTimeAgo } from '#areas/nursing/services/patientFlags';
import type { LeavingScore } from '#areas/patients/services/patient';
import { patientService } from '#areas/patients/services/patientService';
import { usePatientRecord } from '#areas/patients/services/usePatientRecord';
import { scoreInWords } from '#areas/patients/shared/openDangers';
import { awayText, isOnTheWay } from '#areas/patients/shared/presentVisit';
import { CriticalResultTags } from '#areas/patients/shared/results/CriticalResults';
import { useCriticalResults } from '#areas/patients/shared/results/useCriticalResults';
import {
  type CriticalVital,
  criticalVitalsOf,
  useCriticalVitals,
} from '#areas/patients/shared/vitals/criticalVitals';
import { type PatientWarning, warningInWords } from '#core/clinical/patientWarnings';
import { limitsNote } from '#core/clinical/vitalLimits';
import { momentText } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { useKnown } from '#ui/data/useLoaded';
import { askPerson } from '#ui/dialogs/usePrompt';

/** Somebody who has died or gone can't be kept in hospital by a form; these outcomes are recorded in any case. */
const HAPPENED = ['died', 'death', 'absconded', 'lhaor', 'lahord'];
export const hasHappened = (outcome: string): boolean => HAPPENED.includes(outcome);

interface Encounter {
  patientId: string;
  encounterId?: string;
  encounterType: string;
}

/** Names the forms that are required and missing, also where a hospital lets nobody leave without them. */
export async function isGoneWithoutForms(encounter: Encounter): Promise<boolean> {
  const found =
    encounter.encounterId && (await customFormsService.required(encounter).catch(() => undefined));
  if (!found || found.missing.length === 0) return true;
  return askPerson({
    title: 'Required forms not filled',
    message: listed.format(found.missing.map(({ name }) => name)),
    confirmLabel: 'Continue anyway',
    cancelLabel: 'Go back and fill them',
  });
}

/** One slip in a list of outcomes must not declare somebody dead. */
export const isDeathMeant = (name: string): Promise<boolean> =>
  askPerson({
    title: `Record that ${name} has died?`,
    message: 'Whoever opens the record reads it from then on.',
    confirmLabel: 'Record death',
    cancelLabel: 'Choose another outcome',
    danger: true,
  });

const listed = new Intl.ListFormat('en');

/** "Potassium 7.4 mmol/L (08:12, 2 hours ago)": what was dangerous an hour ago and yesterday are not the same. */
function withTime(text: string, at: string): string {
  const time = [momentText(at), formatTimeAgo(at)].filter(Boolean).join(', ');
  return time ? `${text} (${time})` : text;
}

/** What was found of somebody who is about to leave; undefined is what could not be asked. */
interface Findings {
  /** "Theatre 1" or "Recovery": whoever is there goes nowhere. */
  away?: string;
  results?: CriticalResults;
  vitals?: readonly CriticalVital[];
  /** "Unresponsive": what the emergency department saw last. */
  signs: readonly string[];
  /** A risk of suicide, a swab that is missing: what the patient's head says and somebody has to act on. */
  risks?: readonly PatientWarning[];
  /** Readings that are dangerous only together. */
  score?: LeavingScore;
}

function whereabouts(away: string): string {
  if (isOnTheWay(away)) return `${away}.`;
  return away === 'Recovery' ? 'Still there after an operation.' : `Being operated on in ${away}.`;
}

/** A sugar is a result and a vital sign, a slow breath stands beside the name: read three times, it is soon read no more. */
function notToldYet(vitals: readonly CriticalVital[], told: readonly string[]): CriticalVital[] {
  const plain = (text: string) => text.replaceAll('\u00a0', ' ');
  const measured = told
    .filter(text => /gluc|sugar|^(breathing|heart rate|blood pressure|temperature|spo)/i.test(text))
    .map(plain);
  const valueIn = (text: string) => plain(text.slice(text.indexOf(' ')));
  return vitals.filter(({ text }) => !measured.some(each => each.includes(valueIn(text))));
}

const resultTexts = (results: CriticalResults | undefined): string[] =>
  (results?.open ?? []).map(({ name, value }) => `${name} ${value}`);
const warningTexts = (warnings: readonly PatientWarning[] = []): string[] =>
  warnings.map(({ text }) => warningInWords(text));

/**
 * Once somebody has gone, nobody acts on a dangerous value that only the hospital knows of; who could not be asked may
 * have one.
 */
function warningsOf({ results, vitals, away, signs, risks, score }: Findings): string[] {
  const { open = [], missing = [] } = results ?? {};
  return [
    away && whereabouts(away),
    ...warningTexts(risks).map(text => `${text}.`),
    open.length > 0 &&
      `Nobody has taken note of ${listed.format(
        open.map(({ name, value, resultedAt }) => withTime(`${name} ${value}`.trim(), resultedAt)),
      )}.`,
    signs.length > 0 && `At the last triage: ${listed.format(signs)}.`,
    vitals?.length &&
      `Dangerous when last measured: ${listed.format(vitals.map(({ text, recordedAt }) => withTime(text, recordedAt)))}.`,
    score && `${scoreInWords(score)}.`,
    vitals?.some(({ isAgeKnown }) => !isAgeKnown) && `${limitsNote()}.`,
    !results && 'Nobody could be asked for critical results.',
    missing.length > 0 && `For critical results ${listed.format(missing)} could not be asked.`,
    !vitals && 'The vital signs could not be loaded.',
    !risks && 'Warnings, such as a risk of suicide, could not be loaded.',
  ].filter((text): text is string => typeof text === 'string' && text !== '');
}

function titleOf(name: string, { results, vitals, away, signs, risks, score }: Findings): string {
  if (away)
    return isOnTheWay(away)
      ? `Discharge ${name}, who is not back from theatre?`
      : `Discharge ${name} out of ${away}?`;
  const found = [
    risks?.some(({ kind }) => kind === 'suicide') && 'a risk of suicide',
    risks?.some(({ kind }) => kind !== 'suicide') && 'an open warning',
    results?.open.length && 'a critical result',
    (vitals?.length || signs.length > 0) && 'critical vital signs',
    score && 'a raised early warning score',
  ];
  const what = found.filter(text => typeof text === 'string');
  if (what.length > 0) return `Discharge ${name} with ${listed.format(what)}?`;
  const unknown =
    !results || results.missing.length > 0
      ? 'critical results'
      : vitals
        ? 'warnings of the record'
        : 'critical vital signs';
  return `Discharge ${name} without knowing of ${unknown}?`;
}

const isLeavingMeant = (name: string, findings: Findings): Promise<boolean> =>
  askPerson({
    title: titleOf(name, findings),
    message: warningsOf(findings).join(' '),
    confirmLabel: 'Discharge anyway',
    cancelLabel: 'Look at it first',
    danger: true,
  });

/** What has to be known, and asked, wherever somebody leaves the hospital. */
export function useLeavingHospital(patientId: string, name: string) {
  const criticals = useCriticalResults(patientId);
  const vitals = useCriticalVitals(patientId);
  const record = usePatientRecord(patientId);
  const owed = useKnown(OWED, [patientId]);
  // The patient's head says these.
  const told = [...resultTexts(criticals.data), ...warningTexts(record.data?.warnings)];
  const babies = record.data?.babiesBeside ?? [];
  const untold = notToldYet(vitals.data ?? [], told);
  return {
    isMeant: async (hasDied: boolean, signs: readonly string[] = []): Promise<boolean> => {
      if (hasDied) return isDeathMeant(name);
      const [results, measured, patient] = await Promise.all([
        // A summary takes minutes to write: what came since the dialog was drawn counts.
        criticalResultsOf(patientId).catch(() => criticals.data),
        criticalVitalsOf(patientId).catch(() => vitals.data),
        patientService.getById(patientId).catch(() => undefined),
      ]);
      // Results that nobody has noted, vital signs and what triage saw are told by themselves.
      const score = patient?.scoreAgainstLeaving;
      const toldApart = ['result', 'reading', signs.length > 0 && 'triage', score && 'score'];
      const isRisk = ({ kind, isUrgent }: PatientWarning) => isUrgent && !toldApart.includes(kind);
      const risks = patient && (patient.warnings?.filter(isRisk) ?? []);
      const told = [...resultTexts(results), ...warningTexts(risks)];
      const findings = {
        results,
        vitals: measured && notToldYet(measured, told),
        away: patient?.away,
        signs,
        risks,
        score,
      };
      return warningsOf(findings).length === 0 || isLeavingMeant(name, findings);
    },
    /** Before they are there nobody knows how much room the notes take. */
    awaited: [criticals, vitals, record, { data: owed.data, error: owed.error ?? null, waiting: false }],
    notes: (
      <div style={{ paddingTop: 8 }}>
        {record.data?.away && <Tag color="info">{awayText(record.data.away)} now</Tag>}
        <CriticalResultTags from={criticals} />
        {untold.length > 0 && (
          <Group gap={6} my="xs">
            {untold.map(({ text, when }) => (
              <Tag key={text} color="critical">
                {[text, when].filter(Boolean).join(' · ')}
              </Tag>
            ))}
          </Group>
        )}
        {babies.length > 0 && (
          <Text size="sm" mb={4}>
            Also here, without a bed: <b>{listed.format(babies)}</b>. A baby who stays needs one first, or no
            list names it any more.
          </Text>
        )}
        <OwedElsewhere patientId={patientId} />
      </div>
    ),
  };
}
