/*
 * Turns server records into rows for display, and edited rows back into what is sent.
 * toEquipmentRow and toCatalogueRow settle which of several possible fields counts and what stands
 * in for a missing one. A test under edit goes from its row through editOf into a form of texts,
 * which checkEdit judges and testChanges compares with the earlier state. The functions share no
 * changing state; only the default for the current time comes from outside.
 */
import { counted } from '#core/display/counts';
import { asNumber, asText, type Fields, firstOf, idOf, isRecord, recordsIn } from '#core/kit/answers';
import { addDays, formatDay, parseMoment, SHORT_MONTHS, timeNow } from '#core/kit/dates';
import { apiErrorMessage } from '#core/kit/errors';
import type { CatalogTest } from '../services/labCatalogService';
import type { EquipmentUse, LabEquipment } from '../services/labEquipmentService';
import type { ResultRange } from '../services/resultJudgement';

/** The states that people choose, and what the server calls them. */
export const EQUIPMENT_STATUS_CODES: Readonly<Record<string, string>> = {
  Available: 'operational',
  Maintenance: 'maintenance',
  'Out of Service': 'out_of_service',
};

/**
 * A word outside the map is sent in lower case, so "Retired" becomes "retired".
 */
export const statusCodeOf = (label: string): string => EQUIPMENT_STATUS_CODES[label] ?? label.toLowerCase();

/** The word for a state, whether the server sent its code or the word itself. */
function statusLabelOf(status: unknown): string {
  // Spaces become underscores, so "Out of Service" and "out_of_service" meet in one form. An empty
  // status is taken as operational and ends up as "Available".
  const code = asText(status).toLowerCase().replace(/\s+/g, '_') || 'operational';
  const known = Object.entries(EQUIPMENT_STATUS_CODES).find(
    ([label, own]) => own === code || label.toLowerCase().replace(/\s+/g, '_') === code,
  );
  // A state the map does not know keeps the server's own text, and toEquipmentRow then does not
  // count it as down.
  return known?.[0] ?? asText(status);
}

export interface EquipmentRow {
  id: string;
  name: string;
  manufacturer: string;
  code: string;
  departmentName: string;
  lastMaintenance: string;
  status: string;
  isDown: boolean;
  dailyCapacity: number;
  /** Neither is known while the server does not tell how busy its instruments are. */
  todayCount?: number;
  /**
   * The period's share where the server gives one, otherwise today's, and 0 for what is down. Only
   * the share worked out here is held at 100.
   */
  utilizationPct?: number;
  nextMaintenance: string;
  /** Since its last maintenance, for what is down. */
  daysDown: string;
}

const DAY = 86_400_000;
/**
 * An entry may name its instrument in any of these three fields; the first entry that matches is
 * used.
 */
const gridEntry = (id: string, grid: readonly EquipmentUse[]) =>
  grid.find(each => asText(firstOf(each.equipmentId, each.id, each._id)) === id);

/**
 * An undefined list means the server did not tell, an empty one that nothing was done. With today
 * undefined the count stays undefined, with [] it is 0.
 */
