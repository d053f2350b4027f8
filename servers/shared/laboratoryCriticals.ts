import { asAmended } from '#areas/laboratory/services/amendments';
import type { Measured } from '#core/clinical/patientWarnings';
import { momentText } from '#core/kit/dates';
import { accountName, accountsOf } from '../kit/accounts';
import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import { onTheWall } from '../kit/wallClock';
import type { Encounter } from '../sample/encounters';
import type { Patient } from '../sample/patients';
import type { Department } from '../sample/places';
import type { StaffMember } from '../sample/staff';
import { readsSexualHealth } from './carers';
import { NO_VISIT, type Request, requestsOf, resultsOf } from './laboratory';
import { isDoubtful } from './laboratoryControls';
import { notify, worksHere } from './notifications';
import { isDoctorAtWork, onCallFor, orOnCall } from './onCall';
import { carersNow, patientNow } from './patientNow';
import { isBloodSugar, LABORATORY, readingsOf, takenFor } from './readings';
import { tellsOfSexualHealth } from './referrals/scope';
import { servedHospitals } from './servedHospitals';
import { isOnLeave } from './staffPerson';

/** Where dangerous results lie until somebody who cares for the patient has taken note. */
const TABLES = {
  laboratory: 'ehr:critical-results',
  outside: 'ehr:external-criticals',
  imaging: 'ehr:imaging-requests',
} as const;
export type CriticalSource = keyof typeof TABLES;

/** The names of the mark in each: imaging keeps its own requests, whose report alone is critical. */
const marksOf = (source: CriticalSource) =>
  source === 'imaging'
    ? (['criticalAcknowledgedAt', 'criticalAcknowledgedBy'] as const)
    : (['acknowledgedAt', 'acknowledgedBy'] as const);

const isAlarm = (source: CriticalSource, row: Row): boolean =>
  source !== 'imaging' ||
  (row.resultStatus === 'critical' && ['reported', 'dispatched'].includes(String(row.status)));

const isOpen = (source: CriticalSource, row: Row): boolean =>
  isAlarm(source, row) && !row[marksOf(source)[0]];

/** When those who care for the patient could read it. */
const foundAt = (source: CriticalSource, row: Row): unknown =>
  source === 'imaging' ? row.reportedAt : row.resultedAt;

const what = (row: Fields) => row.testName ?? row.name ?? row.studyDescription ?? row.bodyPart;
/** Nothing left of something is a number, too: "0 x10^9/L". */
export const foundText = (row: Fields) =>
  [String(row.value ?? asAmended(String(row.impression ?? ''))), row.unit].filter(Boolean).join(' ') +
  (row.isDoubtful ? ', may be wrong' : '');

/** Each value of an alarm on its own: of a blood count, the platelets are seldom the first. */
export function valuesIn(row: Row): Fields[] {
  const lines = Array.isArray(row.fields) ? (row.fields as Fields[]) : [];
  return lines.length > 0 ? lines : [row];
}

/** Says of each value whether its instrument has measured wrongly: whoever treats it has seldom read the notice. */
function withDoubts<T extends Row>(call: Call, row: T): T {
  const isWrong = (value: Fields) => isDoubtful(call, row._id, what(value));
  const fields = valuesIn(row).map(value => ({ ...value, isDoubtful: isWrong(value) }));
  if (!fields.some(each => each.isDoubtful)) return row;
  return { ...row, isDoubtful: isWrong(row), fields: row.fields && fields };
}

/** "Potassium", "6.9 mmol/L": what a medicine is compared with. */
export const measuredIn = (value: Fields): Measured => ({
  name: String(what(value) ?? ''),
  value: foundText(value),
});

/** "Potassium 6.9 mmol/L" */
export const valueText = (value: Fields): string => `${String(what(value))} ${foundText(value)}`.trim();

const LONG = 60;

/** The same for heads and lists: a picture's findings fill a page, and then its name alone is the alarm. */
export function alarmText(value: Fields): string {
  const text = valueText(value);
  return text.length > LONG ? `${String(what(value) ?? 'Result')}: critical` : text;
}

/** Found and released, but its report has not left the laboratory. */
function isPreliminary(call: Call, id: string): boolean {
  const request = requestsOf(call).get(resultsOf(call).get(id)?.requestId);
  return request !== undefined && !request.dispatchedAt;
}

