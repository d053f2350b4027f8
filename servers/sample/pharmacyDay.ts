/*
 * Builds a working day of the pharmacy: the orders in their various states, what was handed out,
 * what is still owed and what is planned. pharmacyOrders comes first in the flow, since it makes
 * orders from patients, doctors and two medicine tables; dispensings and owings then read orders
 * back from the rows of the sample and derive their records from status, quantities and
 * totalDispensed. The orders have to be among those rows by then, or both return nothing. A few
 * prescriptions, named by state and position such as 'confirmed 5', are set up on purpose as cases
 * the pharmacist must notice.
 */
import { type Sample, sampleId } from '../kit/sample';
import { isDosedAsChild } from './childDoses';
import type { Encounter } from './encounters';
import { harbour, pharmacy, waterfront } from './facilities';
import { type Patient, whoLived, yearsOf } from './patients';
import { type StockBatch, sampleCode } from './pharmacyStock';
import { soFar } from './soFar';
import { doctorsOf } from './staff';

/** name | strength | form | dose | unit | route | frequency | days | quantity */
const MEDICINES = `
Paracetamol|500 mg|tablet|1|g|oral|every_6_hours|5|40
Amoxicillin|500 mg|capsule|500|mg|oral|three_times_daily|7|21
Metronidazole|400 mg|tablet|400|mg|oral|three_times_daily|7|21
Omeprazole|20 mg|capsule|20|mg|oral|once_daily|14|14
Amlodipine|5 mg|tablet|5|mg|oral|once_daily|30|30
Metformin|500 mg|tablet|500|mg|oral|twice_daily|30|60
Enalapril|10 mg|tablet|10|mg|oral|once_daily|30|30
Ibuprofen|400 mg|tablet|400|mg|oral|three_times_daily|5|15
Doxycycline|100 mg|capsule|100|mg|oral|twice_daily|7|14
Morphine|10 mg|tablet|10|mg|oral|every_12_hours|5|10
Furosemide|40 mg|tablet|40|mg|oral|once_daily|28|28
Albendazole|400 mg|tablet|400|mg|oral|stat|1|1`;
/**
 * Same columns as MEDICINES. The quantity of 1 for the suspensions counts bottles, which also
 * keeps these orders out of the half-dispensed ones and the owings, where more than 5 is needed.
 */
const FOR_CHILDREN = `
Amoxicillin|125 mg/5 mL|suspension|125|mg|oral|three_times_daily|5|1
Paracetamol|120 mg/5 mL|suspension|120|mg|oral|every_6_hours|3|1
Albendazole|200 mg|tablet|200|mg|oral|stat|1|1`;

/**
 * The trim drops the line break with which each table opens; without it row 0 would be empty and
 * the fixed positions below would be off by one. Cells stay text, so numbers are converted where
 * they are used.
 */
const rowsOf = (text: string) =>
  text
    .trim()
    .split('\n')
    .map(line => line.split('|'));
const [forAdults = [], forChildren = []] = [MEDICINES, FOR_CHILDREN].map(rowsOf);

/** How the day's prescriptions stand: state, how many, and what is special about them. */
const STATES: readonly [status: string, count: number][] = [
  ['pending', 18],
  ['confirmed', 14],
  ['on-hold', 2],
  ['stock_unavailable', 3],
  ['returned', 3],
  ['dispensed', 12],
  ['collected', 8],
];

/** People who are at home: the charts of those in the wards stay as their own stays made them. */
function atHome(sample: Sample): Patient[] {
  const stays = sample.rows<Encounter>('ehr/encounters').filter(each => each.status === 'active');
  // Gathers the patients with an active stay, so that leaving them out is one quick lookup for
  // each person.
  const here = new Set(stays.map(each => each.patientId));
  return sample
    .rows<Patient>('ehr/patients')
    .filter(each => each.facilityId === harbour._id && !each.isDeceased && !here.has(each._id))
    .slice(-90);
}

