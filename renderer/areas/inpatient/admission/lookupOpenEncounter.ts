import { outpatientVisitsService } from '#areas/doctor/services/outpatientVisitsService';
import { hasEnded } from '#areas/emergency/services/emergencyRules';
import { emergencyService } from '#areas/emergency/services/emergencyService';
import { watchDeviceAnswers } from '#core/http/deviceAnswers';
import { asText, type Fields, firstOf, idOf, isRecord, listOf } from '#core/kit/answers';
import { patientName } from '#ui/people/patientFacts';
import { type AdmissionSummary, inpatientAdmissionsService } from '../services/inpatientAdmissionsService';
import type { AdmitTransferMode, InpatientPerson } from '../shared/admissionTypes';
import { personId } from '../shared/personId';
import type { OpenEncounter } from './admissionRules';

const CLOSED = [
  'completed',
  'cancelled',
  'discharged',
  'closed',
  // How somebody may leave the emergency department.
  'left_against_medical_advice',
  'left_without_treatment',
  'deceased',
];
const PRESENT = ['', 'active', 'in_progress', 'scheduled', 'checked_in'];

const stateOf = (visit: Fields) => asText(visit.status).toLowerCase();

/** The patient's visit that is still open: the present one, else any that is not over. */
export function openVisitOf(visits: readonly Fields[], patientId: string): string {
  const own = visits.filter(visit => {
    const owner = firstOf(visit.patientId, isRecord(visit.patient) ? idOf(visit.patient) : undefined);
    return asText(owner) === patientId && !CLOSED.includes(stateOf(visit));
  });
  return idOf(own.find(visit => PRESENT.includes(stateOf(visit))) ?? own[0]);
}

const MOST = { limit: 100, _noMerge: true };

/** A visit that can't be found leads to typing what brings the patient, so a failed read may count as none. */
async function findOutpatientVisit(patientId: string, name: string): Promise<string> {
  const [word] = name.split(/\s+/);
  const read = async (search?: string) =>
    openVisitOf(
      listOf(await outpatientVisitsService.getAllV2({ ...MOST, search }).catch(() => []), 'visits'),
      patientId,
    );
  return (word && (await read(word))) || read();
}

async function findEmergencyVisit(patientId: string): Promise<string> {
  const visits = await emergencyService.getAllV2({ ...MOST, patientId });
  return openVisitOf(
    visits.filter(visit => !hasEnded(visit)),
    patientId,
  );
}

/** Some servers name a stay only by the number that people read out. */
async function stayIdOf(summary: AdmissionSummary | undefined): Promise<string> {
  if (!summary) return '';
  const { admissionId, admissionNumber } = summary;
  if (admissionId && (admissionId !== admissionNumber || admissionId.includes('-'))) return admissionId;
  const number = admissionId || admissionNumber;
  if (!number) return '';
  return inpatientAdmissionsService.getById(number).then(
    stay => idOf(stay) || number,
    () => number,
  );
}

/** The visit or stay that a patient is taken from, and whether they are admitted already. */
export async function lookupOpenEncounter(
  patient: InpatientPerson,
  mode: AdmitTransferMode,
): Promise<OpenEncounter> {
  const patientId = personId(patient);
  const known = asText(patient.admissionId);
  if (mode === 'ipd-transfer' && known) return { admissionId: known };
  const stay = inpatientAdmissionsService
    .getAdmissionSummary(patientId)
    .then(stayIdOf)
    .then(
      admissionId => ({ admissionId }),
      () => ({ isUnsure: true }),
    );
  // Whoever is in the emergency department is no ordinary outpatient, whatever the row says.
  const findEmergency = () =>
    findEmergencyVisit(patientId).then(
      emergencyVisitId => ({ emergencyVisitId }),
      () => ({ isUnsure: true }),
    );
  if (mode === 'ipd-transfer') {
    const present: OpenEncounter = await stay;
    return present.admissionId || present.isUnsure ? present : { ...present, ...(await findEmergency()) };
  }
  if (mode === 'ed-to-ipd') {
    // Without the server the row still says which visit ends with the admission.
    const named = asText(firstOf(patient.emergencyVisitId, patient.edVisitId));
    const [emergencyVisitId, present] = await Promise.all([
      watchDeviceAnswers(() => findEmergencyVisit(patientId)).then(
        ({ value, fromDevice }) => value || (fromDevice ? named : ''),
        () => named,
      ),
      stay,
    ]);
    return { emergencyVisitId, ...present };
  }
  const [outpatientVisitId, ...present] = await Promise.all([
    findOutpatientVisit(patientId, patientName(patient)),
    findEmergency(),
    stay,
  ]);
  return Object.assign({ outpatientVisitId }, ...present);
}
