/*
 * Makes the laboratory's requests and the samples and results that belong to them. Requests come
 * from three sources: the wards' orders, a desk of recent work in fixed proportions, and a long
 * history of dispatched work that fills up the total. Samples and results do not call that code
 * but read the rows of lis/requests, so those must be available first, and they point back by
 * request id. Times are counted back from the present moment, so the desk looks like today's
 * whenever it is made.
 */
import { capital } from '#core/kit/words';
import { type Dice, type Sample, sampleId } from '../kit/sample';
import type { Encounter } from './encounters';
import { harbour, LABORATORY_ID } from './facilities';
import { pickFor } from './fitting';
import { instrumentFor, masterTestId, REFERENCE_LABORATORY_ID } from './laboratory';
import { TESTS, type TestField } from './laboratoryTests';
import { type Patient, whoLived } from './patients';
import { labRequests } from './requests';

const MINUTE = 60_000;
const DAY = 1440 * MINUTE;

/**
 * The states to be shown on the desk, which are not all statuses of a request: external is written
 * as pending, and recollect as approved with a rejected specimen.
 */
type State =
  | 'external'
  | 'pending'
  | 'approved'
  | 'recollect'
  | 'sample_collected'
  | 'in_progress'
  | 'completed'
  | 'rejected'
  | 'cancelled';

/** What stands on the laboratory's desk this morning: how many, and since how many minutes. */
const DESK: [state: State, count: number, from: number, to: number][] = [
  ['external', 4, 10, 300],
  ['pending', 14, 4, 260],
  ['approved', 14, 8, 190],
  ['recollect', 3, 70, 300],
  ['sample_collected', 14, 20, 200],
  ['in_progress', 9, 60, 340],
  ['completed', 14, 90, 480],
  ['rejected', 2, 120, 400],
  ['cancelled', 2, 120, 400],
];

/**
 * The codes ordered together on one request. Each must exist in TESTS, because the history reads
 * its fields without checking.
 */
const ORDERS = [
  ['FBC', 'UE'],
  ['K', 'NA', 'CREA'],
  ['FBC', 'CRP'],
  ['MALF', 'FBC'],
  ['GLU'],
  ['LFT', 'INR'],
  ['TROP', 'K'],
  ['URIN'],
  ['MTB'],
  ['HB'],
  ['GLU', 'LACT', 'UE'],
  ['HIV', 'SYPH', 'GRP'],
  ['BC', 'CRP'],
  ['HBA1C', 'LIPID'],
];
const REASONS = ['Fever', 'Follow-up', 'Before an operation', 'Chest pain', 'Antenatal visit', 'Anaemia?'];
const COLLECTORS = ['Moses Hane', 'Linda Vele', 'Steven Aopi'];
/**
 * Looked up by the sample type in lower case; types not listed here, such as sputum, get Other.
 */
const CONTAINERS: Record<string, string> = {
  blood: 'EDTA',
  plasma: 'Heparin',
  serum: 'SST',
  urine: 'Urine Cup',
};

/**
 * Reads the clock at each call, so larger numbers give earlier times.
 */
const ago = (minutes: number) => new Date(Date.now() - minutes * MINUTE).toISOString();
const testsOf = (codes: readonly string[]) =>
  codes.map(code => ({ _id: masterTestId(code), testCode: code, testName: TESTS.get(code)?.name }));

/**
 * Names the exceptions, so a state added to the type counts as approved unless it is listed here
 * too.
 */
const isApproved = (state: State) => !['external', 'pending', 'rejected', 'cancelled'].includes(state);

