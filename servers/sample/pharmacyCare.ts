/*
 * Builds sample records of a pharmacy's clinical work: requests for restricted antimicrobials,
 * reported medication problems, advice to prescribers, recipes and the batches made from them.
 * Each builder maps a fixed table to records, and the position in the table picks the patient, the
 * drug and the id, so inserting a row in the middle shifts those after it. Dates are counted from
 * today, which keeps the picture current. Patients and orders are read from the rows of the
 * sample, so these have to be there before approvalRequests, medicationIssues and interventions
 * run; formulas and compounded need just the formulary and the clock.
 */
import { type Sample, sampleId } from '../kit/sample';
import { harbour, pharmacy } from './facilities';
import { type SampleDrug, sampleDrugs } from './formulary';
import { codesOf } from './medicineCodes';
import { type Patient, withinLife } from './patients';
import type { SampleOrder } from './pharmacyDay';
import { doctorsOf } from './staff';

/**
 * The id is made in the same way as in accountOf, so it points to the account with this user name;
 * the name is written out again and has to match that account by hand.
 */
const PHARMACIST = { id: sampleId('ehr user', 'pharmacist'), name: 'Joseph Mek' };
const SENIOR = { id: sampleId('ehr user', 'seniorpharmacist'), name: 'Miriam Haro' };

/**
 * Gives a record the same value under _id and id. The kind keeps records of different builders
 * apart although they count their positions from 0 alike.
 */
const record = (kind: string, at: number | string, fields: object): object => {
  const _id = sampleId(kind, at);
  return { _id, id: _id, ...fields };
};

/**
 * Birth dates are compared as text: '2005-12-31' sorts before '2006', while '2006-01-01' sorts
 * after it and is left out. The slice passes over the first 20 matches and keeps at most 90.
 */
const adultsOf = (sample: Sample): Patient[] =>
  sample
    .rows<Patient>('ehr/patients')
    .filter(each => each.facilityId === harbour._id && !each.isDeceased && each.dateOfBirth < '2006')
    .slice(20, 110);

const JUSTIFICATIONS = [
  'Blood culture grew a resistant Klebsiella, sensitive to this only.',
  'No better after three days of the first-line antibiotic.',
  'Wound culture: resistant to everything on the open list.',
  'Severe pneumonia, ventilated since yesterday.',
  'Septic shock; advised by the consultant on call.',
];

/** status | asked so many days ago | days of the course */
const REQUESTS: readonly [status: string, ago: number, days?: number][] = [
  ['requested', 0],
  ['requested', 0],
  ['requested', 1],
  ['approved', 2, 7],
  ['approved', 3, 5],
  ['approved', 6, 14],
  ['approved', 1, 10],
  ['rejected', 4],
  ['expired', 12, 5],
  ['cancelled', 8],
  ['expired', 20, 7],
  ['expired', 25, 7],
];

