/*
 * Makes what is recorded around a stay: measurements, laboratory results, orders and tasks. The
 * functions read encounters, patients and staff through `sample.rows` and change none of them, so
 * a row made here is tied to its source only by copied ids. Readings, results and orders start
 * from stays of a limited past, whereas tasks look only at stays that are still active. Each
 * exported function draws from dice under its own name, and within it the order of the draws
 * decides which number lands in which field.
 */
import { type Sample, sampleId } from '../kit/sample';
import { childWeights, doseByWeight, isDosedAsChild, usualWeight } from './childDoses';
import type { Encounter } from './encounters';
import { type Patient, yearsOf } from './patients';
import { earlierToday, untilNow } from './soFar';

/** A measurement; `kind` is the last part of its path, e.g. heart-rate. */
export interface Reading {
  _id: string;
  patientId: string;
  kind: string;
  recordedAt: string;
  facilityId: string;
  /**
   * Takes in `value`, `unit` and the fields of one kind, such as `systolic` and `diastolic`, so
   * that no type per kind is needed.
   */
  [more: string]: unknown;
}

/**
 * The times are compared as text, which gives the right order only while both sides are written in
 * the same ISO format.
 */
const recentStays = (sample: Sample) =>
  sample.rows<Encounter>('ehr/encounters').filter(each => each.startedAt > sample.time(-200));

const HOUR = 3_600_000;

/** When a stay was measured: once on a visit, every eight hours in a ward, up to this morning. */
function roundsOf(stay: Encounter, now: number): number[] {
  // The first measurement falls one hour after arrival, or five minutes ago if that hour is not
  // over, but never before arrival. Who came three hours ago was measured two hours ago, who came
  // ten minutes ago was measured five minutes ago, and who came two minutes ago was measured on
  // arrival. This looks at the real clock, not at `now`, which may stand at this morning.
  const began = Date.parse(stay.startedAt);
  // Who has just come was measured on the way in.
  const start = Math.min(began + HOUR, Math.max(began, Date.now() - 5 * 60_000));
  if (stay.type !== 'IPD' || stay.status !== 'active') return [start];
  const rounds = [start];
  // Adds a round only if it lies strictly before `now`. With a start at 02:00 yesterday and `now`
  // at 09:00 today the rounds are 02:00, 10:00, 18:00 and 02:00; the next, at 10:00, is too late.
  // The start itself stays even when it is later than `now`, so the list is never empty.
  while (rounds.at(-1)! + 8 * HOUR < now) rounds.push(rounds.at(-1)! + 8 * HOUR);
  // Twelve rounds are the last four days. In a longer stay the first entry is then no longer the
  // arrival but the oldest round kept.
  return rounds.slice(-12);
}

