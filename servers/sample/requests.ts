/*
 * Makes the orders and treatments that belong to stays: laboratory tests, imaging, treatments and
 * consultations. The exported functions share one pattern: take the stays since a given day, draw
 * from dice under a name of their own, and build rows whose ids come from the stay. Where a row
 * has a status, it depends on whether the stay is still active, so a finished stay has no order
 * left open. Times are counted from the start of the stay.
 */
import { type Sample, sampleId } from '../kit/sample';
import type { Encounter } from './encounters';
import { LABORATORY_ID } from './facilities';
import { departmentNamed } from './places';
import { hoursAfter, untilNow } from './soFar';
import { studyIdsOf } from './studies';

const HOUR = 3_600_000;

const recentStays = (sample: Sample, days: number) =>
  sample.rows<Encounter>('ehr/encounters').filter(each => each.startedAt > sample.time(-days));
const later = (moment: string, hours: number) => new Date(Date.parse(moment) + hours * HOUR).toISOString();
/**
 * The links back to the stay, meant to be spread into a row. A field written after the spread
 * wins, which labRequests needs for facilityId.
 */
const ofStay = ({ patientId, _id, facilityId, doctorId, doctorName }: Encounter) => ({
  patientId,
  encounterId: _id,
  facilityId,
  doctorId,
  doctorName,
});
/**
 * A key can serve once per kind. Where one stay has several rows, something must be added to it,
 * as treatments does with n.
 */
const row = (kind: string, key: string | number, fields: object) => {
  const _id = sampleId(kind, key);
  return { _id, id: _id, ...fields };
};

/**
 * critical is an upper limit alone; a value far below the range is still flagged as low.
 */
type Analyte = [name: string, unit: string, low: number, high: number, critical: number];

/** What a laboratory finds in each test, with its normal range and what is dangerously high. */
const PANELS: Record<string, { name: string; analytes: Analyte[] }> = {
  FBC: {
    name: 'Full blood count',
    analytes: [
      ['Haemoglobin', 'g/dL', 11.5, 16.5, 20],
      ['White blood cells', 'x10^9/L', 4, 11, 14],
      ['Platelets', 'x10^9/L', 150, 400, 900],
    ],
  },
  UE: {
    name: 'Urea and electrolytes',
    analytes: [
      ['Sodium', 'mmol/L', 135, 145, 155],
      ['Potassium', 'mmol/L', 3.5, 5.1, 5.8],
      ['Creatinine', 'µmol/L', 60, 110, 400],
    ],
  },
  GLU: { name: 'Glucose', analytes: [['Glucose', 'mmol/L', 3.9, 7.8, 20]] },
};

/** Orders as the laboratory keeps them, the finished ones with their results. */
export function labRequests(sample: Sample): object[] {
  const dice = sample.dice('lab requests');
  // Stays of type IPD are taken without a draw, because || stops before dice.chance; the others
  // have to win one.
  return recentStays(sample, 200)
    .filter(stay => stay.type === 'IPD' || dice.chance(0.35))
    .flatMap((stay, index) => {
      const codes = dice.chance(0.5) ? ['FBC', 'UE'] : [dice.pick(['FBC', 'UE', 'GLU'])];
      // An order stays in progress just when the stay is active, the draw fails and the stay began
      // after sample.time(-1).
      const isDone = stay.status !== 'active' || dice.chance(0.7) || stay.startedAt < sample.time(-1);
      // Worked out for unfinished orders too, though not stored there, so the draws taken here do
      // not depend on isDone.
      const results = codes.flatMap(code =>
        PANELS[code]!.analytes.map(([name, unit, low, high, critical]) => {
          // With next() between 0 and 1, the factor runs from -0.5 to 1.5, so values reach half a
          // range beyond either end. For potassium, 0.99 gives 3.5 + 1.6 * 1.48 = 5.868, rounded
          // to 5.9, which is above 5.8 and so critical.
          const value = Math.round((low + (high - low) * (dice.next() * 2 - 0.5)) * 10) / 10;
          // critical has to be tested before high, since such a value is above both limits. A
          // value equal to low or high counts as normal.
          const flag = value > critical ? 'critical' : value < low ? 'low' : value > high ? 'high' : 'normal';
          return {
            testCode: code,
            testName: name,
            value,
            unit,
            flag,
            referenceRange: `${low} - ${high}`,
            verifiedByName: 'Kila Morea',
          };
        }),
      );
      return row('lab request', stay._id, {
        requestNumber: `LAB-${String(4_000 + index)}`,
        ...ofStay(stay),
        facilityId: LABORATORY_ID,
        laboratoryId: LABORATORY_ID,
        tests: codes.map(testCode => ({ testCode, testName: PANELS[testCode]!.name })),
        status: isDone ? 'completed' : 'in_progress',
        priority: dice.pick(['routine', 'routine', 'routine', 'urgent', 'stat']),
        requestingClinicianName: stay.doctorName,
        requestDate: later(stay.startedAt, 1),
        createdAt: later(stay.startedAt, 1),
        ...(isDone && {
          completedAt: hoursAfter(later(stay.startedAt, 1), 3),
          dispatchedAt: hoursAfter(later(stay.startedAt, 1), 4),
          hasCriticalResults: results.some(({ flag }) => flag === 'critical'),
          results,
        }),
      });
    });
}

/**
 * The wording of the finding also decides the result: imagingRequests calls it abnormal if it
 * contains 'fracture' or 'stones' in small letters, so rewording a sentence can change
 * resultStatus.
 */
