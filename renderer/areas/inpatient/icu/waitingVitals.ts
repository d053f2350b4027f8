import type { VitalContext } from '#core/clinical/vitalLimits';
import { waitingWrites } from '#core/http/waitingWrites';
import { asText, idOf } from '#core/kit/answers';
import type { IcuAdmission, IcuVitalsReading } from '../services/icuAdmissionsService';
import { icuVitalFields, judgeIcuVital } from './icuVitals';
import { contextOfStay } from './stayFacts';
import { readAt } from './vitalsDay';

/** What no server has judged yet is judged here, by the limits that hold for this patient. */
export function criticalIn(reading: IcuVitalsReading, context: VitalContext): string {
  return icuVitalFields(context.ageDays)
    .filter(field => judgeIcuVital(field, reading[field.key], context)?.tone === 'critical')
    .map(({ key, label, unit }) => `${label} ${asText(reading[key])} ${unit}`)
    .join(', ');
}

function withReading(stay: IcuAdmission, reading: IcuVitalsReading): IcuAdmission {
  const former = stay.latestVitals;
  if (former && (readAt(former) ?? 0) >= (readAt(reading) ?? 0)) return stay;
  const criticalReason = criticalIn(reading, contextOfStay(stay)) || asText(former?.criticalReason);
  // An alarm ends only once the server has said so.
  const isCriticalAlert = criticalReason !== '' || former?.isCriticalAlert === true;
  return { ...stay, latestVitals: { ...reading, criticalReason, isCriticalAlert, _isLocal: true } };
}

/** The stays with the readings that wait on this device: nobody should think that the last round was left out. */
export async function withWaitingVitals(stays: readonly IcuAdmission[]): Promise<IcuAdmission[]> {
  const { changes } = await waitingWrites();
  const readings = changes
    .filter(({ collection, kind, refused }) => collection === 'icuVitals' && kind === 'new' && !refused)
    .map(({ fields }) => fields as IcuVitalsReading);
  return stays.map(stay =>
    readings.filter(({ icuAdmissionId }) => icuAdmissionId === idOf(stay)).reduce(withReading, stay),
  );
}
