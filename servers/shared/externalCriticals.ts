import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import type { Patient } from '../sample/patients';
import { treats } from './carers';
import { awaitersOf, hearersOf } from './laboratoryCriticals';
import { notify } from './notifications';
import { tellsOfSexualHealth } from './referrals/scope';

const isCritical = ({ flag }: Fields) => ['HH', 'LL'].includes(String(flag));
const withUnit = ({ value, unit }: Fields) => [value, unit].filter(Boolean).join(' ');

/** Whoever was nameless when it was ordered may have a name by now. */
export const nameOfOrder = (call: Call, { patientId, patientName }: Fields): string =>
  call.table<Patient>('ehr:patients').get(patientId)?.fullName ?? String(patientName);

/** Whoever ordered it, and who treats the patient by now; what is confidential stands on the bell of nobody else. */
function hearersOfItem(call: Call, order: Row, name: unknown): string[] {
  const all = hearersOf(call, order);
  if (!tellsOfSexualHealth({ testName: name })) return all;
  const carers = all.filter(hearer => treats(call, hearer) || hearer === String(order.doctorId));
  // Rather whoever ordered it than nobody.
  return carers.length > 0 ? carers : [order.doctorId].filter(Boolean).map(String);
}

/**
 * Whoever ordered it, or treats the patient by now, may have acted on a former value, dangerous or not. A blood count that
 * was typed in wrongly is one notice; a value that is dangerous before and after waits to be read back once more.
 */
export function tellCorrections(
  call: Call,
  order: Row,
  results: readonly { name: unknown; before: Fields; result: Fields }[],
): void {
  const told = new Map<string, { text: string; wasCritical: boolean; isNow: boolean }[]>();
  for (const { name, before, result } of results) {
    const wasCritical = isCritical(before);
    const isSame = before.value === result.value;
    if (!before.value || (wasCritical ? isCritical(result) : isSame)) continue;
    const now = `${String(name)}: ${withUnit(result)}`;
    const text = isSame ? `${now} is not critical` : `${now} (${withUnit(before)} was wrong)`;
    for (const hearer of hearersOfItem(call, order, name))
      told.set(hearer, [...(told.get(hearer) ?? []), { text, wasCritical, isNow: isCritical(result) }]);
  }
  const patientName = nameOfOrder(call, order);
  for (const [hearer, corrections] of told) {
    const isNow = corrections.some(each => each.isNow);
    const isUrgent = isNow || corrections.some(({ wasCritical }) => wasCritical);
    const corrected = isUrgent ? 'Critical result corrected' : 'Result corrected';
    notify(call, hearer, {
      title: isNow ? 'Corrected result is critical' : corrected,
      message: `${patientName} · ${corrections.map(({ text }) => text).join(', ')}`,
      type: isUrgent ? 'critical_result' : 'result',
      priority: isUrgent ? 'urgent' : 'high',
      patientId: order.patientId,
      patientName,
    });
  }
}

/** Whoever ordered it hears what has come back since; `order` is as it was before. */
export function tellArrived(call: Call, order: Row, items: readonly Fields[]): void {
  const known = (order.items as readonly Fields[]).filter(({ result }) => result).map(({ id }) => id);
  const come = items.filter(({ id, result }) => result && !known.includes(id));
  const isDangerous = ({ result }: Fields) => isCritical(result as Fields);
  tellDangers(call, order, come.filter(isDangerous));
  const names = come.filter(item => !isDangerous(item)).map(({ name }) => name);
  if (names.length === 0) return;
  const patientName = nameOfOrder(call, order);
  for (const hearer of awaitersOf(call, order))
    if (hearer !== call.user._id)
      notify(call, hearer, {
        title: 'Results from outside are ready',
        // Who only stands in for a doctor reads no names of tests.
        message: `${patientName}: ${treats(call, hearer) || hearer === order.doctorId ? names.join(', ') : `order ${String(order.placerOrderNumber)}`}`,
        type: 'lab_result',
        patientId: order.patientId,
        patientName,
      });
}

/** Whoever looks after the patient by now hears of it at once, as of what the hospital's own laboratory finds. */
function tellDangers(call: Call, order: Row, items: readonly Fields[]): void {
  const told = new Map<string, string[]>();
  for (const { name, result } of items) {
    const text = [name, withUnit(result as Fields)].filter(Boolean).join(' ');
    for (const hearer of hearersOfItem(call, order, name))
      if (hearer !== call.user._id) told.set(hearer, [...(told.get(hearer) ?? []), text]);
  }
  const patientName = nameOfOrder(call, order);
  for (const [hearer, texts] of told)
    notify(call, hearer, {
      title: 'Critical result from outside',
      message: `${patientName}: ${texts.join(', ')}`,
      type: 'critical_result',
      priority: 'urgent',
      patientId: order.patientId,
      patientName,
    });
}

/** A dangerous result of an outside provider waits until somebody has read it back, a corrected one once more. */
export function askForReadBack(call: Call, order: Row, item: Fields & { id: string }, result: Fields): void {
  const criticals = call.table('external-criticals');
  const { id, name, domain } = item;
  if (!isCritical(result)) {
    // Nobody reads back what was wrong.
    if (criticals.get(id)) criticals.remove(id);
    return;
  }
  const { patientId, patientName, placerOrderNumber, doctorId } = order;
  const about = { name, domain, patientId, patientName, placerOrderNumber, doctorId };
  const fields = { ...about, value: result.value, unit: result.unit, resultedAt: new Date().toISOString() };
  const again = { acknowledgedAt: undefined, acknowledgedBy: undefined, note: undefined };
  if (criticals.get(id)) criticals.update(id, { ...fields, ...again });
  else criticals.add({ _id: id, itemId: id, ...fields, facilityId: call.facilityId });
}
