import { addDays } from '#core/kit/dates';
import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import { dayThere, todayOf } from '../kit/wallClock';
import type { Department } from '../sample/places';
import { accessIn } from './departmentAccess';
import { newestValues } from './laboratoryCriticals';

/** A session of HIV counselling and testing; its answers stand in it by their names. */
export interface HctRow {
  _id: string;
  patientId: string;
  facilityId: string;
  serialNo: string;
  counsellorId: string;
  status: string;
  stiVisitId?: string;
  departmentId?: string;
  voided?: boolean;
  finalResult?: string;
  knownPositive?: boolean | null;
  testingDeclined?: boolean | null;
  referralId?: string;
  linkedAt?: string;
  [more: string]: unknown;
}

const TEAMS = ['sti', 'hiv_care'];

/** Whether somebody works with the clients of the STI or HIV clinic: their nurses test as well as doctors do. */
export const isInCareTeam = (call: Call, facilityId: string, levels = ['view', 'edit']): boolean =>
  call
    .table<Department>('ehr:departments')
    .by('facilityId', facilityId)
    .some(
      department =>
        TEAMS.includes(department.specialtyModule) &&
        levels.includes(accessIn(call, department).tabs.specialty),
    );

/** Results are for whoever has tested, and for the teams who treat them. */
export const maySeeResult = (call: Call, { counsellorId, facilityId }: HctRow): boolean =>
  counsellorId === call.user._id || isInCareTeam(call, facilityId);

/** Somebody who may not know the result learns that there was a session, and nothing of it. */
export function shownHct(call: Call, row: HctRow & Row): Fields {
  if (maySeeResult(call, row)) return { ...row, id: row._id, restricted: false };
  const { _id, serialNo, patientId, entryPoint, testDate, status, voided, createdAt } = row;
  return {
    _id,
    id: _id,
    serialNo,
    patientId,
    entryPoint,
    testDate,
    status,
    voided,
    createdAt,
    restricted: true,
  };
}

const NEAR_A_BIRTH = 300;

/** A test with the blood of a pregnancy goes to the laboratory, and no counsellor writes it down; that of the same day counts. */
export const antibodyTestsSince = (call: Call, patientId: string, testDate = '') =>
  // In Greenwich, by which moments are kept, that day may have begun on the one before.
  newestValues(call, patientId, testDate ? addDays(testDate, -1) : addDays(todayOf(call), -NEAR_A_BIRTH))
    .map(({ name, value, at }) => ({ name, value, day: dayThere(call, at) }))
    .filter(({ name, day }) => /\bHIV\b/i.test(name) && !/load/i.test(name) && day >= testDate);

/** By whoever has tested last: a counsellor, or the laboratory since. */
export function isFoundPositive(call: Call, patientId: string): boolean {
  const [tested] = call
    .table<HctRow>('ehr:hct-records')
    .by('patientId', patientId)
    .filter(each => !each.voided && (each.finalResult || each.knownPositive))
    .sort((a, b) => String(b.testDate).localeCompare(String(a.testDate)));
  const since = antibodyTestsSince(call, patientId, String(tested?.testDate ?? ''));
  const isPositive = tested !== undefined && (tested.finalResult ?? 'positive') === 'positive';
  return isPositive || since.some(({ value }) => /^(positive|reactive)/i.test(value));
}
