import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';

const CRITICAL = ['HH', 'LL'];

/** A dangerous result of an outside provider waits until somebody has read it back, a corrected one once more. */
export function askForReadBack(call: Call, order: Row, item: Fields & { id: string }, result: Fields): void {
  if (!CRITICAL.includes(String(result.flag))) return;
  const criticals = call.table('external-criticals');
  const { id, name, domain } = item;
  const { patientId, patientName, placerOrderNumber, doctorId } = order;
  const about = { name, domain, patientId, patientName, placerOrderNumber, doctorId };
  const fields = { ...about, value: result.value, unit: result.unit, resultedAt: new Date().toISOString() };
  const again = { acknowledgedAt: undefined, acknowledgedBy: undefined, note: undefined };
  if (criticals.get(id)) criticals.update(id, { ...fields, ...again });
  else criticals.add({ _id: id, itemId: id, ...fields, facilityId: call.facilityId });
}
