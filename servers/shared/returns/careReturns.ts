import { MONTHS } from '#core/kit/dates';
import { inWords } from '#core/kit/words';
import type { Call } from '../../kit/routes';
import { type Sample, sampleId } from '../../kit/sample';
import type { Fields } from '../../kit/table';
import type { BirthEntry } from '../../sample/births';
import type { Unit } from '../../sample/bloodBank';
import type { ControlledLog } from '../../sample/controlledRegister';
import { harbour } from '../../sample/facilities';
import type { Patient } from '../../sample/patients';
import { enrolmentsOf } from '../enrolments';
import type { Pregnancy } from '../maternity';
import { pharmacyOf } from '../pharmacyShelves';
import { groupsOf, type ReportDays } from '../reports/days';
import { rowsIn } from '../reports/tables/people';
import { bookingsOf, theatresOf } from '../theatre';
import { byAge, bySex, personAt, ranked, uniquePatients } from './people';

const HANDED_OUT = ['dispensed', 'collected', 'completed', 'returned'];

export function prescriptionsMonth(call: Call, { isIn }: ReportDays): Fields {
  const orders = call
    .table('ehr:orders')
    .by('facilityId', call.facilityId)
    .filter(each => each.kind === 'medication' && each.status !== 'cancelled' && isIn(each.createdAt));
  const places = { IPD: 'Ward', ED: 'Emergency', OPD: 'Clinic' } as Record<string, string>;
  const controlled = rowsIn<ControlledLog>(call, 'controlled-logs', pharmacyOf(call)).filter(
    ({ movementType, createdAt, isVoided }) => movementType === 'supply' && !isVoided && isIn(createdAt),
  );
  return {
    totalPrescriptions: orders.length,
    totalItemsDispensed: orders.filter(({ status }) => HANDED_OUT.includes(String(status))).length,
    controlledDrugs: controlled.length,
    byType: ranked(orders, ({ priority }) => inWords(String(priority ?? 'routine')), 'type'),
    byDepartment: ranked(
      orders,
      ({ visitType }) => places[String(visitType)] ?? 'Not recorded',
      'department',
    ),
  };
}

interface Dose {
  _id: string;
  facilityId: string;
  patientId: string;
  vaccineName: string;
  vaccineCode?: string;
  status: string;
  administeredDate?: string;
}

export function dosesMonth(call: Call, { isIn }: ReportDays): Fields {
  const doses = call
    .table<Dose>('ehr:immunization')
    .by('facilityId', call.facilityId)
    .filter(({ status, administeredDate }) => status === 'completed' && isIn(administeredDate));
  // Whoever records a dose may write its vaccine in their own way.
  const kindOf = ({ vaccineCode, vaccineName }: Dose) => vaccineCode || vaccineName;
  const names = new Map(doses.toReversed().map(dose => [kindOf(dose), dose.vaccineName]));
  const people = doses.map(({ patientId, administeredDate }) => personAt(call, patientId, administeredDate));
  const sexes = { male: 'Male', female: 'Female', other: 'Other' };
  return {
    totals: { totalDoses: doses.length, uniquePatients: uniquePatients(doses) },
    byVaccine: ranked(doses, dose => names.get(kindOf(dose))!, 'vaccine', 'doses'),
    byAgeGroup: byAge(people)
      .filter(({ total }) => total > 0)
      .map(({ ageGroup, total }) => ({ ageGroup, count: total })),
    byGender: ranked(people, ({ sex }) => sexes[sex], 'gender'),
  };
}

interface Issue {
  issuedAt: string;
  bloodUnit?: Partial<Unit>;
}

export function bloodMonth(call: Call, { isIn }: ReportDays): Fields {
  const units = call.table<Unit & Fields>('ehr:blood-bank/units').by('facilityId', call.facilityId);
  // The components of a bag are one donation.
  const collected = units.filter(
    ({ collectionDate, splitFrom }) => !splitFrom && isIn(collectionDate.slice(0, 10)),
  );
  // A bag that was given is no longer "issued": what went out stands in the ward's records.
  const issued = rowsIn<Issue>(call, 'blood-issue-records').filter(({ issuedAt }) => isIn(issuedAt));
  const requests = call.table('ehr:blood-bank/transfusion-requests');
  const matched = call
    .table('ehr:blood-bank/crossmatches')
    .all()
    .filter(
      ({ createdAt, requestId }) =>
        isIn(createdAt) && requests.get(requestId)?.facilityId === call.facilityId,
    );
  const groupOf = ({ bloodGroup }: Unit) => bloodGroup.replace('_POS', '+').replace('_NEG', '−');
  return {
    totals: {
      totalCollected: collected.length,
      totalIssued: issued.length,
      totalCrossmatched: matched.length,
    },
    collection: ranked(collected, groupOf, 'bloodGroup', 'units'),
    // No record of a bag holds a result of its screening: nothing is said of it.
    usage: ranked(issued, ({ bloodUnit }) => inWords(bloodUnit?.component ?? ''), 'component', 'units'),
    crossmatch: {
      total: matched.length,
      compatible: matched.filter(({ result, isCompatible }) => isCompatible ?? result === 'compatible')
        .length,
    },
  };
}

