import { encountersService } from '#areas/frontdesk/services/encountersService';
import {
  type MedicationOrder,
  medicationOrdersService,
} from '#areas/pharmacy/services/medicationOrdersService';
import { expectPage, type Fields, idOf } from '#core/kit/answers';
import { getFacilityId } from '#core/session/sessionStore';
import { resolveMyPatients } from '../services/myPatients';
import { joinPages, type PageLimits, type PageReader, readOtherPages } from '../services/patientPages';
import { getCurrentShift } from '../services/shifts';
import { type MedicationListRow, medicationRows } from './medicationListRow';

const LIMITS: PageLimits = { limit: 100, maxPages: 20 };

export interface MedicationList {
  rows: MedicationListRow[];
  /** Some of it could not be read. */
  isPartial: boolean;
  /** Her beds or her care team could not be read: some of hers may not be marked so. */
  isMineUnknown: boolean;
  /** So many of the orders were read, the newest, where there are more. */
  ordersRead?: number;
}

async function readAll<Row>(read: PageReader<Row>, signal?: AbortSignal) {
  const first = await read(1, signal);
  const others = await readOtherPages(first, read, LIMITS, signal);
  return joinPages([first, ...others], idOf, LIMITS);
}

/** Who gets which medicines. One source may be missing; without any there is nothing to show. */
export async function loadMedicationList(userId: string, signal?: AbortSignal): Promise<MedicationList> {
  const { limit } = LIMITS;
  const query = { type: 'ALL', facilityId: getFacilityId() ?? undefined, limit };
  const [mine, patients, orders] = await Promise.allSettled([
    resolveMyPatients(userId, { ...getCurrentShift(), facilityId: query.facilityId }, signal),
    readAll<Fields>(
      async page =>
        expectPage(await encountersService.getFacilityPatients({ ...query, page }, signal), 'patients'),
      signal,
    ),
    readAll<MedicationOrder>(page => medicationOrdersService.getAll({ page, limit }, signal), signal),
  ]);
  if (orders.status === 'rejected' && patients.status === 'rejected') throw orders.reason;
  const everybody = patients.status === 'fulfilled' ? patients.value : undefined;
  const ordered = orders.status === 'fulfilled' ? orders.value : undefined;
  const own = mine.status === 'fulfilled' ? mine.value : undefined;
  return {
    rows: medicationRows(
      [...(everybody?.list ?? []), ...(own?.careTeamPatients ?? [])],
      ordered?.list ?? [],
      [...(own?.ids ?? [])],
    ),
    isMineUnknown: !own || own.roster === null || own.careTeam === null,
    isPartial: !everybody || !ordered || everybody.failed || ordered.failed || everybody.truncated,
    ordersRead: ordered?.truncated ? ordered.list.length : undefined,
  };
}