/** What doctors asked leave for: restricted antimicrobials at every stage of their course. */
export function approvalRequests(sample: Sample): object[] {
  const patients = adultsOf(sample);
  const doctors = doctorsOf(sample, harbour._id);
  // Without patients or doctors there is nobody to ask, and the modulo by doctors.length below
  // would give no valid index.
  if (patients.length === 0 || doctors.length === 0) return [];
  // Restricted in the formulary is not enough: the drug must also have an AWaRe category among its
  // codes, which keeps other restricted medicines out of the antimicrobial requests.
  const restricted = sampleDrugs.filter(
    drug => drug.formularyStatus === 'restricted' && codesOf(drug.genericName).awareCategory,
  );
  return REQUESTS.map(([status, ago, days], at) => {
    // Steps of three spread the requests over the list and wrap at its end: with ten drugs, rows 0
    // to 4 take drugs 0, 3, 6, 9 and 2. At least one drug has to match.
    const drug = restricted[(at * 3) % restricted.length]!;
    // The last row has position 11 and takes patient 55, so adultsOf must yield at least 56
    // people. A longer table needs more.
    const patient = patients[at * 5]!;
    const doctor = doctors[at % doctors.length]!;
    // Requests of today are counted back from this moment, 25 minutes per position: row 0 was
    // asked 25 minutes ago, row 1 50 minutes ago. A fixed hour could still lie ahead when the
    // sample is made early in the morning.
    const createdAt =
      ago === 0 ? new Date(Date.now() - (at + 1) * 1_500_000).toISOString() : sample.time(-ago, 10);
    // Mixes reviews that are due with those still to come: row 3, asked 2 days ago with 3 days to
    // review, is due tomorrow; row 4, asked 3 days ago with 2, was due yesterday.
    const reviewDays = at % 2 === 0 ? 2 : 3;
    // The number of days marks a request that was granted, so approved and expired rows have one
    // and the others get neither a stop date nor a total. Row 3 with 7 days, asked 2 days ago,
    // stops in 5 days; row 8 with 5 days, asked 12 days ago, stopped a week ago.
    return record('approval request', at, {
      patientId: patient._id,
      medicineId: drug.pharmacyMedicineId,
      medicineName: `${drug.genericName} ${drug.strength}`,
      dose: `${drug.strength} every 8 hours`,
      indication: 'other',
      clinicalJustification: JUSTIFICATIONS[at % JUSTIFICATIONS.length],
      requestedBy: doctor.userId,
      prescriberName: doctor.name,
      status,
      facilityId: harbour._id,
      createdAt,
      ...(days !== undefined && {
        approvedDurationDays: days,
        dddTotal: days * 3,
        stopDate: sample.day(days - ago),
        ...(status === 'approved' && { reviewDueAt: sample.time(reviewDays - ago, 10) }),
        decidedByName: SENIOR.name,
        decidedAt: createdAt,
      }),
      ...(status === 'rejected' && {
        decisionNotes: 'Sensitive to gentamicin too: use that first.',
        decidedByName: SENIOR.name,
      }),
    });
  });
}

/**
 * A resolved row needs an age of 2 days or more, because medicationIssues puts the solution on the
 * day after the report, at 15 o'clock. With 0 it would be solved tomorrow.
 */
const ISSUES: readonly [
  type: string,
  medicine: string,
  severity: string,
  description: string,
  status: string,
  ago: number,
][] = [
  ['wrong_dose', 'Paracetamol', 'high', 'Ten times the dose was written; noticed while checking.', 'open', 0],
  ['look_alike', 'Hydralazine', 'medium', 'Hydralazine was taken from the shelf for hydroxyzine.', 'open', 0],
  [
    'allergy_missed',
    'Amoxicillin',
    'critical',
    'Amoxicillin written for a patient with a penicillin allergy.',
    'reviewing',
    1,
  ],
  [
    'wrong_patient',
    'Metformin',
    'high',
    'Two patients of the same name; the bag was changed at the counter.',
    'resolved',
    2,
  ],
  ['labelling', 'Amlodipine', 'low', 'The label said twice daily, the prescription once.', 'resolved', 4],
  ['expired_medicine', 'Chloramphenicol', 'medium', 'Expired eye drops came back from the ward.', 'open', 5],
  [
    'wrong_route',
    'Morphine',
    'high',
    'An oral syringe was missing; nearly given into the vein.',
    'reviewing',
    9,
  ],
  ['interaction', 'Warfarin', 'medium', 'Warfarin with metronidazole, no INR planned.', 'resolved', 16],
  ['omitted_dose', 'Furosemide', 'low', 'The evening dose was not sent up.', 'resolved', 24],
];