const WEIGHTS: readonly [label: string, from: number][] = [
  ['Under 1,500 g', 0],
  ['1,500 to 2,499 g', 1_500],
  ['2,500 to 3,999 g', 2_500],
  ['4,000 g and over', 4_000],
];
const SCORES: readonly [label: string, from: number][] = [
  ['0 to 3', 0],
  ['4 to 6', 4],
  ['7 to 10', 7],
];
const inBands = (
  bands: readonly [label: string, from: number][],
  values: readonly unknown[],
  name: string,
): Fields[] => {
  const known = values.filter(value => typeof value === 'number');
  return bands.map(([label, from], index) => {
    const to = bands[index + 1]?.[1] ?? Number.POSITIVE_INFINITY;
    return { [name]: label, count: known.filter(value => value >= from && value < to).length };
  });
};

export function maternalMonth(call: Call, { isIn }: ReportDays): Fields {
  const births = call
    .table<BirthEntry>('ehr:births')
    .by('facilityId', call.facilityId)
    .filter(birth => isIn(birth.dateOfBirth ?? birth.dateOfDelivery));
  const stillborn = births.filter(({ recordType }) => recordType === 'stillbirth');
  const visits = call
    .table<Pregnancy>('ehr:pregnancies')
    .all()
    .filter(({ enrolmentId }) => enrolmentsOf(call).get(enrolmentId)?.facilityId === call.facilityId)
    .flatMap(({ patientId, ancVisits = [] }) =>
      ancVisits.filter(({ visitDate }) => isIn(visitDate)).map(() => ({ patientId: String(patientId) })),
    );
  return {
    deliveries: {
      totalBirths: births.length,
      liveBirths: births.length - stillborn.length,
      stillbirths: stillborn.length,
      caesarean: births.filter(({ deliveryMode }) => /caesarean/.test(String(deliveryMode))).length,
    },
    ancCoverage: { totalVisits: visits.length, uniquePatients: uniquePatients(visits) },
    byBirthWeight: inBands(
      WEIGHTS,
      births.map(({ birthWeightGrams }) => birthWeightGrams),
      'weightRange',
    ),
    byApgar: inBands(
      SCORES,
      births.map(({ apgarScore5 }) => apgarScore5),
      'category',
    ),
  };
}

interface EyeRow {
  enrolmentId: string;
  patientId: string;
}
interface EyeExam extends EyeRow {
  examinedOn: string;
  impairment?: string;
}
interface EyeOperation {
  patientId: string;
  enrolmentId?: string;
  procedure: string;
  doneOn?: string;
}

const isOfEnrolmentHere = (call: Call, { enrolmentId }: { enrolmentId?: string }) =>
  enrolmentsOf(call).get(enrolmentId)?.facilityId === call.facilityId;

/** The clinic's own list of operations, and what was done in an eye theatre and stands on no such list. */
export function eyeOperations(call: Call, { isIn, dayOf }: ReportDays): EyeOperation[] {
  const recorded = call
    .table<EyeOperation & { _id: string }>('ehr:eye-surgery')
    .all()
    .filter(operation => isOfEnrolmentHere(call, operation) && isIn(operation.doneOn));
  const known = new Set(recorded.map(({ patientId, doneOn }) => `${patientId} ${doneOn?.slice(0, 10)}`));
  const inTheatre = bookingsOf(call)
    .by('facilityId', call.facilityId)
    .filter(
      ({ status, theatreId }) =>
        status === 'completed' && theatresOf(call).get(theatreId)?.category === 'eye',
    )
    .map(({ patientId, procedureNameSnapshot, actualEndTime, scheduledStart }) => ({
      patientId,
      procedure: procedureNameSnapshot,
      doneOn: dayOf(actualEndTime ?? scheduledStart),
    }))
    .filter(({ patientId, doneOn }) => isIn(doneOn) && !known.has(`${patientId} ${doneOn}`));
  return [...recorded, ...inTheatre];
}