const PICTURES: [description: string, modality: string, bodyPart: string, finding: string][] = [
  ['Chest X-ray', 'x_ray', 'Chest', 'The lungs are clear and the heart is of normal size.'],
  ['Abdominal ultrasound', 'ultrasound', 'Abdomen', 'Gallstones without inflammation of the gallbladder.'],
  ['Wrist X-ray', 'x_ray', 'Wrist', 'Undisplaced fracture of the distal radius.'],
  ['Head CT', 'ct_scan', 'Head', 'No bleeding and no mass.'],
];

/** How far a request is whose patient is still here, and one that nobody cancelled. */
const UNDER_WAY = 'requested requested scheduled in_progress reported dispatched'.split(' ');
/**
 * Includes the two reported states, so a request with a report also has its study ids;
 * 'in_progress' has pictures but no report yet.
 */
const WITH_PICTURES = ['in_progress', 'reported', 'dispatched'];

export function imagingRequests(sample: Sample): object[] {
  const dice = sample.dice('imaging');
  return recentStays(sample, 400)
    .filter(() => dice.chance(0.3))
    .map((stay, index) => {
      const [studyDescription, modality, bodyPart, findings] = dice.pick(PICTURES);
      const isHere = stay.status === 'active';
      // An active stay can be at any step of UNDER_WAY, where 'requested' stands twice to come up
      // more often. After the stay, just 'dispatched' or 'cancelled' is possible.
      const status = isHere ? dice.pick(UNDER_WAY) : dice.chance(0.9) ? 'dispatched' : 'cancelled';
      const isReported = ['reported', 'dispatched'].includes(status);
      const hasBegun = WITH_PICTURES.includes(status);
      // Groups of fields are spread in according to status, so a request that has not come that
      // far lacks the keys altogether. A scheduled one with index 13 gets day 13 % 3 = 1 at 8 + 4
      // = 12 hours and 30 minutes.
      return row('imaging request', stay._id, {
        requestNumber: `IMG-${String(2_000 + index)}`,
        ...ofStay(stay),
        studyDescription,
        modality,
        bodyPart,
        ...(bodyPart === 'Wrist' && { laterality: index % 2 ? 'left' : 'right' }),
        clinicalIndication: stay.reasonForVisit,
        priority: dice.pick([
          'routine',
          'routine',
          'routine',
          'routine',
          'routine',
          'urgent',
          'urgent',
          'stat',
        ]),
        status,
        requestingClinicianName: stay.doctorName,
        requestedAt: stay.startedAt,
        createdAt: stay.startedAt,
        ...(status === 'scheduled' && {
          scheduledAt: sample.time(index % 3, 8 + (index % 9), 30 * (index % 2)),
          schedulingLocation: modality === 'x_ray' ? 'X-ray room 1' : 'Scan room',
        }),
        ...(hasBegun && {
          performedAt: hoursAfter(stay.startedAt, 4),
          performedByName: 'Lucy Ganai',
          ...studyIdsOf(stay._id),
        }),
        ...(isReported && {
          findings,
          impression: findings,
          resultStatus: /fracture|stones/.test(findings) ? 'abnormal' : 'normal',
          reportedAt: hoursAfter(stay.startedAt, 6),
          reportedByName: 'Samuel Tau',
        }),
      });
    });
}

const TREATMENTS = [
  'Wound cleaned and dressed',
  'Nebulised salbutamol 5 mg, breathing easier afterwards',
  'Intravenous fluids: 500 ml normal saline over one hour',
  'Tepid sponging, paracetamol 1 g by mouth',
];

export function treatments(sample: Sample): object[] {
  const dice = sample.dice('treatments');
  // One to three treatments for a stay, at 2, 11 and 20 hours after its start. For a stay that has
  // just begun, these can lie ahead.
  const given = recentStays(sample, 120)
    .filter(stay => stay.type !== 'OPD')
    .flatMap(stay =>
      Array.from({ length: dice.int(1, 3) }, (_, n) =>
        row('treatment', `${stay._id} ${n}`, {
          patientId: stay.patientId,
          facilityId: stay.facilityId,
          treatmentProvided: dice.pick(TREATMENTS),
          dateTime: later(stay.startedAt, 2 + n * 9),
          officerId: stay.doctorId,
          officerName: stay.doctorName,
          createdAt: later(stay.startedAt, 2 + n * 9),
        }),
      ),
    );
  // The cast is needed because row's return type shows just the two ids, while untilNow is to go
  // by dateTime.
  return untilNow(given, each => String((each as { dateTime?: string }).dateTime));
}

export function consultationRequests(sample: Sample): object[] {
  const dice = sample.dice('consultations');
  // The draw is made for IPD stays alone, as && stops before it for the others.
  return recentStays(sample, 60)
    .filter(stay => stay.type === 'IPD' && dice.chance(0.3))
    .map((stay, index) => {
      const departmentName = dice.pick(['Surgery', 'Paediatrics', 'Intensive Care']);
      // Keyed by the stay alone, so a stay has at most one consultation. An active stay leaves it
      // pending or accepted; otherwise it is completed.
      return row('consultation request', stay._id, {
        consultationNumber: `CON-${String(100 + index)}`,
        ...ofStay(stay),
        requestingDoctorId: stay.doctorId,
        requestingDoctorName: stay.doctorName,
        departmentId: departmentNamed(departmentName)._id,
        departmentName,
        provisionalDiagnosis: stay.diagnosis,
        objectOfConsultation: ['opinion'],
        clinicalNotes: 'Please advise on further treatment.',
        urgency: dice.pick(['routine', 'urgent']),
        status: stay.status === 'active' ? dice.pick(['pending', 'accepted']) : 'completed',
        createdAt: hoursAfter(stay.startedAt, 12),
      });
    });
}
