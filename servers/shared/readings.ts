import { vitalsIn } from '#core/clinical/vitalsInForms';
import { typedNumber } from '#core/kit/typedNumber';
import { refuse } from '../kit/answers';
import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import type { BirthEntry } from '../sample/births';
import type { Reading } from '../sample/care';
import type { Encounter } from '../sample/encounters';
import type { Patient } from '../sample/patients';
import { observedIn } from './formMoments';
import { answersInOwnForms } from './formNumbers';
import { readable } from './recordRows';

/** Each kind of reading: the field of its value, its usual unit, and how answers name it. */
export const READING_KINDS: Readonly<Record<string, { field: string; unit: string; list: string }>> = {
  glucose: { field: 'level', unit: 'mg/dL', list: 'glucose' },
  'heart-rate': { field: 'rate', unit: 'bpm', list: 'heartRate' },
  'blood-pressure': { field: 'systolic', unit: 'mmHg', list: 'bloodPressure' },
  temperature: { field: 'temperature', unit: 'C', list: 'temperature' },
  'oxygen-saturation': { field: 'saturation', unit: '%', list: 'oxygenSaturation' },
  'respiratory-rate': { field: 'rate', unit: 'breaths/min', list: 'respiratoryRate' },
  'pain-score': { field: 'score', unit: '/10', list: 'painScore' },
  weight: { field: 'weight', unit: 'kg', list: 'weight' },
  height: { field: 'height', unit: 'cm', list: 'height' },
};

/** A clock that is fast must not hide the readings of the next hours: what lies ahead was taken as it arrives. */
export function takenAt(told: unknown): string {
  const at = Date.parse(String(told ?? ''));
  return Number.isNaN(at) || at > Date.now() + 60_000 ? new Date().toISOString() : new Date(at).toISOString();
}

/** Of a value that the laboratory found. */
export const LABORATORY = 'laboratory';

const ON_THE_WAY_OUT = 15 * 60_000;

/**
 * When a reading of a unit was taken. One that waited on a device counts although the patient has left since; nobody
 * measures there who has left.
 */
export function takenInUnit(told: unknown, leftAt: unknown, refusal: string): string {
  const at = takenAt(told);
  if (leftAt && Date.parse(at) > Date.parse(String(leftAt)) + ON_THE_WAY_OUT) refuse(422, refusal);
  return at;
}

/** Under which names a form sends a kind, and by how much its unit differs from the usual one. */
type Names = Readonly<Record<string, string | readonly [field: string, factor: number]>>;

const INTENSIVE_CARE: Names = {
  'heart-rate': 'heartRate',
  'respiratory-rate': 'respiratoryRate',
  'oxygen-saturation': 'spo2',
  temperature: 'temperature',
  systolic: 'systolicBP',
  diastolic: 'diastolicBP',
};
const NEWBORN_UNIT: Names = {
  'heart-rate': 'heartRateBpm',
  'respiratory-rate': 'respiratoryRateBpm',
  'oxygen-saturation': 'oxygenSaturationPercent',
  temperature: 'temperatureCelsius',
  glucose: ['bloodGlucoseMmol', 18.016],
  weight: ['weightGrams', 0.001],
  systolic: 'systolicBp',
  diastolic: 'diastolicBp',
};
const GROWTH: Names = { weight: 'weight', height: 'height' };
const TRIAGE: Names = {
  'heart-rate': 'heartRate',
  'respiratory-rate': 'respiratoryRate',
  'oxygen-saturation': 'oxygenSaturation',
  temperature: 'temperature',
  'pain-score': 'painScore',
  weight: 'weight',
  systolic: 'bloodPressureSystolic',
  diastolic: 'bloodPressureDiastolic',
};

export const INTENSIVE = 'intensive care';
/** Of a sheet or a form that measures beside other things. */
export const IN_FORM = 'form';

export const OF_NEWBORN = 'NEONATAL_OBSERVATION';
const MEASURING_FORMS: Readonly<Record<string, Names>> = {
  RECORD_OF_LABOUR: { 'heart-rate': 'pulse' },
  POST_DELIVERY_OBSERVATION: { 'heart-rate': 'pulse' },
  [OF_NEWBORN]: { temperature: 'temperature', 'respiratory-rate': 'breaths' },
  RESPIRATORY_ASSESSMENT: { 'oxygen-saturation': 'saturation' },
};

/** Whoever has her newborn's record open writes down there how she is. */
const OF_MOTHER = ['RECORD_OF_LABOUR', 'POST_DELIVERY_OBSERVATION'];

