import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import type { Patient } from '../sample/patients';
import { treats } from './carers';
import { hearersOf } from './laboratoryCriticals';
import { notify } from './notifications';
import { tellsOfSexualHealth } from './referrals/scope';

const CRITICAL = ['HH', 'LL'];
export const withUnit = ({ value, unit }: Fields) => [value, unit].filter(Boolean).join(' ');

/** Whoever was nameless when it was ordered may have a name by now. */
export const nameOfOrder = (call: Call, { patientId, patientName }: Fields): string =>
  call.table<Patient>('ehr:patients').get(patientId)?.fullName ?? String(patientName);

/** Whoever ordered it, and who treats the patient by now; what is confidential stands on the bell of nobody else. */
export function hearersOfItem(call: Call, order: Row, name: unknown): string[] {
  const all = hearersOf(call, order);
  if (!tellsOfSexualHealth({ testName: name })) return all;
  const carers = all.filter(hearer => treats(call, hearer) || hearer === String(order.doctorId));
  // Rather whoever ordered it than nobody.
  return carers.length > 0 ? carers : [order.doctorId].filter(Boolean).map(String);
}

/** A dangerous result of an outside provider waits until somebody has read it back, a corrected one once more. */
export function askForReadBack(call: Call, order: Row, item: Fields & { id: string }, result: Fields): void {
  const criticals = call.table('external-criticals');
  if (!CRITICAL.includes(String(result.flag))) {
    const wrong = criticals.get(item.id);
    if (!wrong) return;
    // Nobody reads back what was wrong, but whoever may have acted on it has to hear of that.
    criticals.remove(item.id);
    for (const hearer of hearersOfItem(call, order, item.name))
      notify(call, hearer, {
        title: 'Critical result corrected',
        message: `${nameOfOrder(call, order)} · ${String(item.name)}: ${withUnit(result)} (${withUnit(wrong)} was wrong)`,
        type: 'critical_result',
        priority: 'urgent',
        patientId: order.patientId,
        patientName: nameOfOrder(call, order),
      });
    return;
  }
  const { id, name, domain } = item;
  const { patientId, patientName, placerOrderNumber, doctorId } = order;
  const about = { name, domain, patientId, patientName, placerOrderNumber, doctorId };
  const fields = { ...about, value: result.value, unit: result.unit, resultedAt: new Date().toISOString() };
  const again = { acknowledgedAt: undefined, acknowledgedBy: undefined, note: undefined };
  if (criticals.get(id)) criticals.update(id, { ...fields, ...again });
  else criticals.add({ _id: id, itemId: id, ...fields, facilityId: call.facilityId });
}