export function toEquipmentRow(
  record: LabEquipment,
  period: readonly EquipmentUse[] | undefined,
  today: readonly EquipmentUse[] | undefined,
  departmentName: string,
  now = timeNow().getTime(),
): EquipmentRow {
  const id = idOf(record);
  // The last calibration stands in where no maintenance date is given, and then also drives the
  // next date and the days down.
  const maintained = asText(firstOf(record.lastMaintenanceDate, record.lastCalibrationDate));
  const moment = parseMoment(maintained);
  const status = statusLabelOf(record.status);
  const isDown = status === 'Maintenance' || status === 'Out of Service';
  const dailyCapacity = asNumber(record.dailyCapacity) ?? 100;
  const used = today && gridEntry(id, today);
  // An instrument missing from a list that did arrive has done 0 tests.
  const counted = today && (asNumber(firstOf(used?.activeSlots, used?.testsPerformed)) ?? 0);
  // Down wins over whatever count the server still reports.
  const todayCount = isDown ? 0 : counted;
  // An undefined or zero count passes straight through. Otherwise 30 tests of 40 give 75, and a
  // capacity of 0 is reckoned as 100 so that nothing is divided by zero.
  const share = todayCount && Math.min(100, Math.round((100 * todayCount) / (dailyCapacity || 100)));
  // Reckoned from the last maintenance and not from today, so the date can already have passed.
  const next = parseMoment(moment && addDays(moment, 90));
  // Days down are rounded up and at least 1: one hour gives 1d, 25 hours give 2d. They are worked
  // out for every row, whether it is down or not.
  return {
    id,
    name: asText(firstOf(record.name, record.equipmentName)),
    manufacturer: asText(record.manufacturer),
    code: asText(firstOf(record.equipmentCode, record.code)),
    departmentName:
      (isRecord(record.department) ? asText(record.department.name) : asText(record.department)) ||
      departmentName ||
      'Laboratory',
    lastMaintenance: maintained && formatDay(maintained),
    status,
    isDown,
    dailyCapacity,
    todayCount,
    utilizationPct: isDown ? 0 : (asNumber(gridEntry(id, period ?? [])?.utilizationPct) ?? share),
    nextMaintenance: next ? `${SHORT_MONTHS[next.getMonth()]} ${next.getDate()}` : '—',
    daysDown: moment ? `${Math.max(1, Math.ceil((now - moment.getTime()) / DAY))}d` : '—',
  };
}

/** How full its day is; past 85 % hardly anything more fits. */
export const loadColor = ({ isDown, utilizationPct = 0 }: EquipmentRow): string =>
  !isDown && utilizationPct > 85 ? 'var(--mantine-color-warning-6)' : 'var(--mantine-color-gray-5)';

/** "30 min", "2 hrs", "1 day". */
export function turnaroundText(hours: number | undefined, outsourcedDays?: number): string {
  // Days at an outside laboratory replace the hours altogether, even when both are known.
  if (outsourcedDays !== undefined) return counted(outsourcedDays, 'day');
  if (hours === undefined) return '—';
  if (hours < 1) return `${Math.round(hours * 60)} min`;
  // From 24 hours on, whole days are shown: 36 hours are 1.5 days and round to 2, while 23 stay
  // hours.
  return hours >= 24 ? counted(Math.round(hours / 24), 'day') : counted(hours, 'hr');
}

export interface Reagent {
  inventoryItemId: string;
  quantity: number;
}

/**
 * The limits are texts, empty where there is none, so that a limit of 0 stays different from no
 * limit.
 */
export interface CatalogueRow extends Required<Record<keyof ResultRange, string>> {
  id: string;
  name: string;
  code: string;
  price: number;
  isAvailable: boolean;
  performedAt: string;
  totalPerformed: number;
  unit: string;
  /** Whose unit and limits these are, where a panel has several values: "Haemoglobin". */
  limitsOf: string;
  reagents: Reagent[];
  /**
   * Missing when unknown. For an outsourced test tatText may show days instead, while editing
   * still works on these hours.
   */
  tatHours?: number;
  tatText: string;
}