const FORMS = { 'nicu-vitals': NEWBORN_UNIT, 'growth-patient-vitals': GROWTH };

/** In which form a reading stands that was measured with others, and in which fields; nothing for one that stands alone. */
export function formOf(call: Call, readingId: string) {
  const [rowId, kind = ''] = readingId.split(' ');
  for (const [name, names] of Object.entries(FORMS)) {
    const table = call.table(`ehr:${name}`);
    const row = kind ? table.get(rowId) : undefined;
    const kinds = kind === 'blood-pressure' ? ['systolic', 'diastolic'] : [kind];
    const fields = kinds.map(each => String([names[each]].flat()[0]));
    // How thin a child is was reckoned from it.
    if (row) return { table, row, fields: names === GROWTH ? [...fields, 'zScore'] : fields };
  }
  return undefined;
}

/** What somebody has measured, in the names of the unit's own form. */
export const inUnitsForm = (readings: readonly Reading[]): Fields =>
  Object.assign(
    {},
    ...readings.map(reading =>
      reading.kind === 'blood-pressure'
        ? { systolicBP: reading.systolic, diastolicBP: reading.diastolic }
        : reading.kind in INTENSIVE_CARE && {
            [String(INTENSIVE_CARE[reading.kind])]: inUsualUnit(reading),
          },
    ),
  );

/** Stored forms never change, and a long stay in intensive care has thousands: each is taken apart once. */
const takenApart = new WeakMap<Row, { about: Fields; readings: readonly Reading[] }>();

/** A form with many values as the single readings that wards record. */
function readingsIn(row: Row, names: Names, values: Fields, about: Fields): readonly Reading[] {
  const known = takenApart.get(row);
  // Whose it is may be corrected in the stay that it belongs to.
  if (known && known.about.patientId === about.patientId && known.about.encounterId === about.encounterId)
    return known.readings;
  const readings = takeApart(row, names, values, about);
  takenApart.set(row, { about, readings });
  return readings;
}

function takeApart(row: Row, names: Names, values: Fields, about: Fields): readonly Reading[] {
  const numberOf = (kind: string): number | undefined => {
    const [field, factor] = [names[kind] ?? ''].flat() as [string, number?];
    const value = values[field];
    if (typeof value !== 'number') return undefined;
    return factor ? Math.round(value * factor * 100) / 100 : value;
  };
  const { _id, recordedAt, createdAt, facilityId, recordedBy, recordedByName } = row;
  const reading = (kind: string, value: unknown, fields: Fields): Reading =>
    Object.freeze({
      recordedBy,
      recordedByName,
      createdAt,
      ...about,
      ...fields,
      _id: `${_id} ${kind}`,
      id: `${_id} ${kind}`,
      kind,
      value,
      unit: READING_KINDS[kind]?.unit,
      patientId: String(about.patientId),
      recordedAt: String(about.recordedAt ?? recordedAt ?? createdAt),
      facilityId: String(facilityId ?? ''),
    });
  const [systolic, diastolic] = [numberOf('systolic'), numberOf('diastolic')];
  const hasPressure = systolic !== undefined || diastolic !== undefined;
  return [
    ...Object.entries(READING_KINDS).flatMap(([kind, { field }]) => {
      const value = numberOf(kind);
      // The same saturation is another finding with more oxygen.
      const { fio2 } = kind === 'oxygen-saturation' ? values : {};
      const fields = { [field]: value, ...(typeof fio2 === 'number' && { fio2 }) };
      return value === undefined ? [] : [reading(kind, value, fields)];
    }),
    ...(hasPressure
      ? [reading('blood-pressure', `${systolic ?? '?'}/${diastolic ?? '?'}`, { systolic, diastolic })]
      : []),
  ];
}

const SHORT_FOR_SUGAR = String.raw`\b(?:[cfr]b[sg]|fpg|bsl|glu)\b`;
const OF_SUGAR = new RegExp(
  `^(glucose|sugar|fasting|random|blood|plasma|serum|venous|capillary|level|${SHORT_FOR_SUGAR}|[\\s,()-])+$`,
  'i',
);
const NAMES_SUGAR = new RegExp(`glucose|sugar|${SHORT_FOR_SUGAR}`, 'i');
/** Whatever the laboratory calls it: "Glucose, fasting", "Random blood sugar (RBS)". That of urine is another test. */
export const isBloodSugar = (testName: string): boolean =>
  OF_SUGAR.test(testName) && NAMES_SUGAR.test(testName);
