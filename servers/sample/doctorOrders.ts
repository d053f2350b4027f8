/*
 * Makes 1,900 orders for medicines, laboratory tests, imaging and procedures, spread over half a
 * year. For each, doctorOrders draws the kind, a patient who is not in the hospital, the doctor,
 * the moment and a status, and contentOf adds the fields that belong to the kind. All of it comes
 * from one dice, so a draw added or moved changes what follows. The encounters and patients must
 * already be in the sample's rows.
 */
import { type Dice, type Sample, sampleId } from '../kit/sample';
import { childWeights, doseByWeight, isDosedAsChild } from './childDoses';
import type { Encounter } from './encounters';
import { harbour, pharmacy } from './facilities';
import { pickFor } from './fitting';
import { sampleDrugs } from './formulary';
import { type Patient, whoLived } from './patients';
import { doctorsOf } from './staff';

const COUNT = 1_900;
const DOCTORS = 6;

/**
 * A status is as likely as it is often written: 3 of the 9 laboratory words are completed. The
 * text is split at single spaces, so a double one would yield an empty status.
 */
const STATES = {
  medication:
    'pending pending sent stock_unavailable confirmed dispensed dispensed collected completed completed discontinued cancelled referred_out rejected on_hold',
  laboratory:
    'pending requested sample_collected in_progress completed completed completed cancelled rejected',
  imaging: 'requested scheduled in_progress reported reported cancelled',
  procedure: 'scheduled in_progress completed completed cancelled',
};
/**
 * Taken from the keys above, so a new kind fails to compile until TYPES and NUMBERS have it. The
 * draw in doctorOrders and the branches of contentOf must be extended by hand.
 */
type Kind = keyof typeof STATES;

const TYPES: Record<Kind, string> = {
  medication: 'Rx',
  laboratory: 'Lab',
  imaging: 'Imaging',
  procedure: 'Procedure',
};
const PICTURES = [
  ['Chest X-ray', 'x_ray', 'Chest'],
  ['Abdominal ultrasound', 'ultrasound', 'Abdomen'],
  ['Head CT', 'ct_scan', 'Head'],
  ['Knee X-ray', 'x_ray', 'Knee'],
];
const PROCEDURES = [
  'Wound dressing',
  'Lumbar puncture',
  'Plaster cast',
  'Removal of stitches',
  'Drainage of abscess',
];
const FREQUENCIES = ['once_daily', 'twice_daily', 'three_times_daily', 'every_6_hours', 'prn'];
const TESTS = [['FBC'], ['UE'], ['FBC', 'UE'], ['GLU']];

/**
 * Only strengths such as "500 mg" qualify, since contentOf takes the first word as the dose of one
 * tablet. Combined strengths do not fit.
 */
const tablets = sampleDrugs.filter(drug => drug.dosageForm === 'tablet' && /^\d+ mg$/.test(drug.strength));

/** Syrups, in mg per kg at once. */
const FOR_CHILDREN: Readonly<Record<string, number>> = {
  Paracetamol: 10,
  Amoxicillin: 25,
  Erythromycin: 12.5,
};
/**
 * Only names with a dose above get in, so contentOf can look the dose up without a check.
 */
const forChildren = sampleDrugs.filter(
  ({ genericName, dosageForm, strength }) =>
    genericName in FOR_CHILDREN && dosageForm === 'suspension' && /^12[05] mg/.test(strength),
);
const wordsOf = ({ genericName }: (typeof tablets)[number]): string => genericName;

/**
 * Gives the fields of one kind. Medication has no test of its own: whatever is not caught by the
 * first three branches ends up there.
 */
