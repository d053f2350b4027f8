import { patientFields, recordIdOf } from '#areas/patients/services/patient';
import { childNameOf } from '#areas/registries/services/birth';
import { readApgarScores } from '#areas/registries/services/birthRules';
import { asNumber, asText, type Fields, idOf, inside, isRecord } from '#core/kit/answers';
import { code, flag, number, type RecordBy, recordReader, reference, text, texts } from '#core/kit/records';

const babyFields = recordReader('patient', {
  ...patientFields,
  /** As somebody stated it, where no day of birth is known. */
  age: text('age'),
  isMultipleBirth: flag('isMultipleBirth'),
});

/** The baby's own record, and that of the birth, as far as the stay brings them along. */
const babyIn = ({ patient, childPatient, newborn }: Fields): Fields =>
  [patient, childPatient, newborn].find(isRecord) ?? {};
const birthIn = ({ birthRegistry, birth }: Fields): Fields => [birthRegistry, birth].find(isRecord) ?? {};

const statedId = reference(
  ...['patientId', 'patient', 'childPatientId', 'childPatient', 'newborn', 'patient.patientId'],
);
/** Rows may carry the platform ID where the patient's own record has the identifier. */
function patientId(stay: Fields): string {
  const stated = statedId(stay);
  const baby = babyIn(stay);
  const own = { id: idOf(baby) || idOf(stay.patient), patientId: baby.patientId };
  return recordIdOf({ _id: stated, ...own }) || stated;
}

const statedBirth = text('birthRegistry.dateOfBirth', 'birth.dateOfBirth', 'dateOfBirth', 'birthDate');
const statedSex = code('gender', 'sex', 'birthRegistry.childGender', 'birth.childGender');

const LEVELS = ['stable', 'warning', 'critical'] as const;
export type NewbornLevel = (typeof LEVELS)[number];

/** What screens know of a baby's stay in the newborn unit, and under which names servers send it. */
export const nicuAdmissionOf = recordReader(
  'admission',
  {
    admissionNumber: text('admissionNumber'),
    patientId,
    /** Who it is, as bars and cells read it. Twins share their name: only birth and number tell them apart. */
    patient: stay => {
      const patient = babyFields(babyIn(stay));
      return {
        ...patient,
        _id: patientId(stay),
        name: patient.name || childNameOf(stay),
        dateOfBirth: patient.dateOfBirth || statedBirth(stay),
        gender: patient.gender || statedSex(stay),
      };
    },
    birthRegistryId: reference('birthRegistryId', 'birthRegistry', 'birth._id', 'birth.id'),
    /** As the server has it, since a discharge is compared with that: `isActiveNicuAdmission` reads it. */
    status: text('status'),
    /** How the baby was judged; nothing where nobody has. A patient has one condition, set in the chart or at the bed too. */
    judged: (stay): NewbornLevel | undefined => {
      const { condition, conditionAt } = babyIn(stay);
      const words = [conditionAt && condition, stay.severity, stay.nicuStatus, stay.status];
      return words.flatMap(word => LEVELS.filter(level => level === asText(word).trim().toLowerCase()))[0];
    },
    judgedAt: stay => asText(babyIn(stay).conditionAt),
    /** What was found and nobody has answered yet: "Glucose 1.4 mmol/L". */
    criticalResults: texts('criticalResults'),
    admissionDate: text('admittedAt', 'nicuAdmissionDate', 'admissionDate', 'createdAt', '_createdAt'),
    /** What brought the baby in: "prematurity", "jaundice" … */
    admissionReason: text('admissionReason'),
    ongoingClinicalConcerns: text('ongoingClinicalConcerns'),
    feedingMethod: text('feedingMethod'),

    /** Admission or birth may say it; 0 weeks is a field that nobody filled in. */
    gestationalAgeWeeks: (stay): number | undefined =>
      [stay.gestationalAgeWeeks, birthIn(stay).gestationalAgeWeeks, stay.gestationalAge]
        .map(asNumber)
        .find(weeks => (weeks ?? 0) > 0),
    birthWeightGrams: number('birthRegistry.birthWeightGrams', 'birth.birthWeightGrams', 'birthWeightGrams'),
    admissionWeightGrams: number('admissionWeightGrams'),
    apgar: readApgarScores,
    /** The newest reading under the names in which it is sent, which `nicuVitalFields` knows; empty without any. */
    latestVitals: ({ latestVitals }): Fields => inside(latestVitals),

    wardId: text('wardId'),
    wardName: text('wardName', 'ward.name', 'ward.wardName', 'ward', 'wardId.name', 'room.name', 'room'),
    departmentName: text('departmentName'),
    bedId: text('bedId'),
    bedNumber: text('bedNumber'),
    /** "Cot N-04" */
    bedLabel: text('bedLabel'),
    primaryNurseId: reference('primaryNurseId'),
    attendingNeonatologistId: reference('attendingNeonatologistId'),
  },
  'nicuAdmissions',
);

export interface NicuAdmission extends RecordBy<typeof nicuAdmissionOf> {
  /** Made on this device, and not sent yet. */
  _isLocal?: boolean;
  /** Made with the registration of a birth that waits here, which stands in `_birth`. */
  _ofBirth?: boolean;
  _birth?: Fields;
}