const MG_PER_MMOL = 18.016;
const DAY = 86_400_000;

/** When the blood of a result was taken that alarms before its report is sent. */
export function takenFor(call: Call, resultId: string): unknown {
  const result = call.table('lis:results').get(resultId);
  return (
    result && call.table('lis:samples').by('requestId' as '_id', String(result.requestId))[0]?.collectedAt
  );
}

/** The sugar that the laboratory found, also before its report is sent: the last finger-prick may be weeks old. */
function ofLaboratory(call: Call, patientId: string): Reading[] {
  const found = (table: string) =>
    readable(call, 'lab-results', patientId, call.table(table).by('patientId' as '_id', patientId))
      .filter(({ testName }) => isBloodSugar(String(testName)))
      .flatMap((row): Reading[] => {
        const told = `${String(row.value)} ${String(row.unit ?? '')}`;
        // "<1.1" is as low as a sugar can be found, and no missing one.
        const number = typedNumber(/\d+([.,]\d+)*/.exec(told)?.[0] ?? '');
        if (!number) return [];
        const level = /mmol/i.test(told) ? Math.round(number * MG_PER_MMOL) : number;
        const facts = { kind: 'glucose', level, value: level, unit: 'mg/dL', testType: LABORATORY };
        const recordedAt = String(row.collectedAt ?? takenFor(call, row._id) ?? row.resultedAt);
        const by = { recordedByName: 'Laboratory', source: LABORATORY, facilityId: String(row.facilityId) };
        return [{ ...facts, ...by, _id: row._id, id: row._id, patientId, recordedAt }];
      });
  const sent = found('ehr:lab-results');
  const isSent = ({ value, recordedAt }: Reading) =>
    sent.some(
      each => each.value === value && Math.abs(Date.parse(each.recordedAt) - Date.parse(recordedAt)) < DAY,
    );
  return [...sent, ...found('ehr:critical-results').filter(each => !isSent(each))];
}

const NEWBORN = 28 * DAY;
/** Twins are born within it, and no other children of one mother. */
const ONE_BIRTH = 7 * DAY;

/** One that was registered twice by mistake, and taken out again, has no twin. */
const isMeant = ({ isActive }: Patient): boolean => isActive !== false;

/** No child is born further from the day on which it was due. */
const AROUND_DUE = 140 * DAY;

const isWithin = (most: number, one: unknown, other: unknown) =>
  Math.abs(Date.parse(String(one)) - Date.parse(String(other))) < most;

/** How many were born alive with a child, itself as well, by the register of births and its mother's pregnancy. */
function countBorn(call: Call, { linkedMotherId, dateOfBirth, numberOfBirths }: Patient): number {
  const births = call
    .table<BirthEntry>('ehr:births')
    .by('motherId', String(linkedMotherId))
    .filter(each => isWithin(ONE_BIRTH, each.dateOfBirth ?? each.dateOfDelivery, dateOfBirth));
  const areTwins =
    births.some(({ isMultipleBirth }) => isMultipleBirth) ||
    call
      .table('ehr:pregnancies')
      .by('patientId', String(linkedMotherId))
      .some(each => each.isTwins && isWithin(AROUND_DUE, each.estimatedDeliveryDate, dateOfBirth));
  const stillborn = births.filter(({ recordType }) => recordType === 'stillbirth').length;
  return Math.max(Number(numberOfBirths ?? 1), areTwins ? 2 : 1) - stillborn;
}

/** Everybody who was born with a child, the child itself as well: it stands for those who have no record yet. */
function bornWith(call: Call, child: Patient): Patient[] {
  const known = call
    .table<Patient>('ehr:patients')
    .by('linkedMotherId', String(child.linkedMotherId))
    .filter(
      each =>
        each._id === child._id || (isMeant(each) && isWithin(ONE_BIRTH, each.dateOfBirth, child.dateOfBirth)),
    );
  const missing = Math.max(0, countBorn(call, child) - known.length);
  return [...known, ...Array<Patient>(missing).fill(child)];
}

const sheetsOfNewborns = (call: Call, motherId: string): Row[] =>
  call
    .table('ehr:clinical-form-entries')
    .by('patientId', motherId)
    .filter(({ formCode }) => formCode === OF_NEWBORN);

/** On the mother's record stands how her newborn is; of twins nobody knows which one was measured. */
const sheetsOnMother = (call: Call, patient: Patient): Row[] =>
  patient.linkedMotherId && bornWith(call, patient).length === 1
    ? sheetsOfNewborns(call, String(patient.linkedMotherId))
    : [];