/** Amoxicillin for somebody who must not have it: found by decision support, or overridden by the prescriber. */
const AGAINST_ALLERGY = ['pending 3', 'confirmed 2'];
/** Coded as another strength than was written: the pharmacist must not hand it out. */
const WRONG_CODE = 'confirmed 6';
/**
 * Positions in MEDICINES, counted from 0. They hold for the table of adults only: in FOR_CHILDREN
 * position 1 is paracetamol. Moving a line in MEDICINES means changing these numbers.
 */
const AMOXICILLIN = 1;
const AMLODIPINE = 4;
/** Nobody hands it out without a witness. */
const WITNESSED = 'confirmed 5';
const MORPHINE = 9;

/**
 * Names the fields that other code reads with a type; the remaining ones fall under the index
 * signature as unknown, which is why owings converts totalDispensed with Number.
 */
export interface SampleOrder {
  _id: string;
  orderNumber: string;
  medicationName: string;
  status: string;
  patientId: string;
  drugCode: string;
  quantityPrescribed: number;
  createdAt: string;
  [more: string]: unknown;
}

/** What the pharmacy has before it today; each prescription is one to three orders. */
export function pharmacyOrders(sample: Sample): SampleOrder[] {
  const patients = atHome(sample);
  // Leaves out the user 'doctor', so none of these prescriptions is written in that account's
  // name.
  const doctors = doctorsOf(sample, harbour._id).filter(
    each => each.userId !== sampleId('ehr user', 'doctor'),
  );
  if (patients.length === 0 || doctors.length === 0) return [];
  const adults = patients.filter(each => !isDosedAsChild(each));
  // Taken from the adults, because the position of amoxicillin used for these cases is that of the
  // adult table.
  const allergic = adults.filter(each => each.allergies.includes('Penicillin'));
  const dice = sample.dice('pharmacy day');
  const now = Date.now();
  let number = 20_900;
  // Writes the counts out as single prescriptions, 60 in all. nth counts within a state and at,
  // below, over the whole day: pending takes 0 to 17, so 'confirmed 5' is prescription 23.
  const prescriptions = STATES.flatMap(([status, count]) =>
    Array.from({ length: count }, (_, nth) => ({ status, nth })),
  );
  return prescriptions.flatMap(({ status, nth }, at) => {
    const place = `${status} ${nth}`;
    const isAgainstAllergy = AGAINST_ALLERGY.includes(place) && allergic.length > 0;
    // The wrong code and the witnessed medicine exist in the adult table alone, so these two
    // prescriptions choose among adults.
    const own = place === WRONG_CODE || place === WITNESSED ? adults : patients;
    // Steps of seven scatter the prescriptions over the list. With the full 90 people the 60
    // prescriptions meet 60 different ones, since 7 and 90 have no common factor.
    const next = own[(at * 7) % own.length]!;
    // The doses of children are too much for the smallest, and too little for the big ones.
    const isFit = !isDosedAsChild(next) || (yearsOf(next) >= 2 && yearsOf(next) < 12);
    // A child under 2, or one of 12 or more still dosed as a child, gives way to an adult. Without
    // any adult the index is not a number, nothing is found and the child stays.
    const anybody = isFit ? next : (adults[at % adults.length] ?? next);
    const patient = isAgainstAllergy ? allergic[nth % allergic.length]! : anybody;
    const usual = isDosedAsChild(patient) ? forChildren : forAdults;
    const doctor = dice.pick(doctors);
    const waited = status === 'pending' ? dice.int(2, 45) : dice.int(5, 70);
    // Waiting and confirmed prescriptions are counted back from now, so their waiting time looks
    // right at whatever hour the sample is made. The others get a time between 7 and 11 o'clock,
    // passed through soFar.
    const createdAt =
      status === 'pending' || status === 'confirmed'
        ? new Date(now - waited * 60_000).toISOString()
        : soFar(sample.time(0, dice.int(7, 11), dice.int(0, 59)));
    // Drawn even where a special case below replaces it, so such a case uses up the same draws of
    // the dice to this point as an ordinary one.
    const drawn = dice.int(0, usual.length - 1);
    const isMiscoded = place === WRONG_CODE && usual === forAdults;
    const isWitnessed = place === WITNESSED && usual === forAdults;
    const first = isAgainstAllergy ? AMOXICILLIN : isMiscoded ? AMLODIPINE : isWitnessed ? MORPHINE : drawn;
    // Further medicines lie five rows on, wrapping at the end: from amoxicillin at 1 come
    // enalapril at 6 and albendazole at 11. The length of the table caps the number of medicines.
    const lines = Array.from(
      { length: Math.min(usual.length, dice.pick([1, 1, 2, 3])) },
      (_, step) => usual[(first + step * 5) % usual.length]!,
    );
    // Counted once for each prescription, so its orders share the number and differ in _id.
    const orderNumber = `RX-${number++}`;
    const priority = dice.chance(0.12) ? 'urgent' : 'routine';
    // The Set drops a row that was chosen twice. Steps of five do not repeat within three picks in
    // tables of 12 or 3 rows, but they would in one of 5 or 10.
    return [...new Set(lines)].map(
      ([name = '', strength = '', form = '', dosage, dosageUnit, route, frequency, days, quantity], line) => {
        const _id = sampleId('pharmacy order', `${at} ${line}`);
        // The first order of confirmed prescriptions 1, 5, 9 and 13 was handed out in part, if it
        // is for more than 5. Of 21 capsules 10 are given, and owings later finds 11 still owed.
        const isHalf = status === 'confirmed' && nth % 4 === 1 && line === 0 && Number(quantity) > 5;
        // Special fields are spread in only for the state they belong to. For the miscoded case
        // the code is made for 10 mg while strength and name keep the 5 mg of the table, and just
        // on the first order, so the two contradict each other there. The prescriptionId is what
        // the later builders look for to recognise these orders.
        return {
          _id,
          id: _id,
          kind: 'medication',
          orderType: 'Rx',
          orderNumber,
          prescriptionId: `day ${at}`,
          name: `${name} ${strength}`,
          medicationName: `${name} ${strength}`,
          genericName: name,
          strength,
          dosageForm: form,
          dosage,
          dosageUnit,
          route,
          frequency,
          duration: Number(days),
          durationUnit: 'days',
          drugCode: sampleCode(name, isMiscoded && line === 0 ? '10 mg' : strength, form),
          quantityPrescribed: Number(quantity),
          ...(isHalf && { totalDispensed: Math.floor(Number(quantity) / 2) }),
          status,
          isDispensed: ['dispensed', 'collected'].includes(status),
          priority,
          department: dice.pick(['OPD', 'OPD', 'OPD', 'ED']),
          ...(status === 'returned' && { returnReason: 'Dose is not readable', returnedAt: createdAt }),
          ...(status === 'stock_unavailable' && {
            stockAvailability: { available: false, quantityOnHand: 0 },
          }),
          ...(isAgainstAllergy &&
            status === 'confirmed' &&
            line === 0 && { allergyOverrideReason: 'Rash only, as a child. Taken since without trouble.' }),
          patientId: patient._id,
          doctorId: doctor.userId,
          doctorName: doctor.name,
          facilityId: harbour._id,
          targetPharmacyId: pharmacy._id,
          ...(nth === 4 &&
            status === 'pending' && { referralStatus: 'pending', ...referredTo(pharmacy._id, sample) }),
          prescribedAt: createdAt,
          createdAt,
          updatedAt: createdAt,
        } as SampleOrder;
      },
    );
  });
}