/** That something is dangerous is for everybody who has the patient before them; what it is may be for fewer. */
function asReadBy(call: Call, row: Row): Row {
  const tells = [row, ...valuesIn(row)].some(value =>
    tellsOfSexualHealth({ testName: what(value), name: row.panel }),
  );
  if (!tells || readsSexualHealth(call)) return row;
  const hidden = { name: undefined, panel: undefined, unit: undefined, fields: [] };
  return { ...row, ...hidden, testName: 'Laboratory result', value: 'critical' };
}

/** What is older speaks of another illness. */
const LONGEST = 30 * 86_400_000;

/** A pharmacy hands out medicines for the hospitals that have chosen it: what is dangerous there is for it as well. */
const isForHere = (call: Call, patientId?: string) => {
  const places: readonly unknown[] = [call.facilityId, ...servedHospitals(call)];
  return (row: Row) => {
    const { facilityId, resultedAt } = row;
    if (facilityId) return places.includes(facilityId);
    // Found in somebody who came to the laboratory alone, it is for whoever has them before them since.
    const isRecent = resultedAt !== undefined && String(resultedAt) >= agoIso(LONGEST);
    return (
      isRecent &&
      (patientId !== undefined || places.includes(hospitalOf(call, { patientId: String(row.patientId) })))
    );
  };
};

/** What is open at this facility, with the name and the place of now. */
export function openCriticals(
  call: Call,
  sources: readonly CriticalSource[] = ['laboratory', 'imaging', 'outside'],
  patientId?: string,
): (Row & { source: CriticalSource })[] {
  // For the dead nobody can do anything: they would hide those for whom somebody can.
  const isDead = (row: Row) => call.table<Patient>('ehr:patients').get(row.patientId)?.isDeceased;
  return sources.flatMap(source => {
    const table = call.table(TABLES[source]);
    const rows = patientId
      ? table.by('patientId', patientId)
      : [call.facilityId, undefined].flatMap(place => table.by('facilityId', place));
    return rows
      .filter(isForHere(call, patientId))
      .filter(row => isOpen(source, row) && !isDead(row))
      .map(row => asReadBy(call, withDoubts(call, row)))
      .map(row => {
        const { ward, bedNumber, patientName, responsibleDoctorId } = patientNow(
          call,
          row.patientId,
          row.facilityId,
        );
        return {
          ...row,
          text: valuesIn(row).map(valueText).join(', '),
          ...(source === 'imaging' && { resultedAt: foundAt(source, row) }),
          ...(source === 'laboratory' && isPreliminary(call, row._id) && { status: 'preliminary' }),
          source,
          ward,
          bedNumber,
          responsibleDoctorId,
          patientName: patientName ?? row.patientName,
          room: [ward, bedNumber].filter(Boolean).join(' · ') || NO_VISIT,
        };
      });
  });
}

interface SentValue {
  name: string;
  value: string;
  at: string;
  /** Of outside providers: it was taken between `at` and then. */
  until?: string;
  /** The laboratory's own result; outside providers have others. */
  resultId?: unknown;
}

interface OutsideResult extends Fields {
  name: string;
  at: string;
  until: string;
}

/** What outside providers found: it was taken between its order and its result, and nobody knows more. */
export const outsideResults = (call: Call, patientId: string): OutsideResult[] =>
  call
    .table<{ patientId: string; items?: readonly Fields[]; resultedAt?: unknown }>('ehr:diagnostic-orders')
    .by('patientId', patientId)
    .flatMap(({ items = [], createdAt, ...order }) =>
      items.flatMap(({ name, result, resultedAt }) => {
        const told = (result ?? {}) as Fields;
        const until = String(resultedAt ?? order.resultedAt ?? createdAt);
        return told.value ? [{ ...told, name: String(name), at: String(createdAt), until }] : [];
      }),
    );

/** Every value that was sent to the health records, with the hour at which it was taken. */
function sentValues(call: Call, patientId: string): SentValue[] {
  const own = call
    .table('ehr:lab-results')
    .by('patientId', patientId)
    .map(row => ({
      name: String(what(row)),
      value: foundText(row),
      at: String(row.collectedAt ?? row.resultedAt),
      resultId: row.resultId,
    }));
  const outside = outsideResults(call, patientId).map(({ name, at, until, ...told }) => ({
    name,
    value: foundText(told),
    at,
    until,
  }));
  return [...own, ...outside];
}