const columnsOf = (names: Names) => Object.values(names).flat().map(String);

function inForm(call: Call, patient: Patient, row: Row): readonly Reading[] {
  const names = MEASURING_FORMS[String(row.formCode)];
  if (!names) return [];
  const at = observedIn(call, row, columnsOf(names));
  const age = at - Date.parse(patient.dateOfBirth);
  if (OF_MOTHER.includes(String(row.formCode)) && age < NEWBORN) return [];
  // The day of birth may be known without its hour.
  if (row.formCode === OF_NEWBORN && !(age > -DAY && age < NEWBORN)) return [];
  const about = {
    patientId: patient._id,
    encounterId: row.patientId === patient._id ? row.admissionId : undefined,
    recordedAt: new Date(at).toISOString(),
    recordedBy: row.authorId,
    recordedByName: row.authorName,
    source: IN_FORM,
  };
  return readingsIn(row, names, { ...row, ...(row.data as Fields) }, about);
}

function ofForms(call: Call, id: string): Reading[] {
  const patient = call.table<Patient>('ehr:patients').get(id);
  if (!patient) return [];
  const own = call.table('ehr:clinical-form-entries').by('patientId', id);
  return [...own, ...sheetsOnMother(call, patient)].flatMap(row => inForm(call, patient, row));
}

function newbornsOf(call: Call, motherId: string): readonly Patient[] {
  const children = call.table<Patient>('ehr:patients').by('linkedMotherId', motherId);
  const [last] = children.filter(isMeant).sort((a, b) => b.dateOfBirth.localeCompare(a.dateOfBirth));
  const isNewborn = last && Date.parse(last.dateOfBirth) > Date.now() - NEWBORN;
  return isNewborn ? bornWith(call, last) : [];
}

/** A mother's newborns, where she has several. */
export function twinsOf(call: Call, motherId: string): readonly Patient[] {
  const together = newbornsOf(call, motherId);
  return together.length > 1 ? together : [];
}

/**
 * Newborns are observed before anybody has made them a record: only their mother's sheets tell of them. They were born when
 * the first line was written, or soon before.
 */
export function unregisteredOf(call: Call, motherId: string): readonly Patient[] {
  const lines = sheetsOfNewborns(call, motherId);
  if (lines.length === 0 || newbornsOf(call, motherId).length > 0) return [];
  const times = lines
    .map(row => observedIn(call, row, columnsOf(MEASURING_FORMS[OF_NEWBORN]!)))
    .filter(at => at > Date.now() - NEWBORN);
  if (times.length === 0) return [];
  const child = { _id: motherId, dateOfBirth: new Date(Math.min(...times)).toISOString() } as Patient;
  const isTwins = call.table('ehr:pregnancies').by('patientId', motherId).at(-1)?.isTwins;
  return isTwins ? [child, child] : [child];
}

/** What the sheet on a mother's record tells of newborns that it doesn't name, oldest first. */
export function readingsOnMother(call: Call, motherId: string, [child]: readonly Patient[]): Reading[] {
  if (!child) return [];
  return sheetsOfNewborns(call, motherId)
    .flatMap(row => inForm(call, child, row))
    .sort(byTime);
}

const OF_ITSELF: Names = Object.fromEntries(
  [...Object.keys(READING_KINDS), 'systolic', 'diastolic'].map(kind => [kind, kind]),
);

/** What a hospital's own forms ask for, line by line. */
const ofOwnForms = (call: Call, patientId: string): Reading[] =>
  answersInOwnForms(call, patientId, { asked: 'vitals', read: vitalsIn }).flatMap(({ id, at, answers }) => {
    const entry = call.table('ehr:custom-form-entries').need(id.split(' ')[0]);
    const about = {
      patientId,
      encounterId: entry.encounterId,
      recordedAt: new Date(at).toISOString(),
      recordedBy: entry.submittedById,
      recordedByName: entry.submittedByName,
      source: IN_FORM,
    };
    return takeApart({ ...entry, _id: id }, OF_ITSELF, Object.assign({}, ...answers), about);
  });

const HOUR = DAY / 24;