/**
 * A constant below its use: pharmacyOrders can call it because that happens after the module has
 * loaded. Calling pharmacyOrders while the module is still loading would throw.
 */
const referredTo = (targetPharmacyId: string, sample: Sample) => ({
  targetPharmacyId,
  referringFacilityId: waterfront._id,
  referringFacilityName: waterfront.name,
  referringFacilityLocation: 'Port Moresby',
  referralNumber: 'REF-2041',
  referralReason: 'out_of_stock',
  referralUrgency: 'same_day',
  referralPickupPreference: 'patient_collect',
  referralPatientNotified: true,
  referralSharedAllergiesAndMeds: true,
  acknowledgementTargetMinutes: 60,
  referredAt: soFar(sample.time(0, 8)),
});

/** What was handed out lately: a few people have not come for it yet. */
export function dispensings(sample: Sample): object[] {
  const dice = sample.dice('dispensings');
  const patients = new Map(sample.rows<Patient>('ehr/patients').map(each => [each._id, each]));
  const orders = sample
    .rows<SampleOrder>('ehr/orders')
    .filter(each => each.prescriptionId && each.isDispensed);
  const stock = sample
    .rows<StockBatch>('ehr/pharmacy-stock')
    .filter(each => each.facilityId === pharmacy._id);
  // One batch for each code: a later batch with the same code replaces an earlier one, so the
  // order of the stock rows decides which is handed out.
  const batches = new Map(stock.map(batch => [batch.drugCode, batch]));
  const pharmacist = { dispensedBy: sampleId('ehr user', 'pharmacist'), dispensedByName: 'Joseph Mek' };
  // People whose id is not found become an empty list and vanish in the flattening, so whoLived
  // gets real patients to choose from.
  const known = orders.flatMap(({ patientId }) => patients.get(patientId) ?? []);
  // Repeats today's handed-out orders as a pattern for the past: six rounds, dated 0, 4, 8, 12, 16
  // and 20 days back. Ten orders thus give 60 dispensings.
  const earlier = Array.from({ length: 6 }, (_, before) =>
    orders.map(order => ({ order, before: before * 4 })),
  );
  return earlier.flat().map(({ order, before }, at) => {
    const _id = sampleId('dispensing', at);
    // Handed out 25 minutes after the order was written, but never later than now, for orders
    // younger than that.
    const today = new Date(Math.min(Date.now(), Date.parse(order.createdAt) + 25 * 60_000));
    const dispensedAt =
      before === 0 ? today.toISOString() : sample.time(-before, dice.int(8, 16), dice.int(0, 59));
    const now = patients.get(order.patientId);
    const patient = now && whoLived(known, now, dispensedAt);
    // The last one of a medicine is recalled, where there is a recall.
    const { batchNumber, expiryDate } = batches.get(order.drugCode) ?? {};
    // In today's round the state of the order decides, so that order and dispensing agree; in
    // earlier rounds a few are left waiting by chance.
    const isWaiting = before === 0 ? order.status === 'dispensed' : dice.chance(0.06);
    // Only today's round refers to a real order. Earlier ones have no orderId and numbers counted
    // from 19,000, which stay below the 20,900 where pharmacyOrders starts for up to 1,900
    // dispensings. Somebody who has not come since an earlier round was notified the day after:
    // handed out 4 days ago, notified 3 days ago.
    return {
      _id,
      id: _id,
      dispensingId: _id,
      dispensingNumber: `DSP-${5000 + at}`,
      orderId: before === 0 ? order._id : undefined,
      orderNumber: before === 0 ? order.orderNumber : `RX-${19_000 + at}`,
      patientId: patient?._id,
      patientName: patient?.fullName,
      drugName: order.medicationName,
      drugCode: order.drugCode,
      quantityDispensed: order.quantityPrescribed,
      unit: order.dosageForm,
      ...(batchNumber && {
        batchAllocations: [{ batchNumber, expiryDate, quantity: order.quantityPrescribed }],
      }),
      ...pharmacist,
      dispensedAt,
      createdAt: dispensedAt,
      status: isWaiting ? 'dispensed' : 'collected',
      ...(!isWaiting && { collectedAt: dispensedAt }),
      ...(isWaiting && before > 3 && { notifiedAt: sample.time(-before + 1, 9), notificationCount: 1 }),
      facilityId: pharmacy._id,
    };
  });
}

