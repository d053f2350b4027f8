import { accountName, accountsOf, hasRole, isAdmin, isMember, roleName } from '#servers/kit/accounts';
import { refuse } from '#servers/kit/answers';
import { wallTime } from '#servers/kit/query';
import type { Call } from '#servers/kit/routes';
import type { Fields } from '#servers/kit/table';
import { hospitalClock } from '#servers/shared/roster/hospitalClock';
import { zoneOf } from '../../kit/wallClock';
import { administratorsOf, notify } from '../notifications';

const SUPERVISORS = ['maintenance supervisor'];
const WORKSHOP = [...SUPERVISORS, 'maintenance technician'];

export const isSupervisor = (call: Call): boolean => hasRole(call.user, SUPERVISORS);
export const isWorkshop = (call: Call): boolean => hasRole(call.user, WORKSHOP);
export const now = (): string => new Date().toISOString();

const deny = (message: string): never => refuse(403, message, { code: 'NO_MAINTENANCE_RIGHT' });

export function needWorkshop(call: Call): void {
  if (!isWorkshop(call)) deny('Only the workshop’s staff may do this');
}
export function needSupervisor(call: Call): void {
  if (!isSupervisor(call)) deny('Only the Maintenance Supervisor may do this');
}

export interface Target {
  key: string;
  hint: string;
  inspectMins: number;
  completeMins: number;
}

export interface Settings {
  liveAt: string;
  timeZone: string;
  currency: string;
  trades: string[];
  locations: string[];
  approvalLimit: number;
  approverIds: string[];
  quotes: { above: number | null; count: number | null };
  priorities: Target[];
  emails: { monthly: string[]; reminder: string[]; copyTo: string };
  autoCloseDays: number;
  prefixes: Record<string, string>;
  /** Steps of the set-up that somebody has been through. */
  stepsDone: string[];
}

const HOUR = 60;
const DAY = 24 * HOUR;
const PRIORITIES: Target[] = [
  { key: 'emergency', hint: 'Somebody may be harmed now', inspectMins: HOUR, completeMins: DAY },
  { key: 'urgent', hint: 'Work on a ward is held up', inspectMins: 4 * HOUR, completeMins: 3 * DAY },
  { key: 'routine', hint: 'Everything else', inspectMins: 3 * DAY, completeMins: 14 * DAY },
];

const settingsTable = (call: Call) => call.table<Settings>('ehr:maintenance-settings');

/** A hospital whose workshop nobody has set up yet begins with usual values, and is not live. */
export function settingsOf(call: Call): Settings {
  const stored = settingsTable(call).get(call.facilityId);
  return {
    liveAt: '',
    currency: 'K',
    trades: ['Electrical', 'Plumbing', 'Carpentry'],
    locations: [],
    approvalLimit: 500,
    approverIds: [],
    quotes: { above: null, count: null },
    priorities: PRIORITIES,
    emails: { monthly: [], reminder: [], copyTo: '' },
    autoCloseDays: 3,
    prefixes: {},
    stepsDone: [],
    ...stored,
    timeZone: stored?.timeZone || zoneOf(hospitalClock(call)),
  };
}

export function changeSettings(call: Call, changes: Partial<Settings>): void {
  const { facilityId } = call;
  if (settingsTable(call).get(facilityId)) settingsTable(call).update(facilityId, changes);
  else settingsTable(call).add({ _id: facilityId, facilityId, ...changes });
}

/** Nobody takes a purchase over the limit for approved unless they may decide on it. */
export function isApprover(call: Call): boolean {
  const { approverIds } = settingsOf(call);
  return approverIds.length > 0 ? approverIds.includes(call.user._id) : isAdmin(call.user);
}

/** When something was done, as it was told; never later than now. */
export const momentOf = (value: unknown): string => {
  const given = Date.parse(String(value ?? ''));
  return Number.isNaN(given) || given > Date.now() ? now() : new Date(given).toISOString();
};