/** Many forms ask once more for what somebody has just measured: the same value is no new reading, and alarms nobody anew. */
function withoutCopies(inForms: readonly Reading[], measured: readonly Reading[]): Reading[] {
  const isCopyOf = (form: Reading) => (each: Reading) => {
    const later = Date.parse(form.recordedAt) - Date.parse(each.recordedAt);
    return each.kind === form.kind && each.value === form.value && later >= 0 && later < HOUR;
  };
  return inForms.filter(form => !measured.some(isCopyOf(form)));
}

/** What wards, visits, growth charts, triage, intensive care, the newborn unit and forms have measured, whoever may read it. */
function measuredOf(call: Call, id: string): Reading[] {
  const own = (table: string) => call.table(`ehr:${table}`).by('patientId', id);
  const ofWards = call.table<Reading>('ehr:patient-vitals').by('patientId', id);
  const ofGrowth = own('growth-patient-vitals').flatMap(row =>
    readingsIn(row, GROWTH, row, { patientId: id }),
  );
  const ofTriage = own('emergency-triages').flatMap(row =>
    readingsIn(
      row,
      TRIAGE,
      { ...(row.triageAssessment as Fields), ...(row.vitals as Fields) },
      { patientId: id, encounterId: row.emergencyVisitId, source: 'emergency' },
    ),
  );
  const ofIntensiveCare = call
    .table<Encounter>('ehr:encounters')
    .by('patientId', id)
    .filter(stay => stay.type === 'IPD')
    .flatMap(stay =>
      call
        .table('ehr:icu-vitals')
        .by('icuAdmissionId', stay._id)
        .flatMap(row =>
          readingsIn(row, INTENSIVE_CARE, row, {
            patientId: id,
            encounterId: stay._id,
            source: INTENSIVE,
          }),
        ),
    );
  const ofNewbornUnit = own('nicu-admissions').flatMap(stay =>
    call
      .table('ehr:nicu-vitals')
      .by('nicuAdmissionId', stay._id)
      .flatMap(row =>
        readingsIn(row, NEWBORN_UNIT, row, {
          patientId: id,
          encounterId: stay.encounterId,
          notes: row.notes,
        }),
      ),
  );
  const measured = [...ofWards, ...ofGrowth, ...ofTriage, ...ofIntensiveCare, ...ofNewbornUnit];
  return [...measured, ...withoutCopies([...ofForms(call, id), ...ofOwnForms(call, id)], measured)];
}

const byTime = (a: Reading, b: Reading) => a.recordedAt.localeCompare(b.recordedAt);

/** Everything that was measured of a patient, oldest first, wherever it was, with sugar in the laboratory. */
export function readingsOf(call: Call, patientId: unknown): Reading[] {
  const id = String(patientId);
  const measured = readable(call, 'patient-vitals', id, measuredOf(call, id));
  return [...measured, ...ofLaboratory(call, id)].sort(byTime);
}

/** What one hospital has measured, oldest first, for whom it shares it with. */
export const readingsAt = (call: Call, patientId: string, facilityId: string): Reading[] =>
  measuredOf(call, patientId)
    .filter(each => !each.facilityId || each.facilityId === facilityId)
    .sort(byTime);

const KILOGRAMS: Readonly<Record<string, number>> = { g: 0.001, lb: 0.45359237, lbs: 0.45359237 };

/** Some wards measure in other units. */
export const inUsualUnit = ({ value, unit }: Partial<Reading> & Fields): number => {
  const number = Number(value);
  const factor = KILOGRAMS[String(unit)];
  if (factor) return Math.round(number * factor * 100) / 100;
  if (unit === 'F') return Math.round(((number - 32) * 50) / 9) / 10;
  return unit === 'mmol/L' ? Math.round(number * MG_PER_MMOL) : number;
};

/** Those of a stay, with the visit that led to it. */
export const readingsOfStay = (
  call: Call,
  { patientId, startedAt }: Pick<Encounter, 'patientId' | 'startedAt'>,
): Reading[] =>
  readingsOf(call, patientId).filter(
    ({ recordedAt }) => Date.parse(recordedAt) >= Date.parse(startedAt) - DAY,
  );

/** The newest reading of each kind, by the time at which it was taken. */
export function latestOf(readings: readonly Reading[]): Fields {
  const latest: Fields = {};
  for (const each of readings.toSorted((a, b) => a.recordedAt.localeCompare(b.recordedAt))) {
    const kind = READING_KINDS[each.kind];
    if (kind) latest[kind.list] = each;
    if (each.kind === 'blood-pressure')
      Object.assign(latest, { systolicBP: each.systolic, diastolicBP: each.diastolic });
    latest.recordedAt = each.recordedAt;
  }
  return latest;
}
