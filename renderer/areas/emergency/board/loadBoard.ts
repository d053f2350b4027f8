import { inpatientAdmissionsService } from '#areas/inpatient/services/inpatientAdmissionsService';
import { hasBed } from '#areas/inpatient/services/stay';
import { readAllPages } from '#core/kit/allPages';
import { isOpenEdVisit } from '../services/emergencyRules';
import { type EmergencyVisit, emergencyService } from '../services/emergencyService';
import { byUrgency } from '../shared/waiting';
import { OPEN_STATUSES, statusOf } from './boardRules';

/** Who has got a bed in a ward by now. */
async function placedPatients(signal: AbortSignal): Promise<ReadonlySet<string>> {
  const stays = await inpatientAdmissionsService.getActive({ limit: 500 }, signal);
  // Nobody without a record is in a ward because somebody else without one is.
  return new Set(stays.filter(hasBed).flatMap(({ patientId }) => patientId || []));
}

/** Everybody in the department, also who was registered here, without those whose discharge waits on this device. */
export async function loadBoard(signal: AbortSignal): Promise<EmergencyVisit[]> {
  // The latest come first: who has waited longest would stand on a later page.
  const read = (page: number, limit: number) =>
    emergencyService.getAllV2({ status: OPEN_STATUSES, limit, ...(page > 1 && { page }) }, signal);
  const { rows: visits } = await readAllPages<EmergencyVisit>(read, { limit: 200, maxPages: 10 });
  const open = visits.filter(isOpenEdVisit);
  const waits = (visit: EmergencyVisit) => statusOf(visit) === 'admitted';
  if (!open.some(waits)) return byUrgency(open);
  // Somebody too many in the list is better than somebody whom nobody sees.
  const placed = await placedPatients(signal).catch(() => new Set<string>());
  return byUrgency(open.filter(visit => !waits(visit) || !placed.has(visit.patientId)));
}
