import type { Call } from '../kit/routes';

/** They know the place that asks by its name alone. */
const REQUESTS = { 'catering-requests': 'department', 'maintenance-requests': 'departmentName' };

/** What a department or a ward has asked for stays its own when it is called otherwise. */
export function renameInRequests(call: Call, former: string, name: string): void {
  for (const [requests, field] of Object.entries(REQUESTS)) {
    const table = call.table(requests);
    for (const row of table.by(field, former))
      if (row.facilityId === call.facilityId) table.update(row._id, { [field]: name });
  }
}
