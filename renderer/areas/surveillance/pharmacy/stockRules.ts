import { asNumber, asText, type Fields, firstOf, inside, isRecord, listOf } from '#core/kit/answers';
import { dateOnly, parseDay, today } from '#core/kit/dates';
import { typedNumber } from '#core/kit/typedNumber';
import {
  type SurveillanceDrugBatch,
  type SurveillanceStockItem,
  surveillanceDrugBatchOf,
} from '../services/pharmacyStock';

export const DRUG_CLASSIFICATIONS: readonly string[] =
  'Analgesic,Anesthetic,Antacid,Anthelmintic,Antianxiety,Antibiotic,Anticoagulant,Anticonvulsant,Antidepressant,Antidiabetic,Antidiarrheal,Antiemetic,Antifungal,Antihistamine,Antihypertensive,Antimalarial,Antipsychotic,Antipyretic,Antiretroviral,Antitubercular,Antiviral,Bronchodilator,Corticosteroid,Diuretic,Hormone,Immunosuppressant,Laxative,Muscle Relaxant,NSAID,Opioid,Vaccine,Vitamin,Other'.split(
    ',',
  );
export const STOCK_CATEGORIES: readonly string[] =
  'tablets,capsules,syrups,injections,creams,ointments,lotions,powders,gels,spray,other'.split(',');
export const CONTROLLED_SCHEDULE_CLASSES: readonly string[] = 'S1 S2 S3 S4 S5 S6 S7 S8 S9'.split(' ');

/** "low_stock" is worked out here and never sent. */
export const STOCK_STATUSES = {
  active: ['Active', 'info'],
  out_of_stock: ['Out of Stock', 'critical'],
  recalled: ['Recalled', 'critical'],
  discontinued: ['Discontinued', 'neutral'],
  low_stock: ['Low Stock', 'warning'],
} as const;
export const statusColor = (status: string): string =>
  Object.hasOwn(STOCK_STATUSES, status) ? STOCK_STATUSES[status as keyof typeof STOCK_STATUSES][1] : 'gray';

export const BATCH_STATUSES = {
  active: ['Active', 'info'],
  expired: ['Expired', 'critical'],
  depleted: ['Depleted', 'neutral'],
  recalled: ['Recalled', 'critical'],
  quarantined: ['Quarantined', 'warning'],
} as const;
export const batchColor = (status: string): string =>
  Object.hasOwn(BATCH_STATUSES, status) ? BATCH_STATUSES[status as keyof typeof BATCH_STATUSES][1] : 'gray';

export const inPlainWords = (status: string): string => status.replace(/_/g, ' ');

/** As stored, but that what is left of an active medicine may be low. */
export function displayStatus({
  status,
  currentQuantity = 0,
  reorderLevel = 0,
}: SurveillanceStockItem): string {
  const isLow = currentQuantity > 0 && currentQuantity <= reorderLevel;
  return (status || 'active') === 'active' && isLow ? 'low_stock' : status || 'active';
}

export const stockName = ({ drugName, genericName, drugCode, name }: SurveillanceStockItem): string =>
  drugName || genericName || drugCode || name || '(Unknown product)';

export const scheduleText = (scheduleClass: string): string =>
  scheduleClass === 'unscheduled' ? 'Unscheduled' : scheduleClass.toUpperCase() || '—';

export const drugForm = (item: SurveillanceStockItem) => ({
  doseForm: item.doseForm,
  strength: item.strength,
  reorderLevel: item.reorderLevel === undefined ? '' : String(item.reorderLevel),
  // Empty where nobody entered a class: "unscheduled" would take morphine off the register.
  scheduleClass: item.scheduleClass,
  classification: item.classification,
});
export type DrugForm = ReturnType<typeof drugForm>;

