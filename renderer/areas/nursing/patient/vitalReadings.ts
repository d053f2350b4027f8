import type { Patient } from '#areas/patients/services/patient';
import {
  pointNote,
  pointsOf,
  pointText,
  VITAL_CARDS,
  type VitalCard,
} from '#areas/patients/shared/trends/vitalChart';
import { vitalHistories } from '#areas/patients/shared/vitals/latestVitals';
import { contextOf, judgeVital, type VitalJudgement } from '#core/clinical/vitalLimits';
import { timeNow, toIsoDay } from '#core/kit/dates';

/** One measured value as the list of readings shows it. */
export interface Reading {
  id: string;
  card: VitalCard;
  /** In milliseconds. */
  time: number;
  /** "YYYY-MM-DD" here. */
  day: string;
  text: string;
  judged: VitalJudgement | undefined;
  /** How it was measured, and what was written beside it. */
  note: string;
  by: string;
}

const MINUTE = 60_000;

/** Every dated reading of the last year, the newest first, each judged by the patient's age on its day. */
export function readingsOf(
  history: unknown,
  patient: Pick<Patient, 'dateOfBirth'> & Partial<Pick<Patient, 'pregnancy'>>,
  now = timeNow().getTime(),
): Reading[] {
  const rows = vitalHistories(history);
  const all = VITAL_CARDS.flatMap(card =>
    pointsOf(card.id, rows[card.id], 'yearly', now).map((point): Reading => {
      const { value, secondaryValue, time, by, measurementType } = point;
      const context = contextOf(patient, time, measurementType);
      return {
        id: `${card.id}:${time}`,
        card,
        time,
        day: toIsoDay(new Date(time)),
        // In the units that the person chose, like the unit beside it.
        text: pointText(card.id, point),
        judged:
          card.id === 'bp'
            ? judgeVital('bp', { systolic: value, diastolic: secondaryValue }, context)
            : judgeVital(card.id, value, context),
        note: pointNote(point),
        by: by ?? '',
      };
    }),
  );
  return all.sort((a, b) => b.time - a.time);
}

/** What was dangerous; the same value of one vital within a minute was entered twice. */
export function collectCriticalVitalEvents(readings: readonly Reading[]): Reading[] {
  const critical = readings.filter(({ judged }) => judged?.level === 'critical');
  return critical.filter(
    (reading, at) =>
      !critical
        .slice(0, at)
        .some(
          other =>
            other.card.id === reading.card.id &&
            other.text === reading.text &&
            Math.abs(other.time - reading.time) < MINUTE,
        ),
  );
}
