import { asText, type Fields, inside, isRecord } from '#core/kit/answers';
import { unwrapEnvelope } from './immunizationService';

/** Where a dose given at birth came from: the linked item, a batch by its identifier, or a lot typed by hand. */
export interface BirthDoseChoice {
  /** "Hepatitis B birth dose". */
  label: string;
  given: boolean;
  source: 'auto' | 'manual' | (string & {});
  lotNumber: string;
}

/** By the identifier of the schedule's dose. */
export type BirthVaccines = Readonly<Record<string, BirthDoseChoice>>;

/** Doses of the schedule up to this age are offered at birth. */
export const BIRTH_DOSE_DAYS = 14;

const givenIn = (vaccines: BirthVaccines) => Object.entries(vaccines).filter(([, { given }]) => given);

/** The doses as the registration takes them. `at`: a birth registered days later had them then, not now. */
export const buildBirthVaccinations = (vaccines: BirthVaccines, at: Date): Fields[] =>
  givenIn(vaccines).map(([scheduleTemplateId, { source, lotNumber }]) => ({
    scheduleTemplateId,
    administeredDate: at.toISOString(),
    ...(source === 'manual' && { lotNumber: lotNumber.trim(), skipStock: true }),
    ...(source !== 'manual' && source !== 'auto' && { stockBatchId: source }),
  }));

/** What is still missing before the birth can be sent; empty when nothing is. */
export function checkBirthDoseLots(vaccines: BirthVaccines): string {
  const missing = givenIn(vaccines).filter(
    ([, { source, lotNumber }]) => source === 'manual' && lotNumber.trim() === '',
  );
  const labels = missing.map(([, { label }]) => label).join(', ');
  return labels && `Enter the lot number for ${labels} (vaccines at birth).`;
}

export interface BirthDoseOutcome {
  given: Fields[];
  failed: Fields[];
  /** Birth and doses wait on this device. */
  offline: boolean;
  sent: number;
}

/** What has become of the doses that went along with a birth. */
export function buildBirthDoseOutcome(answer: unknown, sent = 0): BirthDoseOutcome {
  const body = inside(unwrapEnvelope(answer));
  const offline =
    sent > 0 && [answer, body].some(each => isRecord(each) && (each._isLocal || each._offlineQueued));
  const places = [body, inside(answer), inside(body.birthRegistry), inside(body.birth)];
  const found = places.map(({ birthVaccinations }) => birthVaccinations).find(Array.isArray) ?? [];
  const rows = offline ? [] : found.filter(isRecord).filter(row => typeof row.ok === 'boolean');
  return {
    given: rows.filter(({ ok }) => ok === true),
    failed: rows.filter(({ ok }) => ok === false),
    offline,
    sent,
  };
}

export const outcomeNeedsShowing = (outcome: BirthDoseOutcome | undefined): outcome is BirthDoseOutcome =>
  outcome !== undefined && (outcome.failed.length > 0 || outcome.offline);

/** "BCG single dose", as the server named it. */
export const doseName = ({ vaccineName, doseNumber }: Fields): string =>
  `${asText(vaccineName) || 'A dose'} ${asText(doseNumber)}`.trim();
