/*
 * Turns small text tables into medicine orders for patients in bed, and those orders into a record
 * of given doses. The tables are split once, when the module loads; wardMedicines then takes a few
 * rows for each stay, from the table that fits the patient, and makes an order of each row.
 * medicationAdministrations reads the orders back from 'ehr/orders', so they must be in the sample
 * before it runs. notTwice compares two lists of orders and drops a medicine that a patient has
 * already.
 */
import { type Sample, sampleId } from '../kit/sample';
import { doseTimes } from '../shared/doseTimes';
import { childWeights, doseByWeight, infantWeights, isDosedAsChild } from './childDoses';
import type { Encounter } from './encounters';
import type { Patient } from './patients';
import type { StaffMember } from './staff';

/** name | brand | strength | form | dose | unit | route | frequency | what the nurse has to know */
const MEDICINES = `
paracetamol|Panadol|500 mg|tablet|1|g|oral|every_6_hours|
ceftriaxone|Rocephin|1 g|injection|1|g|intravenous|once_daily|Over 5 minutes
omeprazole|Losec|20 mg|capsule|20|mg|oral|once_daily|Before food
amlodipine|Norvasc|5 mg|tablet|5|mg|oral|once_daily|
metformin|Glucophage|500 mg|tablet|500|mg|oral|twice_daily|With food
furosemide|Lasix|10 mg/mL|injection|40|mg|intravenous|every_8_hours|Check blood pressure first
doxycycline|Vibramycin|100 mg|capsule|100|mg|oral|every_12_hours|With a full glass of water
metronidazole|Flagyl|5 mg/mL|infusion|500|mg|intravenous|every_8_hours|
enoxaparin|Clexane|40 mg in 0.4 mL|injection|40|mg|subcutaneous|once_daily|
gentamicin||40 mg/mL|injection|240|mg|intravenous|once_daily|
artesunate||60 mg|injection|120|mg|intravenous|every_12_hours|
hydrocortisone|Solu-Cortef|100 mg|injection|100|mg|intravenous|every_6_hours|
flucloxacillin|Flopen|500 mg|capsule|500|mg|oral|four_times_daily|On an empty stomach
salbutamol|Ventolin|5 mg|nebuliser solution|5|mg|inhalation|every_4_hours|`;
/**
 * A unit with "per kg" makes the amount a rate to be multiplied by weight; the plain "mg" of
 * salbutamol and zinc is a fixed dose whatever the child weighs.
 */
const FOR_CHILDREN = `
paracetamol|Panadol|120 mg in 5 mL|suspension|10|mg per kg|oral|every_6_hours|
amoxicillin|Amoxil|125 mg in 5 mL|suspension|25|mg per kg|oral|every_8_hours|
ceftriaxone|Rocephin|250 mg|injection|50|mg per kg|intravenous|once_daily|Over 5 minutes
salbutamol|Ventolin|2.5 mg|nebuliser solution|2.5|mg|inhalation|every_4_hours|
zinc sulfate||20 mg|tablet|20|mg|oral|once_daily|In clean water`;
const FOR_BABIES = `
ampicillin||500 mg|injection|50|mg per kg|intravenous|every_12_hours|Over 5 minutes
gentamicin||10 mg/mL|injection|4|mg per kg|intravenous|once_daily|
cefotaxime||500 mg|injection|50|mg per kg|intravenous|every_12_hours|Over 5 minutes
paracetamol|Panadol|120 mg in 5 mL|suspension|10|mg per kg|oral|every_8_hours|
phenobarbital||200 mg/mL|injection|4|mg per kg|intravenous|once_daily|Slowly`;
const CONTROLLED = `
insulin glargine|Lantus|100 units/mL|injection|14|units|subcutaneous|once_daily|
morphine||10 mg/mL|injection|5|mg|subcutaneous|every_4_hours|Count the breaths first
heparin||5000 units/mL|injection|5000|units|subcutaneous|every_8_hours|
tramadol|Tramal|50 mg|capsule|50|mg|oral|every_8_hours|`;
/**
 * These rows have a tenth field, the least number of minutes between two doses: 480 keeps them
 * eight hours apart. The other tables stop at nine, so their orders get no minIntervalMinutes.
 */
const AS_NEEDED = `
ondansetron|Zofran|4 mg|tablet|4|mg|oral|prn|For nausea|480
ibuprofen|Brufen|400 mg|tablet|400|mg|oral|prn|For pain|360
metoclopramide|Maxolon|10 mg|tablet|10|mg|oral|prn|For nausea|480`;

/**
 * The outer trim drops the line break after the opening backtick, which would otherwise become a
 * first row without a medicine. Empty fields stay as empty strings, so the later ones keep their
 * places.
 */
const rows = (text: string) =>
  text
    .trim()
    .split('\n')
    .map(line => line.split('|'));
/**
 * The names are matched to the tables by position alone, so both lists must keep the same order.
 */
const [regular = [], forChildren = [], forBabies = [], controlled = [], asNeeded = []] = [
  MEDICINES,
  FOR_CHILDREN,
  FOR_BABIES,
  CONTROLLED,
  AS_NEEDED,
].map(rows);

const inBeds = (sample: Sample) =>
  sample.rows<Encounter>('ehr/encounters').filter(each => each.status === 'active' && each.type !== 'OPD');