/** Requests of the last hours, in every state that there is. */
function desk(sample: Sample): object[] {
  const dice = sample.dice('laboratory desk');
  const stays = sample.rows<Encounter>('ehr/encounters').filter(stay => stay.status === 'active');
  // Without active stays there is nobody to ask for a test, and the turn-taking below would find
  // no one.
  if (stays.length === 0) return [];
  const patients = new Map(sample.rows<Patient>('ehr/patients').map(each => [each._id, each]));
  // Runs on across all the states, unlike index, which starts again for each. It feeds the ids,
  // the request numbers and the choice of stay.
  let number = 0;
  return DESK.flatMap(([state, count, from, to]) =>
    Array.from({ length: count }, (_, index) => {
      // Divides the span evenly among the requests and places each within its own part. For the
      // second of the 14 pending ones, from 4 to 260 minutes, a draw of 0.5 gives 4 + 256 * 1.5 /
      // 14, rounded to 31 minutes.
      const minutes = from + Math.round(((to - from) * (index + dice.next())) / count);
      // Steps through the list by sevens so that neighbouring requests belong to different stays:
      // with ten stays the order is 3, 0, 7, 4. An empty list gives undefined.
      const inTurn = (of: typeof stays) => of[(number * 7 + 3) % of.length];
      const next = inTurn(stays)!;
      // Shortly after midnight half of them have only just come.
      const wasHere = ({ startedAt }: Encounter) => startedAt <= ago(minutes);
      // A request must not be older than the stay it belongs to. If the stay whose turn it is
      // began later, one that had already begun is taken; if there is none, the first choice
      // stands.
      const stay = wasHere(next) ? next : (inTurn(stays.filter(wasHere)) ?? next);
      const _id = sampleId('laboratory desk', number);
      // Raised only after the stay and the id are settled, since both read it; the first request
      // has id key 0 but the number LAB-9101.
      number++;
      // Single cases are placed by index so that they turn up on every desk. The counts in DESK
      // must stay large enough: the approved need at least six for this one.
      const isExternal = state === 'external' || (state === 'approved' && index === 5);
      // Meets the third and ninth of the 14 pending requests.
      const isReferred = state === 'pending' && index % 6 === 2;
      // The laboratory's own request, whose approval status becomes NOT_REQUIRED although its
      // state is approved.
      const isOwn = state === 'approved' && index === 3;
      // This request carries neither patient nor clinician, so whoever reads requests has to cope
      // with a missing patientId.
      const isUnknown = state === 'completed' && index === 4;
      return {
        _id,
        id: _id,
        requestNumber: `LAB-${String(9_100 + number)}`,
        facilityId: LABORATORY_ID,
        laboratoryId: LABORATORY_ID,
        requestingFacilityId: stay.facilityId,
        encounterId: stay._id,
        ...(isUnknown
          ? { patientIdentityResolved: false, clinicianIdentityResolved: false }
          : { patientId: stay.patientId, doctorId: stay.doctorId, requestedById: stay.doctorId }),
        ...(!isUnknown && { requestingClinicianName: stay.doctorName }),
        department: stay.department,
        ward: stay.ward,
        bedNumber: stay.bedNumber,
        tests: testsOf(state === 'completed' && index < 3 ? ['K', 'NA', 'CREA'] : dice.pick(ORDERS)),
        priority: dice.pick(['routine', 'routine', 'routine', 'urgent', 'stat']),
        clinicalIndication: pickFor(dice, patients.get(stay.patientId)!, REASONS),
        source: isExternal ? 'EDP' : isOwn ? 'LABORATORY' : 'FHIR_API',
        ...(isExternal && { externalOrderId: `EDP-${String(300 + number)}`, isExternal: true }),
        ...(isReferred && {
          referredFromLaboratoryId: REFERENCE_LABORATORY_ID,
          referredFromLaboratoryName: 'Highlands Reference Laboratory',
          referredAt: ago(minutes - 2),
        }),
        status: state === 'external' ? 'pending' : state === 'recollect' ? 'approved' : state,
        approvalStatus: isOwn
          ? 'NOT_REQUIRED'
          : isApproved(state)
            ? 'APPROVED'
            : state === 'rejected'
              ? 'REJECTED'
              : 'PENDING',
        ...(state === 'recollect' && {
          specimenRejected: true,
          specimenCondition: ['hemolyzed', 'clotted', 'insufficient_volume'][index],
          specimenRejectedAt: ago(Math.round(minutes / 3)),
        }),
        requestDate: ago(minutes),
        createdAt: ago(minutes),
        updatedAt: ago(Math.round(minutes * 0.9)),
        ...(state === 'completed' && {
          completedAt: ago(Math.round(minutes / 4)),
          hasCriticalResults: index < 3,
        }),
      };
    }),
  );
}

function measured(field: TestField, dice: Dice): string | number {
  // Fills in missing bounds: a low of 10 alone gives 10 to 20, and no usual range at all gives 0
  // to 10, as for lactate, which has just a critical limit.
  const { low = 0, high = low * 2 || 10 } = field.referenceRange ?? {};
  if (field.fieldType === 'text') return dice.pick(['Negative', 'Negative', 'Not seen', 'Positive']);
  // Two decimals when the upper bound is below 10, otherwise one.
  const digits = high < 10 ? 100 : 10;
  // A draw from 0 to 1 reaches from a tenth of the range below it to a fifth above it, so some
  // values fall outside. For glucose, 3.9 to 7.8, that is about 3.51 to 8.58.
  const value = Math.round((low + (high - low) * (dice.next() * 1.3 - 0.1)) * digits) / digits;
  // Nobody has less than nothing of it.
  return low < 0 ? value : Math.max(0, value);
}

