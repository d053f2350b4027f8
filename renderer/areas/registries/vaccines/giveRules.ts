import { countsFrom, gapBefore, USUAL_GAP_DAYS } from '#core/clinical/vaccineFacts';
import { withDoctorTitle } from '#core/display/names';
import { asText, type Fields, inside, isRecord } from '#core/kit/answers';
import { addDays, dateOnly, formatDay, localMoment, parseMoment, toIsoDay } from '#core/kit/dates';
import { dayToSend, formatShortDate, isDoseDueNow, isDoseOpen } from '../services/doseStatus';
import { type DoseHistory, isSameVaccine, reactionAgainst } from '../services/immunizationReactions';
import {
  type AdministerBatchItem,
  type AdministerBatchOutcome,
  type DoseStockEffect,
  unwrapEnvelope,
} from '../services/immunizationService';
import type { ImmunizationRecord, PlannedDose } from '../services/plannedDose';
import { type DoseSource, doses } from './doseSources';

/** Clocks of two computers differ a little. */
export const AHEAD_MS = 300_000;

export const doseName = ({ vaccineName, doseNumber }: Pick<PlannedDose, 'vaccineName' | 'doseNumber'>) =>
  `${vaccineName} ${/^\d+$/.test(doseNumber) ? `dose ${doseNumber}` : doseNumber}`.trim();

/** A birth dose is never given before the birth; where only the day is known, from its beginning. */
export const bornFrom = ({ bornAt, dateOfBirth, dateOfBirthEstimated }: Fields): string =>
  dateOfBirthEstimated ? '' : localMoment(asText(bornAt) || dateOnly(asText(dateOfBirth)));

/** What was given in the last four weeks, or in so many days, wherever somebody recorded it; the newest first. */
export function lately(
  recorded: readonly ImmunizationRecord[],
  now: Date,
  days = USUAL_GAP_DAYS,
): ImmunizationRecord[] {
  const timeOf = (record: ImmunizationRecord) => parseMoment(record.administeredDate)?.getTime() ?? 0;
  // By days, as the plan counts: whoever comes earlier in the day than last time is not too early.
  const from = addDays(toIsoDay(now), -days);
  return recorded
    .filter(record => !record.isVoided && toIsoDay(new Date(timeOf(record))) > from)
    .sort((a, b) => timeOf(b) - timeOf(a));
}

/** What the record of allergies says against a vaccine. */
export type AllergyTo = (dose: Pick<PlannedDose, 'vaccineName' | 'seriesName'>) => string;

export interface Caution {
  /** A severe reaction, or an allergy: a doctor has to agree first. */
  reaction?: string;
  /** Too soon after another dose of the same vaccine, or a reaction to one that nobody has judged. */
  doubt?: string;
}

/** The day from which on a dose counts, where that still lies ahead; its schedule tells when the child was born. */
function countsOn(dose: PlannedDose, now: Date): string | undefined {
  const { originalDueDate, ageInDays } = dose;
  if (!originalDueDate || ageInDays === undefined) return undefined;
  const day = addDays(originalDueDate, countsFrom(dose, ageInDays) - ageInDays);
  return day > toIsoDay(now) ? day : undefined;
}

/** What speaks against a dose: it is never ticked beforehand then. */
export function cautionFor(
  dose: PlannedDose,
  all: readonly PlannedDose[],
  history: DoseHistory | undefined,
  now: Date,
  allergyTo?: AllergyTo,
): Caution {
  const severe = reactionAgainst(dose, history?.reactions ?? []);
  const seen = severe && (severe.text || `Severe reaction to ${severe.vaccineName}`);
  const allergy = allergyTo?.(dose) ?? '';
  // A severe reaction mostly stands among the allergies as well.
  const reaction = [seen && !allergy.includes(seen) && seen, allergy].filter(Boolean).join('; ');
  const gap = gapBefore(dose);
  const weeks = Math.floor(gap / 7);
  const last = lately(history?.recorded ?? [], now, gap).find(record => isSameVaccine(record, dose));
  const isEarlier = (other: PlannedDose) =>
    other._id !== dose._id &&
    isSameVaccine(other, dose) &&
    (other.originalDueDate || other.dueDate) < (dose.originalDueDate || dose.dueDate);
  const earlier = all.find(isEarlier);
  const missing = history?.plan.find(other => isDoseOpen(other) && isEarlier(other));
  const unjudged = history?.recorded.find(
    record =>
      !record.isVoided &&
      record.reactionSeverity === '' &&
      (record.hasAdverseReaction || record.adverseReactions !== '') &&
      isSameVaccine(record, dose),
  );
  const early = countsOn(dose, now);
  const doubt = unjudged
    ? `${doseName(unjudged)} had a reaction, and nobody wrote how severe it was${unjudged.adverseReactions && ` (${unjudged.adverseReactions})`}`
    : early
      ? `too early, it doesn't count: from ${formatDay(early)} on it does`
      : last
        ? `${doseName(last)} was given ${formatShortDate(last.administeredDate, now)}; the gap is ${weeks} weeks`
        : earlier
          ? `${weeks} weeks after the ${earlier.doseNumber || 'dose before it'}`
          : missing && `${doseName(missing)} has not been given yet`;
  return { ...(reaction && { reaction }), ...(doubt && { doubt }) };
}