/** What patients are still owed, and what became of earlier owings. */
export function owings(sample: Sample): object[] {
  const patients = new Map(sample.rows<Patient>('ehr/patients').map(each => [each._id, each]));
  // Looks at quantities above 5, the same limit that pharmacyOrders uses for handing out a part.
  const orders = sample
    .rows<SampleOrder>('ehr/orders')
    .filter(each => each.prescriptionId && each.quantityPrescribed > 5);
  const open = orders.filter(each => each.totalDispensed);
  const past = orders.filter(each => each.status === 'collected').slice(0, 5);
  // Open owings come first, and the position runs on through the past ones. How many are open
  // therefore shifts which of the past ones are written off and on which day they were made.
  return [...open, ...past].map((order, at) => {
    const _id = sampleId('owing', order._id);
    // Works by identity, as both lists were filtered from the same array of orders.
    const isOpen = open.includes(order);
    // What is open is the prescribed quantity less what was given, for example 30 - 15 = 15. A
    // past owing has no such record and is taken as half, rounded up, so 21 gives 11.
    return {
      _id,
      id: _id,
      orderId: order._id,
      orderNumber: order.orderNumber,
      patientId: order.patientId,
      patientName: patients.get(order.patientId)?.fullName,
      medicationName: order.medicationName,
      quantityOwed: isOpen
        ? order.quantityPrescribed - Number(order.totalDispensed)
        : Math.ceil(order.quantityPrescribed / 2),
      unit: order.dosageForm,
      status: isOpen ? 'open' : at % 3 === 0 ? 'written-off' : 'fulfilled',
      ...(!isOpen && at % 3 === 0 && { writeOffReason: 'The patient has moved away' }),
      facilityId: pharmacy._id,
      createdAt: isOpen ? order.createdAt : sample.time(-3 - at, 10),
    };
  });
}