/** Everything that was done and sent in the last half year. */
function history(sample: Sample, count: number): object[] {
  const dice = sample.dice('laboratory history');
  const patients = sample.rows<Patient>('ehr/patients');
  // Gives one pair of doctor id and encounter for each doctor, so that a busy doctor is not picked
  // more often. The last encounter supplies the name.
  const doctors = [...new Map(sample.rows<Encounter>('ehr/encounters').map(each => [each.doctorId, each]))];
  if (patients.length === 0 || doctors.length === 0) return [];
  return Array.from({ length: count }, (_, index) => {
    const [doctorId, { doctorName }] = dice.pick(doctors);
    const codes = dice.pick(ORDERS);
    // The age grows with the index from one day to nearly 200, plus up to ten hours. The full day
    // at the start leaves room for the work and the dispatch, together at most 460 minutes, to lie
    // in the past.
    const at = Date.now() - DAY * (1 + 199 * (index / count)) - dice.int(0, 600) * MINUTE;
    const done = at + dice.int(40, 400) * MINUTE;
    const _id = sampleId('laboratory history', index);
    const time = (moment: number) => new Date(moment).toISOString();
    const results = codes.flatMap(code =>
      TESTS.get(code)!.fields.map(field => {
        const value = measured(field, dice);
        const { low, high } = field.referenceRange ?? {};
        // Text and values without usual bounds get no flag. A single missing bound is replaced by
        // the value itself, so that comparison can never be true. Potassium of 5.3 against 3.5 to
        // 5 is high.
        const flag =
          typeof value === 'string' || (low === undefined && high === undefined)
            ? undefined
            : value < (low ?? value)
              ? 'low'
              : value > (high ?? value)
                ? 'high'
                : 'normal';
        // The range is written out only when there is an upper bound, with 0 for a missing lower
        // one.
        return {
          testCode: code,
          testName: field.label,
          value,
          unit: field.unit,
          flag,
          referenceRange: high === undefined ? undefined : `${low ?? 0} - ${high}`,
          verifiedByName: 'Linda Vele',
        };
      }),
    );
    // The span handed over ends 60 minutes after completion, the longest that the dispatch below
    // may take, and so covers the whole request.
    const patient = whoLived(patients, dice.pick(patients), time(at), time(done + 60 * MINUTE));
    return {
      _id,
      id: _id,
      requestNumber: `LAB-${String(1_000 + index)}`,
      facilityId: LABORATORY_ID,
      laboratoryId: LABORATORY_ID,
      requestingFacilityId: harbour._id,
      patientId: patient._id,
      doctorId,
      requestedById: doctorId,
      requestingClinicianName: doctorName,
      tests: testsOf(codes),
      priority: dice.pick(['routine', 'routine', 'routine', 'urgent', 'stat']),
      status: 'dispatched',
      approvalStatus: 'APPROVED',
      source: 'FHIR_API',
      requestDate: time(at),
      createdAt: time(at),
      completedAt: time(done),
      dispatchedAt: time(done + dice.int(3, 60) * MINUTE),
      dispatchMethod: dice.pick(['fhir', 'fhir', 'fhir', 'email', 'print']),
      // Nobody has the blood group "Negative".
      results: results.map(each =>
        each.testCode === 'GRP' ? { ...each, value: patient.bloodGroup ?? 'O+' } : each,
      ),
    };
  });
}

/**
 * The total over all three sources, not the size of the history alone.
 */
const ALL = 3_000;

/**
 * The fields read back from a stored request. A set dispatchedAt means that the laboratory has
 * finished with it.
 */
interface Request {
  _id: string;
  requestNumber: string;
  status: string;
  doctorId?: string;
  requestDate: string;
  completedAt?: string;
  dispatchedAt?: string;
  hasCriticalResults?: boolean;
  tests: { _id?: string; testCode: string; testName: string }[];
}