export function toCatalogueRow(test: CatalogTest): CatalogueRow {
  const { labTest } = test;
  const inner = isRecord(test.test) ? test.test : {};
  // The definitions inside labTest win whenever they are there, even as an empty list.
  const definitions = labTest?.fieldDefinitions ?? test.fieldDefinitions;
  // Only the first definition supplies unit and limits; the others merely decide whether limitsOf
  // is filled.
  const [field, ...others] = recordsIn(definitions);
  const range = (isRecord(field?.referenceRange) ? field.referenceRange : {}) as ResultRange;
  // The laboratory's own turnaround goes before the general one.
  const tatHours = asNumber(
    firstOf(test.customTurnaroundHours, labTest?.turnaroundTimeHours, test.turnaroundTimeHours),
  );
  const outsourced = test.isOutsourced ? asNumber(test.outsourcedTurnaroundDays) : undefined;
  const names = [test.testName, test.name, labTest?.name, labTest?.testName, inner.name, test.displayName];
  // A test is available unless its text contains "not", so a record that says nothing about it
  // counts as available. A missing price becomes 0.
  return {
    id: idOf(test),
    name: asText(firstOf(...names)) || 'Unnamed Test',
    code: asText(firstOf(test.testCode, test.code, labTest?.testCode)),
    price: asNumber(firstOf(test.customPrice, test.cost, test.price, labTest?.cost, labTest?.price)) ?? 0,
    isAvailable: !asText(firstOf(test.availability, test.status)).toLowerCase().includes('not'),
    performedAt: asText(firstOf(test.date, test.lastPerformed, test.updatedAt, test.createdAt)),
    totalPerformed: asNumber(firstOf(test.totalPerformed, test.count)) ?? 0,
    unit: asText(field?.unit),
    limitsOf: others.length > 0 ? asText(firstOf(field?.label, field?.fieldName)) : '',
    low: asText(range.low),
    high: asText(range.high),
    criticalLow: asText(range.criticalLow),
    criticalHigh: asText(range.criticalHigh),
    reagents: (Array.isArray(test.reagents) ? test.reagents : []).filter(isRecord).map((each: Fields) => ({
      inventoryItemId: asText(each.inventoryItemId),
      quantity: asNumber(each.quantity) ?? 0,
    })),
    tatHours,
    tatText: turnaroundText(tatHours, outsourced),
  };
}

/**
 * Each character that is not allowed is replaced singly, so " & " turns into three underscores.
 * The cut comes last: HAEMATOLOGY has 11 letters and a department code keeps 10.
 */
const codeFrom = (text: string, other: string, length: number, allowed = /[^A-Z0-9]/g) =>
  text.trim().toUpperCase().replace(allowed, other).slice(0, length);

export const departmentCode = (name: string): string => codeFrom(name, '_', 10);
/**
 * A typed code of spaces only counts as none, and the name is used.
 */
export const testCode = (typed: string, name: string): string => codeFrom(typed.trim() || name, '_', 24);
/**
 * Hyphens may stay here. Nothing stands in for a blank code, so the result can be empty.
 */
export const equipmentCode = (typed: string): string => codeFrom(typed, '-', 24, /[^A-Z0-9-]/g);

/** Two spellings of one department are one. */
export const sameName = (a: unknown, b: unknown): boolean => {
  const plain = (text: unknown) => asText(text).trim().toLowerCase().replace(/\s+/g, ' ');
  // Two missing names are not the same department. Case and extra spaces do not matter: " Blood
  // Bank" equals "blood bank".
  return plain(a) !== '' && plain(a) === plain(b);
};

interface Attempt {
  action: string;
  entity: string;
  code?: string;
}

/** Why something could not be added, in words that say what to change. */
export function catalogueErrorText(error: unknown, { action, entity, code }: Attempt): string {
  const message = apiErrorMessage(error, '').trim();
  if (!message) return `${action}: Unknown error`;
  // Anything that is not about a duplicate keeps the server's words behind the action. Only what
  // passes here can be blamed on a name or code already in use.
  if (!/duplicate|already (exists|in use|taken)|must be unique/i.test(message))
    return `${action}: ${message}`;
  // A duplicate of something other than the code is shown as the server words it, since advice to
  // change the code would not help.
  if (!/code/i.test(message)) return message;
  const what = code ? `${entity} code ${code}` : `That ${entity.toLowerCase()} code`;
  return `${what} is already in use in this laboratory. Enter a different code.`;
}

export interface TestEdit extends Required<Record<keyof ResultRange, string>> {
  /** As its field gives it: empty, or a number. */
  price: '' | number;
  tat: string;
  isAvailable: boolean;
  unit: string;
  /**
   * Lines may be incomplete while editing, with no item or no quantity yet; testChanges drops
   * those.
   */
  reagents: { inventoryItemId: string; quantity: string }[];
}