const isSameTest = (one: string, other: string) =>
  one.toLowerCase() === other.toLowerCase() || (isBloodSugar(one) && isBloodSugar(other));

/** What an instrument has measured wrongly takes the place of nothing. */
const isSound = (call: Call, { name, resultId }: Pick<SentValue, 'name' | 'resultId'>): boolean =>
  !isDoubtful(call, resultId, name);

/**
 * The last value of each test that was taken since then, wherever it was examined; both, where nobody can tell which of them
 * is the last. One that may be wrong is told, as such, where there is no other.
 */
export function newestValues(call: Call, patientId: string, since: string) {
  const all = sentValues(call, patientId).filter(({ at, until = at }) => until >= since);
  const sound = all.filter(each => isSound(call, each));
  const isOnly = ({ name }: SentValue) => !sound.some(each => isSameTest(each.name, name));
  const present = [
    ...sound.map(({ name, value, at, until }) => ({ name, value, at, until, isDoubtful: false })),
    ...all
      .filter(each => !sound.includes(each) && isOnly(each))
      .map(({ name, value, at, until }) => ({
        name,
        value: `${value}, may be wrong`,
        at,
        until,
        isDoubtful: true,
      })),
  ];
  return present
    .filter(
      ({ name, at, until = at }) => !present.some(other => isSameTest(other.name, name) && other.at > until),
    )
    .map(({ until, ...value }) => value);
}

/** A dangerous value that somebody knows of, and that may hold as before. */
export interface NotedCritical {
  source: CriticalSource;
  testName: string;
  /** With its unit. */
  value: string;
  foundAt: string;
  notedAt: string;
  notedBy: string;
  /** What they do about it, in their own words. */
  note: string;
}

const DAY = 86_400_000;
const agoIso = (time: number) => new Date(Date.now() - time).toISOString();

/** They tell of one event, or of months, and nobody waits for another one. */
const MEASURED_ONCE = /troponin|d-?dimer|\bhba?1c|\bpsa\b|viral load|cd4/i;
/** "Growth of Klebsiella" is never measured again either: somebody treats it, and it is news for the next shifts alone. */
const isOfNow = ({ source, testName, value, notedAt }: NotedCritical) =>
  (source !== 'imaging' && /^[<>≤≥]?\s*\d/.test(value) && !MEASURED_ONCE.test(testName)) ||
  notedAt > agoIso(DAY);

const notedBy = (call: Call, { acknowledgedByName }: Fields, userId: unknown): string => {
  const account = accountsOf(call.world).get(userId);
  return String(acknowledgedByName ?? (account ? accountName(account) : ''));
};

const noteIn = ({ note }: Fields): string =>
  String(note ?? '')
    .replace(/\s+/g, ' ')
    .trim();

/** When the blood was taken that a dangerous value speaks of: its own report leaves the laboratory later. */
const takenOf = (call: Call, source: CriticalSource, row: Row) =>
  String(takenFor(call, row._id) ?? foundAt(source, row));