function eyeWork(call: Call, days: ReportDays) {
  const exams = call
    .table<EyeExam & { _id: string }>('ehr:eye-exams')
    .all()
    .filter(exam => isOfEnrolmentHere(call, exam) && days.isIn(exam.examinedOn));
  return { exams, operations: eyeOperations(call, days) };
}

export function eyeQuarter(call: Call, days: ReportDays): Fields {
  const { exams, operations } = eyeWork(call, days);
  const seen = [
    ...exams.map(each => ({ ...personAt(call, each.patientId, each.examinedOn), of: 'Examination' })),
    ...operations.map(each => ({ ...personAt(call, each.patientId, each.doneOn), of: each.procedure })),
  ];
  const isCataract = ({ of }: (typeof seen)[number]) => /cataract/i.test(of);
  const unique = uniquePatients(seen);
  return {
    totals: {
      totalCases: seen.length,
      uniquePatients: unique,
      newCases: unique,
      followUpCases: seen.length - unique,
    },
    byCategoryGroup: [
      { category: 'Lens', icdRange: 'H25–H28', cases: seen.filter(isCataract).length },
      { category: 'Other', cases: seen.filter(each => !isCataract(each)).length },
    ],
    byAgeGender: byAge(seen),
    topDiagnoses: ranked(seen, ({ of }) => of, 'diagnosisText'),
  };
}

export function eyeYear(call: Call, days: ReportDays): Fields {
  const { exams, operations } = eyeWork(call, days);
  const named = (pattern: RegExp) => operations.filter(({ procedure }) => pattern.test(procedure));
  const listed = (own: readonly EyeOperation[]) => ranked(own, ({ procedure }) => procedure, 'procedure');
  const impaired = exams.filter(({ impairment }) => impairment && impairment !== 'none');
  return {
    totals: {
      totalPatients: uniquePatients([...exams, ...operations]),
      totalSurgeries: operations.length,
      cataractSurgeries: named(/cataract/i).length,
      glaucomaCases: named(/glaucoma|trabecul/i).length,
    },
    cataract: listed(named(/cataract/i)),
    glaucoma: listed(named(/glaucoma|trabecul/i)),
    // Nobody records refractive errors, so nothing is said of them.
    lowVision: ranked(impaired, ({ impairment }) => inWords(String(impairment)), 'impairment'),
    trauma: listed(named(/injury|repair|foreign/i)),
    paediatric: byAge(
      exams.map(each => personAt(call, each.patientId, each.examinedOn)),
      0,
      15,
    ).filter(({ total }) => total > 0),
    surgical: listed(operations),
  };
}

interface SupportCase {
  _id: string;
  patientId: string;
  day: string;
  kind: string;
  facilityId: string;
}

const KINDS = ['Physical', 'Physical', 'Sexual', 'Emotional', 'Neglect'];

/** Whoever the Family Support Centre has helped; nothing else is kept of them here. */
export function supportCases(sample: Sample): SupportCase[] {
  const dice = sample.dice('family support');
  const first = sample.day(-700);
  const people = sample
    .rows<Patient>('ehr/patients')
    .filter(each => each.facilityId === harbour._id && !each.isDeceased && each.dateOfBirth < first);
  if (people.length === 0) return [];
  return Array.from({ length: 130 }, (_, index) => ({
    _id: sampleId('support case', index),
    patientId: people[(index * 17) % people.length]!._id,
    day: sample.day(-1 - index * 5 - dice.int(0, 4)),
    kind: dice.pick(KINDS),
    facilityId: harbour._id,
  }));
}

/** "2026-03" as "March 2026". */
const monthName = (month: string) => `${MONTHS[Number(month.slice(5)) - 1]} ${month.slice(0, 4)}`;

export function supportReturn(call: Call, days: ReportDays): Fields {
  const cases = call
    .table<SupportCase>('ehr:family-support-cases')
    .by('facilityId', call.facilityId)
    .filter(({ day }) => days.isIn(day))
    .map(row => ({ ...personAt(call, row.patientId, row.day), kind: row.kind, day: row.day }));
  const months = groupsOf(cases, ({ day }) => day.slice(0, 7));
  const sexes = { male: 'Male', female: 'Female', other: 'Other' } as const;
  return {
    totals: { totalCases: cases.length, uniquePatients: uniquePatients(cases), ...bySex(cases) },
    byType: ranked(cases, ({ kind }) => kind, 'type', 'cases'),
    byAgeGender: cases.length > 0 ? byAge(cases) : [],
    byGender: ranked(cases, ({ sex }) => sexes[sex], 'gender', 'cases'),
    byMonthTrend: [...months]
      .sort(([a], [b]) => a.localeCompare(b))
      .map(([month, own]) => ({ month: monthName(month), cases: own.length })),
  };
}