/**
 * Used for the first values as well as for the state to compare with, so both sides hold the same
 * texts. Reagents are copied, which keeps the row untouched by edits.
 */
export const editOf = (row: CatalogueRow): TestEdit => ({
  price: row.price,
  tat: row.tatHours === undefined ? '' : String(row.tatHours),
  isAvailable: row.isAvailable,
  unit: row.unit,
  low: row.low,
  high: row.high,
  criticalLow: row.criticalLow,
  criticalHigh: row.criticalHigh,
  reagents: row.reagents.map(each => ({ ...each, quantity: String(each.quantity) })),
});

/**
 * checkEdit takes these apart by position, so the order must match there. A swap would compare the
 * wrong limits without a type error.
 */
const BOUNDS = ['low', 'high', 'criticalLow', 'criticalHigh'] as const;

/** What an edited test sends. A field that was emptied is told, or its old value would stay. */
export function testChanges(before: TestEdit, edit: TestEdit): Fields {
  // An emptied price or turnaround yields no number here and is then not sent, unlike an emptied
  // limit or unit.
  const price = asNumber(edit.price);
  const tat = asNumber(edit.tat);
  // Every limit filled now or before is sent, changed or not, and null marks one that was emptied.
  // With 3.5, 5 and a former 6 now blank, criticalHigh goes as null; a limit blank both times is
  // left out.
  const range = Object.fromEntries(
    BOUNDS.filter(name => edit[name].trim() || before[name].trim()).map(name => [
      name,
      asNumber(edit[name]) ?? null,
    ]),
  );
  // A condition that fails spreads nothing, so its key is absent. Reagents always go as the full
  // list, and removing the last one sends [].
  return {
    ...(price !== undefined && price >= 0 && price !== asNumber(before.price) && { customPrice: price }),
    ...(tat !== undefined &&
      Math.max(0, tat) !== asNumber(before.tat) && { customTurnaroundHours: Math.max(0, tat) }),
    reagents: edit.reagents
      .map(({ inventoryItemId, quantity }) => ({ inventoryItemId, quantity: asNumber(quantity) ?? 0 }))
      .filter(({ inventoryItemId, quantity }) => inventoryItemId && quantity > 0),
    ...(Object.keys(range).length > 0 && { referenceRange: range }),
    ...(edit.unit.trim() !== before.unit.trim() && { unit: edit.unit.trim() || null }),
  };
}

/** Limits that contradict each other would flag the wrong values. */
export function checkEdit(edit: TestEdit): Partial<Record<keyof TestEdit, string>> {
  const [low, high, criticalLow, criticalHigh] = BOUNDS.map(name => asNumber(edit[name]));
  // Blank is fine for every field; only text that cannot be read as a number is refused.
  const isNumber = (typed: string | number) => !asText(typed).trim() || asNumber(typed) !== undefined;
  const wrong = 'Enter a number';
  // Equal limits pass, and a missing one is never in conflict.
  const above = (a: number | undefined, b: number | undefined) => a !== undefined && b !== undefined && a > b;
  // Crossed usual limits are reported at the lower one only. A critical limit is compared with its
  // neighbour: 4 against a usual lower end of 3.5 is refused, 3.5 is accepted.
  return {
    price: isNumber(edit.price) && (asNumber(edit.price) ?? 0) >= 0 ? undefined : wrong,
    tat: isNumber(edit.tat) && (asNumber(edit.tat) ?? 0) >= 0 ? undefined : wrong,
    low: !isNumber(edit.low) ? wrong : above(low, high) ? 'Above the upper end' : undefined,
    high: isNumber(edit.high) ? undefined : wrong,
    criticalLow: !isNumber(edit.criticalLow)
      ? wrong
      : above(criticalLow, low)
        ? 'Lies inside the usual range'
        : undefined,
    criticalHigh: !isNumber(edit.criticalHigh)
      ? wrong
      : above(high, criticalHigh)
        ? 'Lies inside the usual range'
        : undefined,
  };
}