/** Dangerous values that somebody has noted and nobody has measured again since, in the laboratory or at the bed. */
export function notedCriticals(
  call: Call,
  patientId: string,
  sources: readonly CriticalSource[] = ['laboratory', 'imaging', 'outside'],
): NotedCritical[] {
  const alarms = sources.flatMap(source =>
    call
      .table(TABLES[source])
      .by('patientId', patientId)
      .filter(isForHere(call, patientId))
      .filter(row => isAlarm(source, row))
      .map(row => ({
        row,
        source,
        isNoted: !isOpen(source, row) && String(foundAt(source, row)) >= agoIso(LONGEST),
      })),
  );
  // Lists ask for each patient, and few have any.
  if (!alarms.some(({ isNoted }) => isNoted)) return [];
  if (call.table<Patient>('ehr:patients').get(patientId)?.isDeceased) return [];
  const hasSugar = alarms.some(({ row }) => valuesIn(row).some(value => isBloodSugar(String(what(value)))));
  const measured: Omit<SentValue, 'value'>[] = [
    ...sentValues(call, patientId),
    ...alarms.flatMap(({ row, source }) =>
      valuesIn(row).map(value => ({
        name: String(what(value)),
        at: takenOf(call, source, row),
        resultId: row._id,
      })),
    ),
    ...(hasSugar ? readingsOf(call, patientId) : [])
      .filter(({ kind, source }) => kind === 'glucose' && source !== LABORATORY)
      .map(({ recordedAt }) => ({ name: 'Glucose', at: recordedAt })),
  ];
  return alarms
    .filter(({ isNoted }) => isNoted)
    .flatMap(({ row, source }) => {
      // Who may not read what it is has nothing to do any more.
      if (asReadBy(call, row) !== row) return [];
      const taken = takenOf(call, source, row);
      const [at, by] = marksOf(source);
      return valuesIn(withDoubts(call, row))
        .map(value => ({
          source,
          testName: String(what(value)),
          value: foundText(value),
          foundAt: String(foundAt(source, row)),
          notedAt: String(row[at]),
          notedBy: notedBy(call, row, row[by]),
          note: noteIn(row),
        }))
        .filter(
          ({ testName }) =>
            !measured.some(
              other =>
                other.at > taken &&
                // Its own report comes later than its alarm, and is no other measurement.
                other.resultId !== row._id &&
                isSameTest(other.name, testName) &&
                isSound(call, other),
            ),
        )
        .filter(isOfNow);
    });
}

/** "Potassium 6.9 mmol/L, noted 09:12 by Anna Wari: calcium gluconate given" */
export function notedText(call: Call, { testName, value, notedAt, notedBy, note }: NotedCritical): string {
  const at = momentText(onTheWall(call, new Date(notedAt)), onTheWall(call));
  const noted = [at, notedBy].filter(Boolean).join(' by ');
  return `${alarmText({ testName, value })}, noted ${[noted, note].filter(Boolean).join(': ')}`;
}

/**
 * Of one patient, as lists name them: "Potassium 6.9 mmol/L". What somebody has noted, since then at least, is as dangerous as
 * before.
 */
export const criticalResultsOf = (call: Call, patientId: string, notedSince = 0): string[] => [
  ...openCriticals(call, undefined, patientId).flatMap(valuesIn).map(alarmText),
  ...notedCriticals(call, patientId)
    .filter(({ notedAt }) => !(Date.parse(notedAt) < notedSince))
    .map(each => notedText(call, each)),
];

/** Where nobody is left or at work: the head of the department of whoever ordered it, else the administrators. */
function standIns(call: Call, doctorId: unknown, facilityId: unknown): string[] {
  const staff = call.table<StaffMember>('ehr:staff');
  const { departmentId } = staff.first('userId', doctorId ?? '') ?? {};
  const head = call.table<Department>('ehr:departments').get(departmentId)?.headOfDepartmentId;
  if (head && worksHere(call, String(head), facilityId) && !isOnLeave(call, head)) return [String(head)];
  return staff
    .all()
    .filter(each => /^(super )?admin/i.test(each.role) && each.facilityIds.includes(String(facilityId)))
    .map(({ userId }) => userId)
    .filter(userId => worksHere(call, userId, facilityId));
}

/** Those of them who work here still; while none of them is at work, whoever stands in for the doctor as well. */
export function orStandIns(
  call: Call,
  people: readonly unknown[],
  doctorId: unknown,
  facilityId: unknown = call.facilityId,
): string[] {
  const known = people.filter(Boolean).map(String);
  const present = [...new Set(known)].filter(userId => worksHere(call, userId, facilityId));
  const isAnybodyThere = present.some(userId => !isOnLeave(call, userId));
  return isAnybodyThere ? present : [...new Set([...present, ...standIns(call, doctorId, facilityId)])];
}

/** Whoever ordered it, and whoever looks after the patient by now; while their doctors are at home, whoever is on call. */
export const hearersOf = (
  call: Call,
  {
    doctorId,
    patientId,
  }: { readonly doctorId?: unknown; readonly patientId?: unknown; readonly _id: string },
  facilityId: unknown = call.facilityId,
): string[] => {
  const people = [doctorId, ...carersNow(call, patientId, facilityId)];
  return orOnCall(call, orStandIns(call, people, doctorId, facilityId), patientId, facilityId);
};