/** What is sent of a medicine: a field that is empty says nothing, and the server keeps what it has. */
export function drugChanges(form: DrugForm) {
  const reorderLevel = typedNumber(form.reorderLevel);
  const texts = {
    doseForm: form.doseForm.trim(),
    strength: form.strength.trim(),
    scheduleClass: form.scheduleClass,
    classification: form.classification,
  };
  return {
    ...Object.fromEntries(Object.entries(texts).filter(([, text]) => text !== '')),
    ...(reorderLevel !== undefined && { reorderLevel }),
  } as Partial<Record<keyof typeof texts, string>> & { reorderLevel?: number };
}

export interface ExpiryWindows {
  expired: number;
  in30Days: number;
  in60Days: number;
  in90Days: number;
}

const DAY_MS = 86_400_000;

/** Calendar days until a batch expires, 0 or less once it has; nothing without a date. */
export function daysToExpiry(expiryDate: string, from = today()): number | undefined {
  const [until, since] = [parseDay(dateOnly(expiryDate)), parseDay(from)];
  return until && since && Math.round((until.getTime() - since.getTime()) / DAY_MS);
}

export interface ExpiryList {
  items: SurveillanceDrugBatch[];
  count: number;
}

const bodyOf = (answer: unknown): Fields => {
  const root = inside(answer);
  return isRecord(root.data) ? root.data : root;
};

function expiryList(value: unknown): ExpiryList {
  const items = listOf(value).filter(isRecord).map(surveillanceDrugBatchOf);
  return { items, count: asNumber(inside(value).count) ?? items.length };
}

/** What has expired and what soon will. An answer that names neither is no "nothing expires". */
export function expiryAlerts(answer: unknown) {
  const body = bodyOf(answer);
  if (body.expired === undefined && body.expiringSoon === undefined)
    throw new Error('The server sent an answer that could not be read. Please try again.');
  return {
    expired: expiryList(body.expired),
    expiringSoon: expiryList(body.expiringSoon),
    daysAhead: asNumber(inside(body.expiringSoon).daysAhead) ?? 90,
    windows: expiryWindows(body),
  };
}

/** The batches by how soon they expire; counted here where the server does not. */
function expiryWindows(body: Fields): ExpiryWindows {
  const given = inside(firstOf(body.summary, body.windows));
  const soon = expiryList(body.expiringSoon).items.map(({ expiryDate }) => daysToExpiry(expiryDate) ?? 0);
  const within = (from: number, to: number) => soon.filter(days => days > from && days <= to).length;
  const count = (own: number, ...names: string[]) =>
    asNumber(firstOf(...names.map(name => given[name]))) ?? own;
  return {
    expired: count(expiryList(body.expired).count, 'alreadyExpired', 'expired'),
    in30Days: count(within(0, 30), 'expiringIn30Days', 'in30Days'),
    in60Days: count(within(30, 60), 'expiringIn60Days', 'in60Days'),
    in90Days: count(within(60, 90), 'expiringIn90Days', 'in90Days'),
  };
}

export interface ControlledSummary {
  totalLogs?: number;
  requiresReview?: number;
  bySchedule: { label: string; value: number }[];
}

export function controlledSummary(answer: unknown): ControlledSummary {
  const body = bodyOf(answer);
  return {
    totalLogs: asNumber(body.totalLogs),
    requiresReview: asNumber(body.requiresReview),
    bySchedule: listOf(body.bySchedule)
      .filter(isRecord)
      .map(entry => ({
        label: asText(entry.scheduleClass).toUpperCase(),
        value: asNumber(entry.count) ?? 0,
      })),
  };
}

/** How many medicines of each class there are, the most first. Those of which nothing is left stand in a list of their own. */
export function stockByClass(items: readonly SurveillanceStockItem[]): { label: string; value: number }[] {
  const counts = new Map<string, number>();
  for (const { classification, status, currentQuantity } of items) {
    const name = classification || 'No class entered';
    const isThere = status !== 'out_of_stock' && currentQuantity !== 0;
    counts.set(name, (counts.get(name) ?? 0) + (isThere ? 1 : 0));
  }
  return [...counts].map(([label, value]) => ({ label, value })).sort((a, b) => b.value - a.value);
}
