import { outpatientVisitsService } from '#areas/doctor/services/outpatientVisitsService';
import { emergencyService } from '#areas/emergency/services/emergencyService';
import { type Encounter, encounterOf } from '#areas/frontdesk/services/encounter';
import { namedVisitOf } from '#areas/patients/services/patient';
import { idsOf } from '#areas/patients/services/patientReads';
import { watchDeviceAnswers } from '#core/http/deviceAnswers';
import { asText } from '#core/kit/answers';
import { patientName } from '#ui/people/patientFacts';
import { inpatientAdmissionsService } from '../services/inpatientAdmissionsService';
import { placeOfStay } from '../services/whereabouts';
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

/** The patient's visit that is still open: the present one, else any that is not over. */
function openVisitOf(visits: readonly Encounter[], ids: readonly (string | undefined)[]): string {
  const own = visits.filter(visit => ids.includes(visit.patientId) && !CLOSED.includes(visit.status));
  return (own.find(({ status }) => PRESENT.includes(status)) ?? own[0])?._id ?? '';
}

const MOST = { limit: 100, _noMerge: true };

/** A visit that can't be found leads to typing what brings the patient, so a failed read may count as none. */
async function findOutpatientVisit(patientId: string, name: string): Promise<string> {
  const [word] = name.split(/\s+/);
  // Somebody who was registered here has two identifiers while their record stays open.
  const ids = await idsOf(patientId);
  const read = async (search?: string) => {
    const visits = outpatientVisitsService.getAllV2({ ...MOST, search }).then(encounterOf.list);
    return openVisitOf(await visits.catch(() => []), ids);
  };
  return (word && (await read(word))) || read();
}

const findEmergencyVisit = (patientId: string): Promise<string> =>
  emergencyService.getOpenVisit(patientId).then(visit => visit?._id ?? '');

/** The stay of now and where it is; some servers name it only by the number that people read out. */
async function findStay(patientId: string): Promise<OpenEncounter> {
  const stay = await inpatientAdmissionsService.getPresentStay(patientId);
  if (!stay) return { admissionId: '' };
  const { _id, admissionNumber } = stay;
  const { bedNumber } = stay;
  const place = placeOfStay(stay);
  if (_id && (_id !== admissionNumber || _id.includes('-'))) return { admissionId: _id, place, bedNumber };
  const number = _id || admissionNumber;
  if (!number) return { admissionId: '' };
  return inpatientAdmissionsService.getById(number).then(
    found => ({ admissionId: found._id || number, place: place || placeOfStay(found) }),
    () => ({ admissionId: number, place }),
  );
}

/** The visit or stay that a patient is taken from, and whether they are admitted already. */
export async function lookupOpenEncounter(
  patient: InpatientPerson,
  mode: AdmitTransferMode,
): Promise<OpenEncounter> {
  const patientId = personId(patient);
  const known = asText(patient.admissionId);
  // The bed as the row has it is the one that the move is decided on.
  const bedNumber = 'bedNumber' in patient ? asText(patient.bedNumber) : undefined;
  if (mode === 'ipd-transfer' && known) return { admissionId: known, bedNumber };
  const stay: Promise<OpenEncounter> = findStay(patientId).catch(() => ({ isUnsure: true }));
  // Whoever is in the emergency department is no ordinary outpatient, whatever the row says.
  const findEmergency = () =>
    findEmergencyVisit(patientId).then(
      emergencyVisitId => ({ emergencyVisitId }),
      () => ({ isUnsure: true }),
    );
  if (mode === 'ipd-transfer') {
    const present = await stay;
    return present.admissionId || present.isUnsure ? present : { ...present, ...(await findEmergency()) };
  }
  if (mode === 'ed-to-ipd') {
    // Without the server the row still says which visit ends with the admission.
    const named = namedVisitOf(patient).emergencyVisitId;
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