/** Ticked when the dialog opens: what is due, or the one dose that was asked for, and nothing that calls for care. */
export function firstTicks(
  all: readonly PlannedDose[],
  history: DoseHistory | undefined,
  now: Date,
  allergyTo?: AllergyTo,
): ReadonlySet<string> {
  // Nobody knows whether there was a reaction: then each dose is somebody's own decision.
  if (!history) return new Set();
  const due = all.filter(isDoseDueNow);
  // Whoever comes for what is due today does not get next week's doses by a slip.
  const present = due.filter(({ dueDate }) => dueDate <= toIsoDay(now));
  const wanted = all.length === 1 ? all : present.length > 0 ? present : due;
  const fine = wanted.filter(
    dose => Object.keys(cautionFor(dose, all, history, now, allergyTo)).length === 0,
  );
  return new Set(fine.map(({ _id }) => _id));
}

export interface GivenDose {
  dose: PlannedDose;
  choice: DoseSource;
  /** Which doctor has agreed in spite of a reaction. */
  agreedBy?: string;
  reaction?: string;
}

export interface GiveProblems {
  /** Vaccines whose lot is missing. */
  lots: string[];
  expired: string[];
  /** Several doses of one vaccine at once. */
  twice: string[];
  doctors: string[];
}

export function problemsOf(given: readonly GivenDose[], givenAt: string): GiveProblems {
  const names = (test: (each: GivenDose) => boolean) =>
    given.filter(test).map(({ dose }) => dose.vaccineName);
  return {
    lots: names(({ choice }) => !choice.source || (choice.source === 'manual' && !choice.lotNumber.trim())),
    expired: names(
      ({ choice }) =>
        choice.source === 'manual' &&
        Boolean(choice.expirationDate) &&
        choice.expirationDate! < givenAt.slice(0, 10),
    ),
    twice: [
      ...new Set(
        names(({ dose }) => given.some(other => other.dose !== dose && isSameVaccine(other.dose, dose))),
      ),
    ],
    doctors: names(({ reaction, agreedBy }) => Boolean(reaction) && !agreedBy?.trim()),
  };
}

/** What stands in the way, for the foot of the form. */
export const problemsInWords = ({ lots, expired, twice, doctors }: GiveProblems): string[] =>
  [
    lots.length > 0 && `enter the lot for ${lots.join(', ')}`,
    expired.length > 0 && `the lot for ${expired.join(', ')} has expired`,
    twice.length > 0 && `only one dose of ${twice.join(', ')} at a time`,
    doctors.length > 0 && `which doctor has agreed to ${doctors.join(', ')}?`,
  ].filter(text => text !== false);

/** The doses as they are sent; what a doctor has agreed to stands in the note. */
export const batchItems = (
  given: readonly GivenDose[],
  givenAt: string,
  note: string,
): AdministerBatchItem[] =>
  given.map(({ dose, choice, agreedBy, reaction }) => {
    const agreed = reaction && agreedBy && `${withDoctorTitle(agreedBy)} agreed in spite of: ${reaction}`;
    const notes = [note.trim(), agreed].filter(Boolean).join('. ');
    const { source, lotNumber, expirationDate } = choice;
    return {
      scheduleId: dose._id,
      administeredDate: new Date(givenAt).toISOString(),
      ...(source === 'manual' && {
        lotNumber: lotNumber.trim(),
        skipStock: true as const,
        ...(expirationDate && { expirationDate: dayToSend(expirationDate) }),
      }),
      ...(source !== 'manual' && source !== 'auto' && { stockBatchId: source }),
      ...(notes && { notes }),
    };
  });

export interface BatchOutcome {
  /** Nothing when the doses wait on this device, or when the server did not say what has become of them. */
  results?: AdministerBatchOutcome[];
  waits: boolean;
}

/** Only what is in the queue of this device is said to wait there. */
export function batchOutcome(answer: unknown): BatchOutcome {
  const body = inside(unwrapEnvelope(answer));
  const waits = Boolean(body._isLocal || body._offlineQueued || body._postPending);
  const results = [body.results, inside(body.data).results].find(Array.isArray);
  return { waits, results: waits ? undefined : results?.filter(isRecord).map(row => row as never) };
}

/** "from the open Pentavalent vial, 4 doses left in it" */
export function stockText({ drugName = '', dosesPerUnit = 1, dosesLeftInVial, unitTaken }: DoseStockEffect) {
  if (dosesPerUnit <= 1) return `1 dose taken from ${drugName} stock`;
  const left = dosesLeftInVial ?? 0;
  const rest = left > 0 ? `${doses(left)} left in it` : 'vial used up';
  return unitTaken ? `new ${drugName} vial opened, ${rest}` : `from the open ${drugName} vial, ${rest}`;
}

/** The lot that was recorded is not the one that the person saw, and perhaps has in the hand. */
export const lotDiffers = (shown: string | undefined, recorded: string | undefined): string =>
  shown && recorded && shown.trim().toLowerCase() !== recorded.trim().toLowerCase()
    ? `Recorded from lot ${recorded}, but lot ${shown} was shown here. Look at the vial: if it is ${shown}, remove this entry and record it with its lot.`
    : '';