/** What those who lie in the hospital get each day. */
export function wardMedicines(sample: Sample): object[] {
  const dice = sample.dice('ward medicines');
  const patients = new Map(sample.rows<Patient>('ehr/patients').map(each => [each._id, each]));
  const infants = infantWeights(sample);
  const weightOf = childWeights(sample);
  // Counts on across all stays, so that no two orders share a number.
  let number = 70_000;
  return inBeds(sample).flatMap(stay => {
    const patient = patients.get(stay.patientId)!;
    const isChild = isDosedAsChild(patient);
    const usual = infants.has(patient._id) ? forBabies : isChild ? forChildren : regular;
    const first = dice.int(0, usual.length - 1);
    // Steps of three from a random start, wrapping at the end: from row 12 of the 14 regular ones
    // come 12, 1, 4, 7 and 10. A table whose length is a multiple of three would come round to the
    // same rows sooner; the Set below removes such repeats.
    const chosen = Array.from({ length: dice.int(2, 5) }, (_, at) => usual[(first + at * 3) % usual.length]!);
    if (!isChild && dice.chance(0.35)) chosen.push(dice.pick(controlled));
    if (!isChild && dice.chance(0.5)) chosen.push(dice.pick(asNeeded));
    return [...new Set(chosen)].map(parts => {
      const [name = '', brandName, strength, form, amount, unit = '', route, frequency, note, interval] =
        parts;
      // "mg per kg" splits into "mg" and "kg", while "mg" alone leaves perKg undefined and the
      // amount goes through as written.
      const [dosageUnit, perKg] = unit.split(' per ');
      const dosage = perKg ? String(doseByWeight(Number(amount), weightOf(patient))) : amount;
      // Built from stay and name, so one stay must not get two rows of the same name, even from
      // different tables.
      const _id = sampleId('ward medicine', `${stay._id} ${name}`);
      const isDispensed = dice.chance(0.92);
      return {
        _id,
        id: _id,
        kind: 'medication',
        orderType: 'Rx',
        orderNumber: `RX-${number++}`,
        name,
        medicationName: name,
        genericName: name,
        strength,
        form,
        dosage,
        dosageUnit,
        route,
        frequency,
        ...(brandName && { brandName }),
        ...(note && { instructions: note }),
        ...(interval && { minIntervalMinutes: Number(interval) }),
        ...(controlled.includes(parts) && { requiresCoSign: true }),
        isDispensed,
        status: isDispensed ? 'dispensed' : 'pending',
        priority: 'routine',
        patientId: stay.patientId,
        encounterId: stay._id,
        doctorId: stay.doctorId,
        doctorName: stay.doctorName,
        prescribingDoctorName: stay.doctorName,
        facilityId: stay.facilityId,
        startDate: stay.startedAt,
        createdAt: stay.startedAt,
      };
    });
  });
}

interface Ordered {
  patientId?: string;
  medicationName?: string;
  status?: string;
}

/** Orders without the medicines that their patient gets already: nobody has the same on two orders. */
export function notTwice(orders: readonly Ordered[], others: readonly Ordered[]): Ordered[] {
  // Case is ignored, so "Panadol" and "panadol" for one patient count as the same medicine.
  const keyOf = ({ patientId, medicationName = '' }: Ordered) =>
    `${patientId} ${medicationName.toLowerCase()}`;
  const known = new Set(others.map(keyOf));
  return orders.filter(order => {
    // Orders without a medicine name, and completed ones, pass through and are not added to the
    // known keys, so they never push out a later order.
    if (!order.medicationName || order.status === 'completed') return true;
    const isNew = !known.has(keyOf(order));
    // Added after the check, so the first of two equal orders within the list stays and the second
    // goes.
    known.add(keyOf(order));
    return isNew;
  });
}

interface Order {
  _id: string;
  patientId: string;
  frequency?: string;
  isDispensed?: boolean;
  facilityId: string;
  createdAt: string;
  kind?: string;
}

const REASONS = ['refused', 'fasting', 'away', 'not_available'];

/** What was given since yesterday, with a few doses that were missed, held, or not recorded yet. */
export function medicationAdministrations(sample: Sample): object[] {
  const dice = sample.dice('administrations');
  const nurses = sample.rows<StaffMember>('ehr/staff').filter(each => each.role === 'Nurse');
  // Matched by patient and not by encounter, so a dispensed order from another encounter of
  // someone now in bed counts too.
  const stays = new Set(inBeds(sample).map(each => each.patientId));
  const now = Date.now();
  const orders = sample.rows<Order>('ehr/orders');
  return orders
    .filter(each => each.kind === 'medication' && each.isDispensed && stays.has(each.patientId))
    .flatMap(order =>
      doseTimes(order, now - 30 * 3_600_000, now - 20 * 60_000).flatMap(({ slotId, at }) => {
        // True for doses due in the last four hours. About a third of these are left out as not
        // recorded yet; older ones are given a chance of 0 for that.
        const isLate = now - at < 4 * 3_600_000;
        if (dice.chance(isLate ? 0.35 : 0)) return [];
        const status = dice.chance(0.9) ? 'given' : dice.pick(['missed', 'held']);
        const nurse = dice.pick(nurses);
        // A dose due 20 minutes ago and given 25 minutes late would lie five minutes ahead, so the
        // time is capped at now.
        const actualTime = new Date(Math.min(now, at + dice.int(-10, 25) * 60_000)).toISOString();
        const _id = sampleId('administration', slotId);
        return {
          _id,
          id: _id,
          medicationOrderId: order._id,
          patientId: order.patientId,
          slotId,
          status,
          ...(status !== 'given' && { reasonCode: dice.pick(REASONS) }),
          actualTime,
          recordedById: nurse.userId,
          recordedByName: nurse.name,
          facilityId: order.facilityId,
          createdAt: actualTime,
        };
      }),
    );
}