/** What staff reported when something went wrong with a medicine, or nearly did. */
export function medicationIssues(sample: Sample): object[] {
  const patients = adultsOf(sample);
  if (patients.length === 0) return [];
  return ISSUES.map(([issueType, medication, severity, description, status, ago], at) => {
    // Positions 0 to 8 take patients 2, 9, 16 and so on up to 58, so adultsOf has to yield at
    // least 59 people for this table.
    const patient = patients[at * 7 + 2]!;
    const noticedAt =
      ago === 0 ? new Date(Date.now() - (at + 1) * 2_400_000).toISOString() : sample.time(-ago, 11);
    // The remainder of the position by three sets the ward, the stage at which the problem was
    // caught and the flag together. Remainder 2 means 'administration', after dispensing, and is
    // therefore the one where caughtBeforeDispensing is false; change these lists together.
    return record('medication issue', at, {
      issueType,
      severity,
      description,
      status,
      noticedAt,
      createdAt: noticedAt,
      patient: { id: patient._id, name: patient.fullName, mrn: patient.mrn },
      medication,
      ward: ['Surgical Ward', 'Medical Ward', 'OPD'][at % 3],
      caughtAt: ['dispensing', 'verification', 'administration'][at % 3],
      caughtBeforeDispensing: at % 3 !== 2,
      reportedBy: PHARMACIST.name,
      ...(status === 'resolved' && {
        resolvedAt: sample.time(1 - ago, 15),
        resolutionNotes: 'Talked through with the prescriber; nobody was harmed.',
      }),
      facilityId: pharmacy._id,
    });
  });
}

const INTERVENTIONS: readonly [type: string, description: string, outcome: string][] = [
  ['dose_adjustment', 'Dose lowered for the kidneys: eGFR 38.', 'accepted'],
  ['interaction', 'Asked for another antibiotic beside warfarin.', 'accepted'],
  ['duplicate_therapy', 'Two medicines for the stomach; one is enough.', 'pending'],
  ['allergy', 'Reminded of the penicillin allergy.', 'accepted'],
  ['formulary', 'Suggested atorvastatin, which is in stock.', 'rejected'],
  ['counselling', 'Showed how to use the inhaler.', 'accepted'],
];

/** What pharmacists asked prescribers to change, for the people who have orders here today. */
export function interventions(sample: Sample): object[] {
  const people = new Map(sample.rows<Patient>('ehr/patients').map(each => [each._id, each]));
  // Keeps orders that belong to a prescription, a field which pharmacyOrders fills in; other rows
  // of the same collection may lack it.
  const orders = sample.rows<SampleOrder>('ehr/orders').filter(each => each.prescriptionId);
  // Takes every third order, at most 24. The position in the last step counts the chosen orders
  // anew, so the fourth one, order 9, has position 3.
  return orders
    .filter((_, at) => at % 3 === 0)
    .slice(0, 24)
    .map((order, at) => {
      const [type, description, outcome] = INTERVENTIONS[at % INTERVENTIONS.length]!;
      const patient = people.get(order.patientId);
      // The first three were asked when the order was written; after that the position is the
      // number of days back, so the one at position 5 was asked five days ago. The date then goes
      // through withinLife if the patient is known.
      const asked = at < 3 ? order.createdAt : sample.time(-at, 10, 15);
      const createdAt = patient ? withinLife(patient, asked) : asked;
      return record('intervention', at, {
        type,
        description,
        outcome,
        patientId: order.patientId,
        createdAt,
        patientName: patient?.fullName,
        prescriberName: order.doctorName,
        pharmacist: PHARMACIST.name,
        facilityId: pharmacy._id,
      });
    });
}

type Part = readonly [generic: string, strength: string, form: string, quantity: number, unit: string];
/**
 * The position of a recipe is its key: BATCHES names it by number, and compounded rebuilds the
 * formula id from that number. Add new recipes at the end, or batches will point to another
 * formula.
 */
const RECIPES: readonly [
  name: string,
  amount: number,
  unit: string,
  days: number,
  how: string,
  parts: Part[],
][] = [
  [
    'Omeprazole suspension 2 mg in 1 mL',
    100,
    'mL',
    30,
    'Open the capsules, dissolve in sodium bicarbonate 8.4%, fill up to 100 mL. Shake before use; keep cold.',
    [
      ['Omeprazole', '20 mg', 'capsule', 10, 'capsules'],
      ['Sodium bicarbonate', '8.4%', 'injection', 1, 'vials'],
    ],
  ],
  [
    'Enalapril suspension 1 mg in 1 mL',
    150,
    'mL',
    60,
    'Crush the tablets to a fine powder, wet with a little water, fill up. For children with heart disease.',
    [['Enalapril', '10 mg', 'tablet', 15, 'tablets']],
  ],
  [
    'Betamethasone cream 0.025%',
    60,
    'g',
    90,
    'Mix with the same amount of plain base on the slab.',
    [['Betamethasone', '0.05%', 'cream', 2, 'tubes']],
  ],
  [
    'Morphine mouthwash',
    200,
    'mL',
    14,
    'Dilute under the hood. Label: not to be swallowed.',
    [['Morphine', '10 mg/5 mL', 'oral solution', 1, 'bottles']],
  ],
];

