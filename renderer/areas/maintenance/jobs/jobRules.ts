import { addDaysIso, formatOpsDateShort } from '#core/display/facilityTime';
import { asNumber } from '#core/kit/answers';
import { sumMoney, timesMoney } from '#core/kit/cents';
import type {
  MaintenanceWorkOrder,
  ProcurementRequest,
  StorePart,
  Worker,
} from '../services/maintenanceRecords';
import { isFinished, isOpenEmergency } from '../services/maintenanceWords';

/** Something can still be done about it; what was completed here and waits is done. */
export const isActionable = ({ status, savedHere }: MaintenanceWorkOrder): boolean =>
  !isFinished(status) && savedHere !== 'completed';

/** Whoever is on the job, the supervisor, and anybody where nobody is on it. */
export const mayWorkOn = (
  order: MaintenanceWorkOrder,
  { me, isSupervisor }: { me: { id: string }; isSupervisor: boolean },
): boolean =>
  isActionable(order) &&
  (isSupervisor || order.assigned.length === 0 || order.assigned.some(({ _id }) => _id === me.id));

export const mayStart = (order: MaintenanceWorkOrder): boolean =>
  !order.startedAt && order.status !== 'waiting_parts';

/** Nobody has planned it, or its day has passed without work. */
export const needsDay = (order: MaintenanceWorkOrder, today: string): boolean =>
  isActionable(order) &&
  ['pending', 'open'].includes(order.status) &&
  !order.startedAt &&
  (!order.plannedDate || order.plannedDate < today);

/** Only the first of these are named: emergencies, then what is overdue. */
export const jobsToPlan = (orders: readonly MaintenanceWorkOrder[], today: string): MaintenanceWorkOrder[] =>
  orders
    .filter(order => needsDay(order, today))
    .sort(
      (a, b) =>
        Number(isOpenEmergency(b)) - Number(isOpenEmergency(a)) || Number(b.overdue) - Number(a.overdue),
    );

export const peopleOn = ({
  assigned,
  contractor,
}: Pick<MaintenanceWorkOrder, 'assigned' | 'contractor'>): string =>
  [...assigned.map(({ name }) => name), contractor].filter(Boolean).join(', ');

/** "Today 09:00", "Tue 5 Jan", "When parts arrive". */
export function plannedText(
  {
    status,
    plannedDate,
    plannedStart,
  }: Pick<MaintenanceWorkOrder, 'status' | 'plannedDate' | 'plannedStart'>,
  today: string,
): string {
  if (status === 'waiting_parts') return 'When parts arrive';
  if (!plannedDate) return 'Not planned';
  return `${plannedDate === today ? 'Today' : formatOpsDateShort(plannedDate)} ${plannedStart}`.trim();
}

export interface WeekRow {
  id: string;
  name: string;
  /** For each day of the week, from Monday. */
  days: MaintenanceWorkOrder[][];
}

/** Who does what on which day; contractors and jobs without anybody have rows of their own. */
export function weekRows(
  orders: readonly MaintenanceWorkOrder[],
  workers: readonly Worker[],
  monday: string,
): WeekRow[] {
  const days = Array.from({ length: 7 }, (_, day) => addDaysIso(monday, day));
  const planned = orders.filter(
    ({ status, plannedDate }) => status !== 'cancelled' && days.includes(plannedDate),
  );
  const row = (id: string, name: string, isOf: (order: MaintenanceWorkOrder) => boolean): WeekRow => ({
    id,
    name,
    days: days.map(day => planned.filter(order => order.plannedDate === day && isOf(order))),
  });
  const isWorker = (id: string) => workers.some(({ _id }) => _id === id);
  const others = [
    row(
      'contractors',
      'Contractors',
      ({ assigned, contractor }) => assigned.length === 0 && contractor !== '',
    ),
    row(
      'nobody',
      'Not assigned',
      ({ assigned, contractor }) =>
        (assigned.length === 0 && contractor === '') ||
        (assigned.length > 0 && !assigned.some(({ _id }) => isWorker(_id))),
    ),
  ];
  return [
    ...workers.map(({ _id, name }) =>
      row(_id, name, ({ assigned }) => assigned.some(person => person._id === _id)),
    ),
    ...others.filter(each => each.days.some(jobs => jobs.length > 0)),
  ];
}

/** A part that went into a job: out of the store, or bought for it. */
export interface UsedPart {
  id: string;
  source: 'store' | 'bought';
  partId: string;
  name: string;
  qty: number | '';
  cost: number | '';
  /** The purchase that it came with. */
  from?: string;
}

/** What was bought for the job counts as used, as far as it has come. */
export const boughtParts = (purchases: readonly ProcurementRequest[]): UsedPart[] =>
  purchases.flatMap(({ _id, number, lines }) =>
    lines
      .filter(({ received }) => received > 0)
      .map(({ id, name, received, unitPrice }) => ({
        id: `bought ${_id} ${id || name}`,
        source: 'bought',
        partId: '',
        name,
        from: number,
        qty: received,
        cost: unitPrice === undefined ? '' : timesMoney(unitPrice, received),
      })),
  );

export function costOf({ source, partId, qty, cost }: UsedPart, parts: readonly StorePart[]): number {
  if (source === 'bought') return asNumber(cost) ?? 0;
  return timesMoney(parts.find(({ _id }) => _id === partId)?.unitCost, qty);
}

export const totalCost = (
  used: readonly UsedPart[],
  parts: readonly StorePart[],
  otherCost: number | '',
): number => sumMoney([...used.map(each => costOf(each, parts)), otherCost]);

/** A line that would be left out although it costs something; whoever filled it in meant it. */
export function unfinishedPart(used: readonly UsedPart[]): string {
  const open = used.find(({ source, partId, name, qty }) =>
    source === 'store' ? !partId || !(Number(qty) > 0) : !name.trim() || !(Number(qty) > 0),
  );
  if (!open) return '';
  return `Say which part it is and how many${open.name ? ` of ${open.name}` : ''}, or remove the line.`;
}

/** As the server takes them. */
export const usedBody = (used: readonly UsedPart[], from: string) =>
  used.map(({ source, partId, name, qty, cost, from: purchase }) =>
    source === 'store'
      ? { partId, qty: Number(qty) }
      : { name: name.trim(), qty: Number(qty), cost: asNumber(cost) ?? 0, from: purchase || from },
  );
