import { warningInWords } from '#core/clinical/patientWarnings';
import { contextOf, type VitalContext } from '#core/clinical/vitalLimits';
import { formatUsShortDateTime } from '#core/display/dates';
import { unparted } from '#core/display/measures';
import { asText } from '#core/kit/answers';
import { parseMoment, timeNow } from '#core/kit/dates';
import { vocabulary } from '#ui/badges/vocabulary';
import type { IcuAdmission } from '../services/icuAdmissionsService';

export const icuStayStatus = vocabulary({
  active: ['Active', 'good'],
  admitted: ['Admitted'],
  transferred: ['Transferred', 'info'],
  discharged: ['Discharged'],
});

/** The patient of a stay, in the shape that bars, cells and other screens read. */
export const icuPerson = ({ patient, age }: IcuAdmission) => ({ ...patient, id: patient._id, age });

export const bedOfStay = ({ bedNumber }: IcuAdmission): string => bedNumber || '—';
/** Whoever is in theatre is looked for there; the bed stays theirs. */
export const wardOfStay = ({ patient, wardName }: IcuAdmission): string => patient.away || wardName || '—';

const LEFT = ['discharged', 'transferred'];
export const hasLeft = ({ status }: IcuAdmission): boolean => LEFT.includes(status);
const isJudgedCritical = ({ patient }: IcuAdmission) => patient.condition === 'critical';
/**
 * Of who is still here: something that was measured last is critical, a result that nobody has answered, or a doctor has
 * said so.
 */
export const isCritical = (stay: IcuAdmission): boolean =>
  !hasLeft(stay) &&
  (stay.latestVitals?.isCriticalAlert === true || stay.criticalResults.length > 0 || isJudgedCritical(stay));

export const criticalText = (stay: IcuAdmission): string => {
  const { criticalResults, latestVitals } = stay;
  const found = [...criticalResults, latestVitals?.isCriticalAlert && asText(latestVitals.criticalReason)];
  const text = unparted(warningInWords(found.filter(Boolean).join(', ')));
  return text || (isJudgedCritical(stay) ? 'Condition' : '');
};

/** By what the vital signs of a stay are judged: the age, and a pregnancy or a birth of the last weeks. */
export const contextOfStay = (stay: IcuAdmission): VitalContext => contextOf(icuPerson(stay));

/** "just now", "12 min ago", "5 h ago", then the date and time. */
export function agoText(at: unknown, now = timeNow().getTime()): string {
  const time = parseMoment(asText(at))?.getTime();
  if (time === undefined) return '';
  const minutes = Math.max(0, Math.round((now - time) / 60_000));
  if (minutes < 1) return 'just now';
  if (minutes < 60) return `${minutes} min ago`;
  return minutes < 1440 ? `${Math.floor(minutes / 60)} h ago` : formatUsShortDateTime(asText(at));
}