export function readings(sample: Sample): Reading[] {
  const dice = sample.dice('readings');
  const patients = new Map(sample.rows<Patient>('ehr/patients').map(each => [each._id, each]));
  // Ward rounds end at nine today, or at the present moment if it is earlier, so that no later
  // round is dated ahead.
  const thisMorning = Math.min(Date.now(), Date.parse(sample.time(0, 9)));
  const rows: Reading[] = [];
  for (const stay of recentStays(sample)) {
    const patient = patients.get(stay.patientId)!;
    const years = yearsOf(patient);
    // Years missing to sixteen, and zero from then on. It shifts the adult figures below: at six
    // years it is 10, which takes 20 from the systolic pressure and adds 25 to the heart rate.
    const young = Math.max(0, 16 - years);
    // A condition that is not listed counts as 0 and leaves the figures as drawn.
    const worse = { critical: 2, warning: 1 }[patient.condition] ?? 0;
    const rounds = roundsOf(stay, thisMorning);
    for (const round of rounds) {
      const recordedAt = new Date(round).toISOString();
      const add = (kind: string, unit: string, value: unknown, fields: object) => {
        // The id is the position in `rows`, so a row added or left out earlier changes the ids of
        // all that follow.
        const _id = sampleId('reading', rows.length);
        const place = { patientId: stay.patientId, encounterId: stay._id, facilityId: stay.facilityId };
        rows.push({
          _id,
          id: _id,
          kind,
          value,
          unit,
          recordedAt,
          createdAt: recordedAt,
          ...place,
          ...fields,
        });
      };
      // For a critical child of six a draw of 120 gives 120 - 20 + 36 = 136.
      const systolic = Math.round(dice.int(108, 138) - young * 2) + worse * 18;
      const diastolic = Math.round(dice.int(66, 88) - young) + worse * 8;
      add('blood-pressure', 'mmHg', `${systolic}/${diastolic}`, { systolic, diastolic });
      const rate = Math.round(dice.int(62, 92) + young * 2.5) + worse * 22;
      add('heart-rate', 'bpm', rate, { rate });
      // Multiplying by ten before rounding and dividing after it keeps one decimal.
      const temperature = Math.round((36.3 + dice.next() * 0.9 + worse * 0.9) * 10) / 10;
      add('temperature', 'C', temperature, { temperature });
      const saturation = dice.int(95, 99) - worse * 4;
      add('oxygen-saturation', '%', saturation, { saturation });
      const breaths = Math.round(dice.int(13, 19) + young * 0.8) + worse * 5;
      // Breaths are stored under `rate`, as heartbeats are; only `kind` tells the two apart.
      add('respiratory-rate', 'breaths/min', breaths, { rate: breaths });
      // The level is drawn in each round but written only above 108: a draw of 0.5 gives 115 and a
      // row, one of 0.3 gives 102 and none. The draw comes before the test, so later figures do
      // not depend on its outcome.
      const level = Math.round(83 + dice.next() * 63);
      if (level > 108) add('glucose', 'mg/dL', level, { level, testType: 'random' });
      // Infants have a growth log, from their weight at birth on.
      if (round !== rounds[0] || years < 1) continue;
      // Reached once per stay, in its first kept round. Under sixteen both figures follow from the
      // age without a draw: six years give 3 + 5 + 12 = 20 kg and 52 + 25 + 33 = 110 cm.
      const weight = Math.round(years < 16 ? usualWeight(years) : dice.int(48, 92));
      const height = Math.round(years < 16 ? 52 + 25 * Math.min(1, years) + years * 5.5 : dice.int(150, 184));
      add('weight', 'kg', weight, { weight });
      add('height', 'cm', height, { height });
    }
  }
  return rows;
}

type Test = [name: string, unit: string, low: number, high: number];
/**
 * The limits are those of adults, and each name must be unique, because it is part of the id of a
 * result.
 */
const TESTS: Test[] = [
  ['Haemoglobin', 'g/dL', 11.5, 16.5],
  ['White blood cells', 'x10^9/L', 4, 11],
  ['Platelets', 'x10^9/L', 150, 400],
  ['Sodium', 'mmol/L', 135, 145],
  ['Potassium', 'mmol/L', 3.5, 5.1],
  ['Creatinine', 'µmol/L', 60, 110],
];

export function labResults(sample: Sample): object[] {
  const dice = sample.dice('results');
  // Childhood ends at 18 here but at 16 for doses, so a patient of 17 gets adult medicines and
  // still no flag on a result.
  const children = new Set(
    sample.rows<Patient>('ehr/patients').flatMap(each => (yearsOf(each) < 18 ? [each._id] : [])),
  );
  // Every recent inpatient stay has results; the dice are asked only about the others.
  const results = recentStays(sample)
    .filter(stay => stay.type === 'IPD' || dice.chance(0.3))
    .flatMap(stay =>
      TESTS.map(([name, unit, low, high]) => {
        // Stretches the draw to a quarter of the range beyond either limit, so that some values
        // fall outside. For sodium, 135 to 145, a draw of 0 gives 132.5, 0.5 gives 140, and values
        // near 1 approach 147.5.
        const value = Math.round((low + (high - low) * (dice.next() * 1.5 - 0.25)) * 10) / 10;
        // Judged after rounding, so the flag agrees with the value shown; a value equal to a limit
        // is normal.
        const flag = value < low ? 'low' : value > high ? 'high' : 'normal';
        // For a stay that began less than five hours ago this lies in the future, which is why the
        // finished list goes through `untilNow` with this time.
        const resultedAt = new Date(Date.parse(stay.startedAt) + 5 * 3_600_000).toISOString();
        const _id = sampleId('result', `${stay._id} ${name}`);
        const place = { patientId: stay.patientId, encounterId: stay._id, facilityId: stay.facilityId };
        // As the laboratory reports it: an adult's range judges no child.
        const range = children.has(stay.patientId)
          ? { referenceRange: `${low} - ${high} (adults)`, unit }
          : { referenceRange: `${low} - ${high}`, unit, flag };
        const by = { orderedBy: stay.doctorName, status: 'completed' };
        return {
          _id,
          id: _id,
          testName: name,
          value,
          ...range,
          ...by,
          ...place,
          resultedAt,
          createdAt: resultedAt,
        };
      }),
    );
  return untilNow(results, each => each.resultedAt);
}