/**
 * The day counts from today, negative for the past, and minutes is the length of the event rather
 * than a time on the clock.
 */
const PLANNED: readonly [
  type: string,
  title: string,
  day: number,
  hour: number,
  minutes: number,
  location: string,
][] = [
  ['delivery', 'Delivery of the Area Medical Store', 0, 10, 60, 'Loading bay'],
  ['cd_count', 'Count the safe', 0, 12, 30, 'Safe'],
  ['team_meeting', 'Handover to the evening', 0, 15, 30, 'Dispensary'],
  ['stock_take', 'Stock take, shelves A to F', 1, 8, 180, 'Store'],
  ['training', 'New insulin pens', 2, 14, 60, 'Meeting room'],
  ['delivery', 'Cold chain delivery', 3, 9, 60, 'Loading bay'],
  ['team_meeting', 'Medicines committee', 6, 13, 90, 'Harbour General Hospital'],
  ['stock_take', 'Stock take, shelves G to L', -2, 8, 180, 'Store'],
];

/** What the pharmacy has planned around today. */
export const pharmacyEvents = (sample: Sample): object[] =>
  PLANNED.map(([type, title, day, hour, minutes, location], at) => {
    const _id = sampleId('pharmacy event', at);
    // The length goes in as the minute of the starting hour, so sample.time has to carry 60 and
    // more into hours: 8 o'clock with 180 ends at 11. The state depends on the day alone, so an
    // event of this morning is still pending in the evening. Created three days ago is early
    // enough as long as no event lies further back than that; the earliest is at -2.
    return {
      _id,
      id: _id,
      type,
      title,
      location,
      status: day < 0 ? 'completed' : 'pending',
      startTime: sample.time(day, hour),
      endTime: sample.time(day, hour, minutes),
      assignedToName: at % 2 === 0 ? 'Joseph Mek' : 'Miriam Haro',
      facilityId: pharmacy._id,
      createdAt: sample.time(-3, 9),
    };
  });
