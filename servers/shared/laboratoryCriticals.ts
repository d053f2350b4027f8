import { asAmended } from '#areas/laboratory/services/amendments';
import { accountName, accountsOf, isMember } from '../kit/accounts';
import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import type { Department } from '../sample/places';
import type { StaffMember } from '../sample/staff';
import { readsSexualHealth } from './carers';
import { requestsOf, resultsOf } from './laboratory';
import { notify } from './notifications';
import { carersNow, patientNow } from './patientNow';
import { takenFor } from './readings';
import { tellsOfSexualHealth } from './referrals/scope';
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

const isOpen = (source: CriticalSource, row: Row): boolean => {
  const [at] = marksOf(source);
  if (row[at]) return false;
  return (
    source !== 'imaging' ||
    (row.resultStatus === 'critical' && ['reported', 'dispatched'].includes(String(row.status)))
  );
};

const what = (row: Fields) => row.testName ?? row.name ?? row.studyDescription ?? row.bodyPart;
/** Nothing left of something is a number, too: "0 x10^9/L". */
const found = (row: Fields) =>
  [String(row.value ?? asAmended(String(row.impression ?? ''))), row.unit].filter(Boolean).join(' ');

/** Each value of an alarm on its own: of a blood count, the platelets are seldom the first. */
export function valuesIn(row: Row): Fields[] {
  const lines = Array.isArray(row.fields) ? (row.fields as Fields[]) : [];
  return lines.length > 0 ? lines : [row];
}

/** "Potassium 6.9 mmol/L" */
export const valueText = (value: Fields): string => `${String(what(value))} ${found(value)}`.trim();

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

/** What is open at this facility, with the name and the place of now. */
export function openCriticals(
  call: Call,
  sources: readonly CriticalSource[] = ['laboratory', 'imaging', 'outside'],
  patientId?: string,
): (Row & { source: CriticalSource })[] {
  return sources.flatMap(source => {
    const table = call.table(TABLES[source]);
    const rows = patientId ? table.by('patientId', patientId) : table.by('facilityId', call.facilityId);
    return rows
      .filter(row => row.facilityId === call.facilityId && isOpen(source, row))
      .map(row => asReadBy(call, row))
      .map(row => {
        const { ward, bedNumber, patientName, responsibleDoctorId } = patientNow(call, row.patientId);
        return {
          ...row,
          text: valuesIn(row).map(valueText).join(', '),
          ...(source === 'imaging' && { resultedAt: row.reportedAt }),
          ...(source === 'laboratory' && isPreliminary(call, row._id) && { status: 'preliminary' }),
          source,
          ward,
          bedNumber,
          responsibleDoctorId,
          patientName: patientName ?? row.patientName,
          room: [ward, bedNumber].filter(Boolean).join(' · ') || 'Not in the hospital',
        };
      });
  });
}

/** Every value that was sent to the health records, with the hour at which it was taken. */
function sentValues(call: Call, patientId: string): { name: string; value: string; at: string }[] {
  const own = call
    .table('ehr:lab-results')
    .by('patientId', patientId)
    .map(row => ({
      name: String(what(row)),
      value: found(row),
      at: String(row.collectedAt ?? row.resultedAt),
    }));
  // What outside providers found stays with its order, and was taken after that.
  const outside = call
    .table<{ patientId: string; items?: readonly Fields[] }>('ehr:diagnostic-orders')
    .by('patientId', patientId)
    .flatMap(({ items = [], createdAt }) =>
      items.flatMap(({ name, result }) => {
        const told = (result ?? {}) as Fields;
        return told.value ? [{ name: String(name), value: found(told), at: String(createdAt) }] : [];
      }),
    );
  return [...own, ...outside];
}

const isSameTest = (one: string, other: string) => one.toLowerCase() === other.toLowerCase();

/** The last value of each test that was taken since then, wherever it was examined. */
export function newestValues(call: Call, patientId: string, since: string) {
  const present = sentValues(call, patientId).filter(({ at }) => at >= since);
  return present.filter(each => !present.some(({ name, at }) => isSameTest(name, each.name) && at > each.at));
}