/** For whom a result is that alarms nobody: whoever ordered it, and the doctor who has the patient by now. */
export function awaitersOf(
  call: Call,
  { doctorId, patientId }: Parameters<typeof hearersOf>[1],
  facilityId: unknown = call.facilityId,
): string[] {
  const doctors = [doctorId, patientNow(call, patientId, facilityId).responsibleDoctorId].filter(Boolean);
  return doctors.length > 0 ? orStandIns(call, doctors, doctorId, facilityId) : [];
}

/** Whose people hear of a result: the hospital that asked for it, or where the patient of a request is that the laboratory made itself. */
export function hospitalOf(
  call: Call,
  { requestingFacilityId, patientId }: Pick<Request, 'requestingFacilityId' | 'patientId'>,
): string | undefined {
  if (requestingFacilityId || !patientId) return requestingFacilityId;
  const visits = call.table<Encounter>('ehr:encounters').by('patientId', patientId);
  const open = visits.filter(({ status }) => status === 'active');
  return (open.find(({ type }) => type === 'IPD') ?? open[0])?.facilityId;
}

/** Whom the laboratory's button names, where nobody is known who ordered it, or they have left or are not at work. */
export function hearerInstead(call: Call, request: Request & Row): (StaffMember & Row) | undefined {
  const { doctorId, patientId } = request;
  const facilityId = hospitalOf(call, request);
  const isThere = (userId: string) => worksHere(call, userId, facilityId) && !isOnLeave(call, userId);
  const isAtWork = (userId: string) => isThere(userId) && isDoctorAtWork(call, userId);
  if (!facilityId || (doctorId && isAtWork(doctorId))) return undefined;
  const hearers = doctorId ? hearersOf(call, request, facilityId) : carersNow(call, patientId, facilityId);
  const doctor = hearers.find(isAtWork) ?? onCallFor(call, patientId, facilityId)?.userId;
  // Without a doctor at work the nurse of the bed is.
  const others = hearers.filter(isThere).reverse();
  return call.table<StaffMember>('ehr:staff').first('userId', doctor ?? others[0] ?? '');
}

/** With somebody's note an alarm is gone from everybody's list, also from that of a doctor who has not read it yet. */
export function tellNoted(
  call: Call,
  { patientId, doctorId, facilityId }: Fields,
  text: string,
  {
    title,
    type,
    by = accountName(call.user),
    note,
  }: { title: string; type: string; by?: string; note?: string },
): void {
  // The laboratory, which notes it for a ward, is another place.
  const { responsibleDoctorId, patientName } = patientNow(call, patientId, facilityId);
  const doctors = [...new Set([doctorId, responsibleDoctorId].filter(Boolean).map(String))];
  if (doctors.includes(call.user._id)) return;
  for (const doctor of orOnCall(call, doctors, patientId, facilityId))
    if (doctor !== call.user._id)
      notify(call, doctor, {
        title,
        message: `${String(patientName)}: ${text}. Noted by ${[by, note].filter(Boolean).join(': ')}.`,
        patientId,
        facilityId,
        type,
        priority: 'urgent',
      });
}

/**
 * One of those who care for the patient has taken note: it is over for everybody, the laboratory too. A second one
 * changes nothing. The doctors hear of it where it was somebody else. `heard` tells who read it back to the laboratory.
 */
export function takeNote(
  call: Call,
  id: string,
  fields: Fields = {},
  heard?: { by: string; at: string },
): Row | undefined {
  const sources = Object.keys(TABLES) as CriticalSource[];
  const source = sources.find(each => call.table(TABLES[each]).get(id));
  if (!source) return undefined;
  const table = call.table(TABLES[source]);
  const row = table.need(id);
  if (!isOpen(source, row)) return row;
  const now = heard?.at ?? new Date().toISOString();
  const name = heard?.by ?? accountName(call.user);
  const [at, by] = marksOf(source);
  const result = resultsOf(call).get(id);
  if (result)
    resultsOf(call).update(id, {
      acknowledgedAt: now,
      acknowledgedByName: name,
      notifiedAt: result.notifiedAt ?? now,
      notifiedTo: result.notifiedTo ?? name,
    });
  const told = { title: 'Critical result noted', type: 'critical_result', by: name, note: noteIn(fields) };
  tellNoted(call, row, `${String(what(row))} ${foundText(row)}`, told);
  const hearer = heard && { acknowledgedByName: name };
  return table.update(id, { ...fields, ...hearer, [at]: now, [by]: call.user._id });
}