const MEDICINES: [name: string, dose: string, frequency: string, route: string][] = [
  ['Amoxicillin', '500 mg', 'three times a day', 'oral'],
  ['Paracetamol', '1 g', 'four times a day', 'oral'],
  ['Ceftriaxone', '1 g', 'once a day', 'intravenous'],
  ['Artemether-lumefantrine', '80/480 mg', 'twice a day', 'oral'],
  ['Amlodipine', '5 mg', 'once a day', 'oral'],
  ['Metformin', '500 mg', 'twice a day', 'oral'],
];
/**
 * The same positions as in `MEDICINES`, so that `orders` can unpack either list alike, but the
 * dose is worked out from the weight and the strength of the syrup follows as a fifth entry.
 */
const FOR_CHILDREN: [
  name: string,
  mgFor: (kilograms: number) => number,
  frequency: string,
  route: string,
  syrup: string,
][] = [
  ['Amoxicillin', kilograms => doseByWeight(25, kilograms), 'three times a day', 'oral', '125 mg/5 mL'],
  ['Paracetamol', kilograms => doseByWeight(10, kilograms), 'four times a day', 'oral', '120 mg/5 mL'],
  ['Zinc sulfate', kilograms => (kilograms < 7 ? 10 : 20), 'once a day', 'oral', '10 mg/5 mL'],
];
const EXAMINATIONS = ['Chest X-ray', 'Abdominal ultrasound', 'Wrist X-ray', 'Head CT'];

/** What doctors ordered: medicines, laboratory tests and pictures. */
export function orders(sample: Sample): object[] {
  const dice = sample.dice('orders');
  const patients = new Map(sample.rows<Patient>('ehr/patients').map(each => [each._id, each]));
  const weightOf = childWeights(sample);
  // Shared by all stays and raised only when a medication row is built, so the prescriptions are
  // numbered from RX-50000 without gaps.
  let number = 50_000;
  return recentStays(sample).flatMap(stay => {
    const patient = patients.get(stay.patientId)!;
    const isChild = isDosedAsChild(patient);
    const count = stay.status === 'active' ? dice.int(1, 4) : 1;
    return Array.from({ length: count }, (_, n) => {
      // Medication stands twice in the list, which makes it two chances in four.
      const kind = dice.pick(['medication', 'medication', 'laboratory', 'imaging'] as const);
      // A medicine is picked even for a laboratory or imaging order. For an adult `syrup` is
      // undefined, and neither strength nor form is added.
      const [name, amount, frequency, route, syrup] = dice.pick<
        (typeof MEDICINES | typeof FOR_CHILDREN)[number]
      >(isChild ? FOR_CHILDREN : MEDICINES);
      // Text is a fixed adult dose, a function needs the weight. A child of six without a weight
      // from birth counts as 0.9 * 20 = 18 kg, so amoxicillin comes to 25 * 18 = 450 mg.
      const dose = typeof amount === 'string' ? amount : `${amount(weightOf(patient))} mg`;
      // All three variants are built before `kind` selects one, so the draw for imaging takes
      // place for every order.
      const details = {
        medication: {
          name,
          medicationName: name,
          dose,
          dosage: dose,
          frequency,
          route,
          ...(syrup && { strength: syrup, form: 'suspension' }),
          signatureType: 'electronic',
          signedBy: stay.doctorName,
          signedAt: stay.startedAt,
        },
        laboratory: { name: 'Full blood count' },
        imaging: { name: dice.pick(EXAMINATIONS) },
      }[kind];
      const _id = sampleId('order', `${stay._id} ${n}`);
      // Only a pending medication counts as not dispensed, so the status must be known before the
      // row is built.
      const status = stay.status === 'active' ? dice.pick(['active', 'active', 'pending']) : 'completed';
      return {
        _id,
        id: _id,
        kind,
        ...details,
        status,
        ...(kind === 'medication' && { isDispensed: status !== 'pending', orderNumber: `RX-${number++}` }),
        priority: dice.chance(0.15) ? 'urgent' : 'routine',
        patientId: stay.patientId,
        encounterId: stay._id,
        doctorId: stay.doctorId,
        doctorName: stay.doctorName,
        facilityId: stay.facilityId,
        createdAt: stay.startedAt,
      };
    });
  });
}

