/*
 * Makes up alarming results from three sources: fixed findings for inpatients, the critical rows
 * of the laboratory, and one outside test. The first two are joined in one list and share a shape,
 * while the outside ones carry name and unit at the top and have no fields. The last function
 * reads the tables of alarms back and brings both shapes into one for the patient's record.
 * Laboratory rows keep their _id on the way, and by that they are recognised and left out there.
 */
import { type Sample, sampleId } from '../kit/sample';
import type { Encounter } from './encounters';
import { TESTS } from './laboratoryTests';
import type { Patient } from './patients';

type Finding = [test: string, value: string, unit: string, range: string, request: string];

const FINDINGS: Finding[] = [
  ['Potassium', '6.8', 'mmol/L', '3.5 - 5.1', 'Urea and electrolytes'],
  ['Haemoglobin', '5.9', 'g/dL', '11.5 - 16.5', 'Full blood count'],
  ['Glucose', '2.1', 'mmol/L', '3.9 - 7.8', 'Glucose'],
  ['Platelets', '14', 'x10^9/L', '150 - 400', 'Full blood count'],
  ['Sodium', '114', 'mmol/L', '135 - 145', 'Urea and electrolytes'],
];

const HOUR = 3_600_000;

/**
 * What the laboratory found in the last hours and nobody has taken note of: two for each doctor in the wards. The first of all
 * patients, with whom people try things, has none.
 */
export const criticalResults = (sample: Sample): object[] => [...ofWards(sample), ...ofLaboratory(sample)];

function ofWards(sample: Sample): object[] {
  // Undefined when there are no patients, and then no stay is left out on its account.
  const first = sample.rows<Patient>('ehr/patients')[0]?._id;
  const stays = sample
    .rows<Encounter>('ehr/encounters')
    .filter(stay => stay.status === 'active' && stay.type === 'IPD' && stay.patientId !== first);
  const patients = new Map(sample.rows<Patient>('ehr/patients').map(each => [each._id, each]));
  // Counts by doctor how many results have been given out, so that a third stay of the same doctor
  // yields nothing.
  const told = new Map<string, number>();
  // The index counts skipped stays too, so the request numbers may have gaps and the findings go
  // round by stay, not by result.
  return stays.flatMap((stay, index) => {
    const count = told.get(stay.doctorId) ?? 0;
    if (count === 2) return [];
    told.set(stay.doctorId, count + 1);
    const [testName, value, unit, referenceRange, panel] = FINDINGS[index % FINDINGS.length]!;
    const _id = sampleId('critical result', stay._id);
    // The first result of a doctor is 0.3 hours old, that is 18 minutes, and the second 1.7 hours,
    // or 102 minutes. Both are reckoned from the clock at the time of the call.
    const resultedAt = new Date(Date.now() - (0.3 + count * 1.4) * HOUR).toISOString();
    return {
      _id,
      id: _id,
      testName,
      value: `${value} ${unit}`,
      fields: [{ name: testName, value, unit, referenceRange, flag: 'critical' }],
      panel,
      patientId: stay.patientId,
      patientName: patients.get(stay.patientId)?.fullName,
      room: [stay.ward, stay.bedNumber].filter(Boolean).join(' · '),
      doctorId: stay.doctorId,
      orderedBy: stay.doctorName,
      requestNumber: `LAB-${String(9_000 + index)}`,
      resultedAt,
      facilityId: stay.facilityId,
      createdAt: resultedAt,
    };
  });
}

interface Found {
  requestId: string;
  testCode: string;
  testName: string;
  values?: Record<string, number>;
  isCritical?: boolean;
  resultedAt: string;
}

