import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import type { Department } from '../sample/places';
import { accessIn } from './departmentAccess';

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
