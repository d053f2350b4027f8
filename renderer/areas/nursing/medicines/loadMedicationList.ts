import { encountersService } from '#areas/frontdesk/services/encountersService';
import { careTeamService } from '#areas/patients/services/careTeamService';
import {
  type MedicationOrder,
  medicationOrdersService,
} from '#areas/pharmacy/services/medicationOrdersService';
import { type AllPages, readAllPages } from '#core/kit/allPages';
import type { Fields } from '#core/kit/answers';
import { getFacilityId } from '#core/session/sessionStore';
import { type MedicationListRow, medicationRows } from './medicationListRow';

const MOST_PAGES = 20;

export interface MedicationList {
  rows: MedicationListRow[];
  /** Some of it could not be read, or there is more than was read. */
  isPartial: boolean;
}

/** Who gets which medicines. One source may be missing; without any there is nothing to show. */
export async function loadMedicationList(userId: string, signal?: AbortSignal): Promise<MedicationList> {
  const query = { type: 'ALL', facilityId: getFacilityId() ?? undefined };
  const [mine, patients, orders] = await Promise.allSettled([
    careTeamService.getMyCareAssignedPatients(userId, {}, signal),
    readAllPages<Fields>(
      (page, limit) => encountersService.getFacilityPatients({ ...query, page, limit }, signal),
      { keys: ['patients'], maxPages: MOST_PAGES },
    ),
    readAllPages<MedicationOrder>(
      async (page, limit) => {
        const { rows, total } = await medicationOrdersService.getAll({ page, limit }, signal);
        return { data: rows, total };
      },
      { maxPages: MOST_PAGES },
    ),
  ]);
  if (orders.status === 'rejected' && patients.status === 'rejected') throw orders.reason;
  const known = <T>(result: PromiseSettledResult<AllPages<T>>): AllPages<T> =>
    result.status === 'fulfilled' ? result.value : { rows: [], complete: false };
  const own = mine.status === 'fulfilled' ? mine.value : { patientIds: [], patients: [] };
  const [everybody, ordered] = [known(patients), known(orders)];
  return {
    rows: medicationRows([...everybody.rows, ...own.patients], ordered.rows, own.patientIds),
    isPartial: !everybody.complete || !ordered.complete,
  };
}