function contentOf(kind: Kind, dice: Dice, patient: Patient, weightOf: (patient: Patient) => number) {
  if (kind === 'laboratory') return { name: 'Laboratory tests', tests: dice.pick(TESTS) };
  if (kind === 'procedure') return { name: dice.pick(PROCEDURES) };
  if (kind === 'imaging') {
    const [studyDescription, modality, bodyPart] = dice.pick(PICTURES);
    return { name: studyDescription, studyDescription, modality, bodyPart };
  }
  const isChild = isDosedAsChild(patient);
  const drug = pickFor(dice, patient, isChild ? forChildren : tablets, wordsOf);
  // "500 mg" gives 500 and mg; "125 mg/5 mL" gives 125 and mg, and the rest is dropped.
  const [whole = '', dosageUnit = ''] = drug.strength.split(/[ /]/);
  // An adult's dose is one whole tablet. A child's is worked out from mg per kg and the weight,
  // and is in mg as well, not in mL.
  const dosage = isChild ? String(doseByWeight(FOR_CHILDREN[drug.genericName]!, weightOf(patient))) : whole;
  const medicationName = `${drug.genericName} ${drug.strength}`;
  return {
    name: medicationName,
    medicationName,
    medicineId: drug.pharmacyMedicineId,
    strength: drug.strength,
    dosageForm: drug.dosageForm,
    dosage,
    dosageUnit,
    frequency: dice.pick(FREQUENCIES),
    route: 'oral',
    duration: dice.pick([3, 5, 7, 14, 30]),
    durationUnit: 'days',
  };
}

const NUMBERS: Record<Kind, string> = { medication: 'RX', laboratory: 'LO', imaging: 'IO', procedure: 'PR' };

/**
 * What a few doctors have ordered in the last months, in every state, for people who are at home now: the charts of
 * those in the wards stay as their own stays made them.
 */
export function doctorOrders(sample: Sample): object[] {
  const stays = sample.rows<Encounter>('ehr/encounters');
  const inHospital = new Set(stays.filter(each => each.status === 'active').map(each => each.patientId));
  const atHome = sample
    .rows<Patient>('ehr/patients')
    .filter(each => each.facilityId === harbour._id && !each.isDeceased && !inHospital.has(each._id));
  // With nobody at home there would be no one to draw from below.
  if (atHome.length === 0) return [];
  const dice = sample.dice('doctor orders');
  const weightOf = childWeights(sample);
  const own = { userId: sampleId('ehr user', 'doctor'), name: 'Daniel Okuk' };
  // The doctor placed first is taken out here, so that nobody is in the list twice.
  const others = doctorsOf(sample, harbour._id).filter(each => each.userId !== own.userId);
  const doctors = [own, ...others.slice(0, DOCTORS - 1)];
  const now = Date.now();
  return Array.from({ length: COUNT }, (_, index) => {
    const kind = dice.pick<Kind>([
      'medication',
      'medication',
      'medication',
      'laboratory',
      'imaging',
      'procedure',
    ]);
    const drawn = dice.pick(atHome);
    // The first doctor gets 0.4 outright and a share of the rest: with six doctors 0.4 + 0.6 / 6,
    // half of all orders.
    const doctor = doctors[dice.chance(0.4) ? 0 : dice.int(0, doctors.length - 1)]!;
    const createdAt = new Date(
      Math.min(now, Date.parse(sample.time(-dice.int(1, 180), dice.int(8, 16)))),
    ).toISOString();
    // An order can be 180 days old and the drawn patient a younger baby, so the moment is passed
    // along. From here on patient counts, not drawn.
    const patient = whoLived(atHome, drawn, createdAt);
    const status = dice.pick(STATES[kind].split(' '));
    // Only medicines have these two statuses, so only they name a pharmacy.
    const atPharmacy = ['sent', 'stock_unavailable'].includes(status);
    const _id = sampleId('doctor order', index);
    // The count runs through all kinds, so no two orders share the digits: the first is 30000,
    // whatever its prefix.
    const number = `${NUMBERS[kind]}-${30_000 + index}`;
    return {
      _id,
      id: _id,
      kind,
      orderType: TYPES[kind],
      ...(kind === 'medication' ? { orderNumber: number } : { requestNumber: number }),
      ...contentOf(kind, dice, patient, weightOf),
      status,
      priority: dice.pick(['routine', 'routine', 'routine', 'urgent', 'stat']),
      visitType: dice.pick(['OPD', 'OPD', 'ED', 'IPD']),
      ...(atPharmacy && { targetPharmacyId: pharmacy._id, pharmacyName: pharmacy.name }),
      ...(status === 'stock_unavailable' && {
        stockAvailability: { available: false, pharmacyName: pharmacy.name, quantityOnHand: 0 },
      }),
      ...(kind === 'laboratory' && status === 'completed' && dice.chance(0.8) && { dispatchedAt: createdAt }),
      patientId: patient._id,
      doctorId: doctor.userId,
      doctorName: doctor.name,
      facilityId: harbour._id,
      createdAt,
      updatedAt: createdAt,
    };
  });
}