const TASKS = [
  'Take vital signs',
  'Change the dressing',
  'Collect a blood sample',
  'Give the evening medicines',
  'Prepare the discharge papers',
  'Explain the diet to the family',
];

export function tasks(sample: Sample): object[] {
  const dice = sample.dice('tasks');
  const names = new Map(sample.rows<Patient>('ehr/patients').map(each => [each._id, each.fullName]));
  const nurses = sample.rows<{ role: string; userId: string; name: string }>('ehr/staff');
  // Takes the exact role only; `nurses` above still holds the whole staff.
  const ours = nurses.filter(each => each.role === 'Nurse');
  const inWards = sample
    .rows<Encounter>('ehr/encounters')
    .filter(each => each.status === 'active' && each.type === 'IPD')
    .map(stay => {
      const nurse = dice.pick(ours);
      const hour = dice.int(7, 20);
      const _id = sampleId('task', stay._id);
      // Work planned for 7, 8 or 9 is shown as done whatever the time is now. If its end at half
      // past is still to come, `isAhead` sends its times through `earlierToday`, since finished
      // work cannot lie in the future.
      const isDone = hour < 10;
      const isAhead = isDone && Date.parse(sample.time(0, hour, 30)) > Date.now();
      const at = (minute: number) => {
        const planned = sample.time(0, hour, minute);
        return isAhead ? earlierToday(planned) : planned;
      };
      return {
        _id,
        id: _id,
        type: 'task',
        title: dice.pick(TASKS),
        description: `${stay.ward ?? stay.department}, ${stay.bedNumber ?? 'no bed yet'}`,
        priority: dice.pick(['low', 'normal', 'normal', 'high']),
        status: isDone ? 'completed' : 'pending',
        startTime: at(0),
        endTime: at(30),
        dueAt: at(30),
        patientId: stay.patientId,
        patientName: names.get(stay.patientId),
        doctorId: stay.doctorId,
        assignedTo: nurse.userId,
        assignedToName: nurse.name,
        facilityId: stay.facilityId,
        createdAt: sample.time(-1, 18),
      };
    });
  return [...inWards, ...deskTasks(sample, names)];
}

const DESK_TASKS: [title: string, description: string, hour: number][] = [
  [
    'Confirm insurance',
    'The policy number on the card cannot be read; ask for the letter of the insurer.',
    9,
  ],
  ['Call back about an appointment', 'Wants to move the follow-up to next week.', 11],
  ['Prepare the discharge letter', 'The family comes for it after lunch.', 13],
  ['Find the old paper record', 'Archive, second room; the doctor asks for the operation notes.', 15],
];

/** What the front desk and the administrator have to do today. */
function deskTasks(sample: Sample, names: ReadonlyMap<string, string>): object[] {
  const stays = sample.rows<Encounter>('ehr/encounters').filter(each => each.status === 'active');
  return ['frontdesk', 'admin'].flatMap(username =>
    DESK_TASKS.flatMap(([title, description, hour], index) => {
      // Takes the active stays 0, 3, 6 and 9, the same for both users. With only five active stays
      // the last two tasks are left out.
      const stay = stays[index * 3];
      if (!stay) return [];
      const _id = sampleId('task', `${username} ${index}`);
      return {
        _id,
        id: _id,
        type: 'front_desk',
        title,
        description,
        priority: 'normal',
        status: 'pending',
        startTime: sample.time(0, hour),
        endTime: sample.time(0, hour, 30),
        dueAt: sample.time(0, hour, 30),
        patientId: stay.patientId,
        patientName: names.get(stay.patientId),
        assignedTo: sampleId('ehr user', username),
        facilityId: stay.facilityId,
        createdAt: sample.time(-1, 16),
      };
    }),
  );
}