/**
 * Name, strength and form have to match the formulary to the letter, so a part of a recipe spelt
 * differently finds no drug.
 */
const drugOf = (name: string, strength: string, form: string): SampleDrug | undefined =>
  sampleDrugs.find(
    drug => drug.genericName === name && drug.strength === strength && drug.dosageForm === form,
  );

/** What the pharmacy makes itself. */
export const formulas = (sample: Sample): object[] =>
  RECIPES.map(([name, yieldQuantity, yieldUnit, shelfLifeDays, instructions, parts], at) =>
    record('formula', at, {
      name,
      instructions,
      yieldQuantity,
      yieldUnit,
      shelfLifeDays,
      superseded: false,
      ingredients: parts.map(([generic, strength, form, quantity, unit]) => ({
        medicineId: drugOf(generic, strength, form)?.pharmacyMedicineId ?? '',
        medicineName: `${generic} ${strength}`,
        quantity,
        unit,
      })),
      facilityId: pharmacy._id,
      createdAt: sample.time(-200 + at, 9),
      updatedAt: sample.time(-200 + at, 9),
    }),
  );

/**
 * The last column must be the constants PHARMACIST or SENIOR themselves, because compounded
 * compares by identity to find the other person. A copy of SENIOR would count as somebody else and
 * be checked by SENIOR.
 */
const BATCHES: readonly [recipe: number, ago: number, status: string, by: typeof SENIOR][] = [
  [0, 0, 'awaiting_check', SENIOR],
  [1, 0, 'awaiting_check', PHARMACIST],
  [2, 2, 'in_progress', PHARMACIST],
  [0, 9, 'released', PHARMACIST],
  [1, 16, 'released', SENIOR],
  [2, 21, 'rejected', PHARMACIST],
  [0, 34, 'released', PHARMACIST],
];

export const compounded = (sample: Sample): object[] =>
  BATCHES.map(([recipe, ago, status, preparedBy], at) => {
    const [formulaName, amount, , days, , parts] = RECIPES[recipe]!;
    // A batch has a checker once it was released or rejected, and it is the one of the two who did
    // not prepare it.
    const isChecked = status === 'released' || status === 'rejected';
    const createdAt = ago === 0 ? new Date(Date.now() - 3_000_000).toISOString() : sample.time(-ago, 11);
    // Use-by dates count from the day of making: the batch of 34 days ago with 30 days of shelf
    // life ran out 4 days ago, the one of today has 30 days left. Lot numbers leave seven places
    // for each batch, so batch 3 has L4121 and L4122, and a recipe of more than seven parts would
    // run into the next batch.
    return record('compounded batch', at, {
      formulaId: sampleId('formula', recipe),
      formulaName,
      status,
      preparedBy,
      createdAt,
      ...(isChecked && { checkedBy: preparedBy === SENIOR ? PHARMACIST : SENIOR }),
      actualYield: amount,
      wastage: 0,
      beyondUseDate: sample.day(days - ago),
      ingredients: parts.map(([generic, strength, form, quantityUsed], part) => ({
        medicineId: drugOf(generic, strength, form)?.pharmacyMedicineId ?? '',
        medicineName: `${generic} ${strength}`,
        lotNumber: `L${4100 + at * 7 + part}`,
        expiryDate: sample.day(180 + at * 20),
        quantityUsed,
      })),
      ...(status === 'rejected' && { notes: 'Separated after an hour.' }),
      facilityId: pharmacy._id,
    });
  });
