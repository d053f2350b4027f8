import { patientOf } from '#areas/patients/services/patient';
import { ageDaysOf } from '#core/clinical/vitalLimits';
import { formatUsShortDateTime } from '#core/display/dates';
import { asText, firstOf, idOf } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';
import { vocabulary } from '#ui/badges/vocabulary';
import type { IcuAdmission, IcuVitalsReading } from '../services/icuAdmissionsService';

export const icuStayStatus = vocabulary({
  active: ['Active'],
  admitted: ['Admitted', 'good'],
  transferred: ['Transferred', 'info'],
  discharged: ['Discharged'],
});

export const stayStatusOf = ({ status }: IcuAdmission): string => asText(status).toLowerCase() || 'active';

export function icuPatientName({ patientName, patient }: IcuAdmission): string {
  return patientName || patientOf(patient ?? {}).name;
}

/** The patient of a stay, in the shape that bars and cells read. */
export const icuPerson = (stay: IcuAdmission) => ({
  ...stay.patient,
  _id: asText(firstOf(stay.patientId, idOf(stay.patient))),
  id: asText(firstOf(stay.patientId, idOf(stay.patient))),
  name: icuPatientName(stay),
});

export const bedOfStay = ({ bedNumber, bed }: IcuAdmission): string =>
  asText(firstOf(bedNumber, bed?.bedNumber)) || '—';

export const wardOfStay = (stay: IcuAdmission): string =>
  asText(firstOf(stay.wardName, (stay.ward as { name?: string } | undefined)?.name)) || '—';

export const latestOf = ({ latestVitals, lastVitals }: IcuAdmission): IcuVitalsReading | undefined =>
  latestVitals ?? lastVitals;

const LEFT = ['discharged', 'transferred'];
/** Of who is still here: something that was measured last is critical. */
export const isCritical = (stay: IcuAdmission): boolean =>
  latestOf(stay)?.isCriticalAlert === true && !LEFT.includes(stayStatusOf(stay));

export const admittedAt = (stay: IcuAdmission): string => asText(firstOf(stay.admittedAt, stay.createdAt));

export const ageDaysOfStay = (stay: IcuAdmission): number | undefined =>
  ageDaysOf({ ...stay, ...stay.patient } as { dateOfBirth?: unknown; age?: unknown });

/** "just now", "12 min ago", "5 h ago", then the date and time. */
export function agoText(at: unknown, now = Date.now()): string {
  const time = parseMoment(asText(at))?.getTime();
  if (time === undefined) return '';
  const minutes = Math.max(0, Math.round((now - time) / 60_000));
  if (minutes < 1) return 'just now';
  if (minutes < 60) return `${minutes} min ago`;
  return minutes < 1440 ? `${Math.floor(minutes / 60)} h ago` : formatUsShortDateTime(asText(at));
}