/** What the wards' patients had tested, as the laboratory itself keeps it. */
const ofWards = (sample: Sample) =>
  (labRequests(sample) as Request[])
    // For whoever came within the hour nothing was asked yet. Just after midnight that is half a ward.
    .filter(({ requestDate }) => requestDate <= ago(4))
    .map(request => ({
      ...request,
      requestingFacilityId: harbour._id,
      requestedById: request.doctorId,
      approvalStatus: 'APPROVED',
      source: 'FHIR_API',
      tests: testsOf(request.tests.map(({ testCode }) => testCode)),
    }));

/** The laboratory's requests: of the wards' patients, of this morning, and of the last half year. */
export function laboratoryRequests(sample: Sample): object[] {
  const now = [...ofWards(sample), ...desk(sample)];
  // The history gets what the current requests leave of the total. Should they exceed it, the
  // length is negative and Array.from returns an empty list.
  return [...now, ...history(sample, ALL - now.length)];
}

/**
 * Leaves out what has been sent, even if its status is among those asked for.
 */
const atWork = (sample: Sample, ...states: string[]) =>
  sample.rows<Request>('lis/requests').filter(each => !each.dispatchedAt && states.includes(each.status));

/**
 * One sample for each request, however many tests it has. Approved requests are left out because
 * nothing has been collected for them, which includes those waiting for a new specimen.
 */
export const laboratorySamples = (sample: Sample): object[] =>
  atWork(sample, 'sample_collected', 'in_progress', 'completed').map((request, index) => {
    // The first test decides: a full blood count with urea and electrolytes is shown as Blood in
    // an EDTA tube. A request without a known first test counts as blood.
    const { sampleType = 'blood' } = TESTS.get(request.tests[0]?.testCode ?? '') ?? {};
    const _id = sampleId('laboratory sample', request._id);
    const asked = Date.parse(request.requestDate);
    // Puts the collection at three tenths of the time since the request, so one made 200 minutes
    // ago was collected 140 minutes ago. That is before the completion of the desk's requests,
    // which comes after about three quarters.
    const collectedAt = new Date(asked + 0.3 * (Date.now() - asked)).toISOString();
    return {
      _id,
      id: _id,
      facilityId: LABORATORY_ID,
      laboratoryId: LABORATORY_ID,
      requestId: request._id,
      barcode: `LAB${String(260_100 + index)}`,
      sampleType: capital(sampleType ?? ''),
      containerType: CONTAINERS[sampleType] ?? 'Other',
      collectedByName: COLLECTORS[index % COLLECTORS.length],
      collectedAt,
      collectionTime: collectedAt,
      status: request.status === 'completed' ? 'completed' : 'collected',
      createdAt: collectedAt,
    };
  });

/**
 * Each value lies beyond the critical limits in the test tables: potassium above 6, sodium below
 * 120, creatinine above 354. They have to be kept in step with those limits.
 */
const CRITICAL: Record<string, number> = { K: 6.8, NA: 114, CREA: 742 };

/** One for each test of the requests that are at work; the finished ones have their values. */
export function laboratoryResults(sample: Sample): object[] {
  const dice = sample.dice('laboratory results');
  let told = 0;
  return atWork(sample, 'approved', 'sample_collected', 'in_progress', 'completed').flatMap(request => {
    const isDone = request.status === 'completed';
    // Picks one test of a critical request and moves on by one with each such request. Three in a
    // row for K, NA and CREA thus show 6.8, 114 and 742 in turn. With -1 no test matches.
    const found = isDone && request.hasCriticalResults ? told++ % request.tests.length : -1;
    return request.tests.map(({ _id: testId, testCode, testName }, index) => {
      const fields = TESTS.get(testCode)?.fields ?? [];
      const isCritical = index === found;
      // Values are drawn for unfinished requests too, though only finished ones show them.
      // Skipping those draws would shift the dice and change the values that follow.
      const values = fields.map(field => [
        field.fieldName,
        isCritical ? CRITICAL[testCode] : measured(field, dice),
      ]);
      // Made of request and test code, so the same code must not appear twice in one request.
      const _id = sampleId('laboratory result', `${request._id} ${testCode}`);
      return {
        _id,
        id: _id,
        facilityId: LABORATORY_ID,
        laboratoryId: LABORATORY_ID,
        requestId: request._id,
        testId,
        testCode,
        testName,
        status: isDone ? 'verified' : 'pending',
        ...(isDone && {
          values: Object.fromEntries(values),
          isCritical,
          verifiedByName: 'Linda Vele',
          resultedAt: request.completedAt,
          equipmentId: instrumentFor(testCode),
        }),
        createdAt: request.requestDate,
      };
    });
  });
}