/** The facility's day and minute. */
export function clockOf(call: Call, moment: Date | number = Date.now()) {
  const [date = '', clock = ''] = wallTime(moment, settingsOf(call).timeZone).split(' ');
  const [hours = 0, minutes = 0] = clock.split(':').map(Number);
  return { date, time: clock.slice(0, 5), minutes: hours * 60 + minutes };
}

export const dayOf = (call: Call, moment: string): string => clockOf(call, Date.parse(moment)).date;

const peopleHere = (call: Call) =>
  accountsOf(call.world)
    .all()
    .filter(each => each.server === 'ehr' && each.isActive && isMember(each, call.facilityId));
const nameIn = (account: { firstName: string; lastName: string }) => accountName(account);

export const workersOf = (call: Call) =>
  peopleHere(call)
    .filter(each => each.roles.some(role => WORKSHOP.includes(roleName(role))))
    .map(each => ({ id: each._id, name: nameIn(each) }));

export const adminsOf = (call: Call) =>
  administratorsOf(call)
    .map(id => accountsOf(call.world).need(id))
    .map(each => ({ id: each._id, name: nameIn(each), role: String(each.title ?? each.roles[0]) }));

export function personNamed(call: Call, id: unknown): string {
  const account = id ? accountsOf(call.world).get(id) : undefined;
  return account ? nameIn(account) : '';
}

export const tell = (call: Call, to: unknown, title: string, message: string, more: Fields = {}): void => {
  if (to && to !== call.user._id) notify(call, String(to), { title, message, type: 'maintenance', ...more });
};

/** What a notice is about, so that pressing it leads there; all others go to whoever asked for a repair. */
export const FOR_WORKSHOP = { data: { subtype: 'workshop' } };
export const FOR_WORKER = { data: { subtype: 'job' } };
export const FOR_BUYER = { data: { subtype: 'purchase' } };
export const FOR_SERVICING = { data: { subtype: 'servicing' } };
const FOR_APPROVER = { data: { subtype: 'approval' } };

export function tellSupervisors(
  call: Call,
  title: string,
  message: string,
  priority = 'normal',
  about: Fields = FOR_WORKSHOP,
): void {
  for (const each of peopleHere(call))
    if (each.roles.some(role => SUPERVISORS.includes(roleName(role))))
      tell(call, each._id, title, message, { priority, ...about });
}

export function tellApprovers(call: Call, title: string, message: string): void {
  const { approverIds } = settingsOf(call);
  for (const id of approverIds.length > 0 ? approverIds : adminsOf(call).map(each => each.id))
    tell(call, id, title, message, { priority: 'high', ...FOR_APPROVER });
}

/** Each register has a table of its own; the year's number follows from what is in it. */
const REGISTERS: Readonly<Record<string, string>> = {
  WR: 'maintenance-requests',
  IN: 'maintenance-inspections',
  PR: 'maintenance-procurements',
  WO: 'maintenance-orders',
  AS: 'maintenance-assets',
};

/** "WR 26-0412"; asset codes, "AS 0114", never begin anew. */
export function nextNumber(call: Call, register: string): string {
  const prefix = settingsOf(call).prefixes[register] || register;
  const year = register === 'AS' ? '' : `${clockOf(call).date.slice(2, 4)}-`;
  const last = call
    .table(`ehr:${REGISTERS[register]}`)
    .by('facilityId' as '_id', call.facilityId)
    .map(
      each =>
        String(each.number ?? each.code)
          .split(' ')
          .at(-1) ?? '',
    )
    .filter(each => !year || each.startsWith(year))
    .map(each => Number(each.slice(year.length)) || 0);
  return `${prefix} ${year}${String(Math.max(0, ...last) + 1).padStart(4, '0')}`;
}

export const numbersOf = (call: Call): Fields =>
  Object.fromEntries(Object.keys(REGISTERS).map(register => [register, nextNumber(call, register)]));