/** What stands in the laboratory's own list, where somebody has yet to ring the ward. */
function ofLaboratory(sample: Sample): object[] {
  // By _id, because a result knows only its requestId while patient, doctor and number stand on
  // the request.
  const requests = new Map(sample.rows('lis/requests').map(each => [each._id, each]));
  return sample
    .rows<Found>('lis/results')
    .filter(({ isCritical }) => isCritical)
    .map(({ _id, requestId, testCode, testName, values = {}, resultedAt }) => {
      // A critical result needs its request here: without one, taking it apart would throw.
      const { patientId, doctorId, requestNumber, ...request } = requests.get(requestId)!;
      // Only the first field of a test is shown, even if the test has several. The testCode must
      // be known to TESTS.
      const { fieldName, unit, referenceRange: usual } = TESTS.get(testCode)!.fields[0]!;
      const value = values[fieldName];
      // Stays undefined for a field without a usual range.
      const referenceRange = usual && `${usual.low} - ${usual.high}`;
      return {
        _id,
        id: _id,
        testName,
        value: `${value} ${unit}`,
        fields: [{ name: testName, value, unit, referenceRange, flag: 'critical' }],
        panel: testName,
        patientId,
        doctorId,
        orderedBy: request.requestingClinicianName,
        requestNumber,
        resultedAt,
        facilityId: request.requestingFacilityId,
        createdAt: resultedAt,
      };
    });
}

/** The same from outside providers: one for the first doctor who has a patient there. */
export function externalCriticals(sample: Sample): object[] {
  const stays = sample.rows<Encounter>('ehr/encounters').filter(stay => stay.status === 'active');
  const patients = new Map(sample.rows<Patient>('ehr/patients').map(each => [each._id, each]));
  // One result for each doctor with an active inpatient stay, tied to the first such stay in the
  // order of the rows. Unlike in the wards above, the first patient is not left out.
  const seen = new Set<string>();
  return stays.flatMap(stay => {
    if (stay.type !== 'IPD' || seen.has(stay.doctorId)) return [];
    seen.add(stay.doctorId);
    const _id = sampleId('external result', stay._id);
    const resultedAt = new Date(Date.now() - 3 * HOUR).toISOString();
    return {
      _id,
      itemId: _id,
      name: 'Troponin I',
      value: '3.4',
      unit: 'ng/mL',
      domain: 'lab',
      patientId: stay.patientId,
      patientName: patients.get(stay.patientId)?.fullName,
      placerOrderNumber: `EXT-${stay._id.slice(0, 6).toUpperCase()}`,
      resultedAt,
      doctorId: stay.doctorId,
      facilityId: stay.facilityId,
      createdAt: resultedAt,
    };
  });
}

interface Critical {
  _id: string;
  testName?: string;
  name?: string;
  value: string;
  unit?: string;
  /**
   * Holds the bare number beside its unit. The value at the top may have the unit in it, such as
   * "6.8 mmol/L", which Number would turn into NaN.
   */
  fields?: [{ value: string; unit: string; referenceRange: string }];
  patientId: string;
  facilityId: string;
  orderedBy?: string;
  resultedAt: string;
}

/** Both kinds as they stand in the patient's record: whoever opens it after the alarm finds the value there. */
export function recordedCriticals(sample: Sample): object[] {
  // Results of the laboratory have a row of their own in lis/results, so these ids are kept out of
  // the list made here.
  const inLaboratory = new Set(sample.rows('lis/results').map(({ _id }) => _id));
  const released = sample.rows<Critical>('ehr/critical-results').filter(({ _id }) => !inLaboratory.has(_id));
  // Where there are fields, value and unit come from them; the outside results have none and fall
  // back on their own. So "6.8" becomes 6.8 from the fields, and "3.4" becomes 3.4 from the top.
  return [...released, ...sample.rows<Critical>('ehr/external-criticals')].map(
    ({ _id, testName, name, fields, value, unit, ...result }) => ({
      _id,
      id: _id,
      testName: testName ?? name,
      value: Number(fields?.[0].value ?? value),
      unit: fields?.[0].unit ?? unit,
      referenceRange: fields?.[0].referenceRange,
      flag: 'critical',
      status: 'completed',
      patientId: result.patientId,
      facilityId: result.facilityId,
      orderedBy: result.orderedBy,
      resultedAt: result.resultedAt,
      createdAt: result.resultedAt,
    }),
  );
}
