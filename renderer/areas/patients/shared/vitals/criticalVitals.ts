import { readingWhen } from '#core/clinical/vitalLimits';
import { withUnit } from '#core/display/measures';
import { useLoaded } from '#ui/data/useLoaded';
import { namedVisitOf } from '../../services/patient';
import { patientService } from '../../services/patientService';
import { patientVitals } from '../../services/patientVitals';
import { presentVisit } from '../presentVisit';
import { loadAdmissions, loadEmergencyVisits } from '../usePresentVisit';
import { latestVitals } from './latestVitals';
import { snapshotOf, urgentTilesOf, type VitalTileKey } from './vitalSeverity';

/** What was measured last of somebody and is dangerous at their age. */
export interface CriticalVital {
  /** "SpO₂ 82 %" */
  text: string;
  recordedAt: string;
  /** The time of today, else the day. */
  when: string;
  /** False: it was judged by the limits of adults. */
  isAgeKnown: boolean;
}

const UNITS: Partial<Record<VitalTileKey, string>> = { bp: 'mmHg', hr: 'bpm', spo2: '%', rr: '/min' };

/** The dangerous vital signs of now, also those that wait on this device; what a newer reading has ended is none. */
export async function criticalVitalsOf(patientId: string, signal?: AbortSignal): Promise<CriticalVital[]> {
  const [patient, latest, admissions, emergencyVisits] = await Promise.all([
    patientService.getById(patientId, signal),
    patientVitals.getLatestVitalsSnapshot(patientId, signal),
    // Without them the readings of the last day count.
    loadAdmissions(patientId, signal).catch(() => []),
    loadEmergencyVisits(patientId, signal).catch(() => []),
  ]);
  const stayBegan = presentVisit({ named: namedVisitOf({}), admissions, emergencyVisits })?.began;
  const vitals = latestVitals(latest);
  const { dateOfBirth, pregnancy } = patient;
  return urgentTilesOf(snapshotOf(vitals), { dateOfBirth, pregnancy, stayBegan })
    .filter(({ severity }) => severity === 2)
    .map(({ key, chip, series, shown = '' }) => {
      const recordedAt = vitals?.measuredAt?.[series] ?? vitals?.recordedAt ?? '';
      const unit = UNITS[key];
      return {
        text: `${chip} ${unit ? withUnit(shown, unit) : shown}`,
        recordedAt,
        when: readingWhen(recordedAt),
        isAgeKnown: dateOfBirth !== '',
      };
    });
}

export const useCriticalVitals = (patientId: string) =>
  useLoaded({
    remember: 'critical vital signs',
    choice: [patientId],
    when: patientId !== '',
    load: signal => criticalVitalsOf(patientId, signal),
    changes: ['patient-vitals', 'patients'],
  });