/** Dangerous values that somebody has noted and nobody has measured again since: they may hold as before. */
export function notedCriticals(call: Call, patientId: string, since: string): Fields[] {
  const noted = (['laboratory', 'outside'] as const).flatMap(source =>
    call
      .table(TABLES[source])
      .by('patientId', patientId)
      .filter(row => row.facilityId === call.facilityId && !isOpen(source, row))
      .filter(row => String(row.resultedAt) >= since),
  );
  // The pharmacy's queue asks for each prescription, and few patients have any.
  if (noted.length === 0) return [];
  const results = sentValues(call, patientId);
  return noted.flatMap(row => {
    // Its own report leaves the laboratory later, and is no second measurement.
    const taken = String(takenFor(call, row._id) ?? row.resultedAt);
    const newer = results.filter(({ at }) => at > taken);
    return valuesIn(asReadBy(call, row)).filter(
      value => !newer.some(({ name }) => isSameTest(name, String(what(value)))),
    );
  });
}

/** Of one patient, as lists name them: "Potassium 6.9 mmol/L". */
export const criticalResultsOf = (call: Call, patientId: string): string[] =>
  openCriticals(call, undefined, patientId).flatMap(valuesIn).map(valueText);

/** Whoever has left reads nothing here any more, though an order of theirs may still be under way. */
function worksHere(call: Call, userId: string, facilityId: unknown): boolean {
  const account = accountsOf(call.world).get(userId);
  return !account || (account.isActive !== false && (!facilityId || isMember(account, String(facilityId))));
}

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

/** Whoever ordered it, and whoever looks after the patient by now. */
export const hearersOf = (
  call: Call,
  {
    doctorId,
    patientId,
  }: { readonly doctorId?: unknown; readonly patientId?: unknown; readonly _id: string },
  facilityId: unknown = call.facilityId,
): string[] => orStandIns(call, [doctorId, ...carersNow(call, patientId, facilityId)], doctorId, facilityId);

/** Whom the laboratory's button names, where whoever ordered it has left or is away. */
export function hearerInstead(
  call: Call,
  request: Parameters<typeof hearersOf>[1],
  facilityId: unknown,
): string | undefined {
  const { doctorId } = request;
  const isThere = (userId: string) => worksHere(call, userId, facilityId) && !isOnLeave(call, userId);
  if (!doctorId || isThere(String(doctorId))) return undefined;
  const hearer = hearersOf(call, request, facilityId).find(isThere);
  return call.table<StaffMember>('ehr:staff').first('userId', hearer ?? '')?.name;
}

/**
 * One of those who care for the patient has taken note: it is over for everybody, the laboratory too. A second one
 * changes nothing. The doctors hear of it where it was somebody else.
 */
export function takeNote(call: Call, id: string, fields: Fields = {}): Row | undefined {
  const sources = Object.keys(TABLES) as CriticalSource[];
  const source = sources.find(each => call.table(TABLES[each]).get(id));
  if (!source) return undefined;
  const table = call.table(TABLES[source]);
  const row = table.need(id);
  if (!isOpen(source, row)) return row;
  const now = new Date().toISOString();
  const name = accountName(call.user);
  const [at, by] = marksOf(source);
  const result = resultsOf(call).get(id);
  if (result)
    resultsOf(call).update(id, {
      acknowledgedAt: now,
      acknowledgedByName: name,
      notifiedAt: result.notifiedAt ?? now,
      notifiedTo: result.notifiedTo ?? name,
    });
  const { responsibleDoctorId, patientName } = patientNow(call, row.patientId);
  const doctors = [...new Set([row.doctorId, responsibleDoctorId].filter(Boolean).map(String))];
  if (!doctors.includes(call.user._id))
    for (const doctor of doctors)
      notify(call, doctor, {
        title: 'Critical result noted',
        message: `${String(patientName)}: ${String(what(row))} ${found(row)}. Noted by ${name}.`,
        patientId: row.patientId,
        type: 'critical_result',
        priority: 'urgent',
      });
  return table.update(id, { ...fields, [at]: now, [by]: call.user._id });
}
