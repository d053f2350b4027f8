import { emitDataChanged } from '#core/events/dataChanged';
import { type Fields, inside, isRecord, writtenRecord } from '#core/kit/answers';
import { code, flag, many, number, type RecordBy, recordReader, text } from '#core/kit/records';
import { routeCalls } from '#core/kit/routeCalls';
import { IMMUNIZATION_ROUTES } from './immunizationRoutes';
import { type PlannedDose, plannedDoseOf } from './plannedDose';

/** One dose of the schedule that this facility's babies receive. */
export const scheduleDoseOf = recordReader(
  'dose',
  {
    vaccineName: text('vaccineName'),
    doseNumber: text('doseNumber'),
    seriesName: text('seriesName'),
    /** "who", "hospital" (added here) or "legacy". */
    source: text('source'),
    isEnabled: flag('isEnabled'),
    isMandatory: flag('isMandatory'),
    ageInDays: number('ageInDays'),
    defaultAgeInDays: number('defaultAgeInDays'),
    ageInDaysOverride: number('ageInDaysOverride'),
    /** The last age at which it may be given. */
    ageRangeMaxDays: number('ageRangeMaxDays'),
    route: text('route'),
    site: text('site'),
    notes: text('notes'),
    /** In the international list of vaccines, CVX. */
    vaccineCode: text('vaccineCode'),
    stockDrugCode: text('stockDrugCode'),
    stockName: text('stockName'),
    dosesPerUnit: number('dosesPerUnit'),
    openVialHours: number('openVialHours'),
    defaultOpenVialHours: number('defaultOpenVialHours'),
  },
  'schedule',
);
export type FacilityScheduleDose = RecordBy<typeof scheduleDoseOf>;

const batchOf = recordReader('batch', {
  /** The lot that is printed on the vial. */
  batchNumber: text('batchNumber'),
  expiryDate: text('expiryDate'),
  remainingQuantity: number('remainingQuantity'),
  openVialDosesLeft: number('openVialDosesLeft'),
});
export type VaccineStockBatch = RecordBy<typeof batchOf>;

/** A vaccine on the pharmacy's shelves; the batch that expires first stands first. */
export const stockItemOf = recordReader(
  'item',
  {
    drugCode: text('drugCode'),
    drugName: text('drugName'),
    strength: text('strength'),
    unit: text('unit'),
    usableQuantity: number('usableQuantity'),
    batches: many(batchOf, 'batches'),
  },
  'stock',
);
export type VaccineStockItem = RecordBy<typeof stockItemOf>;

/** One child of a due list. */
export const dueGroupOf = recordReader(
  'child',
  {
    patient: (group): Fields => inside(group.patient),
    doses: many((dose): PlannedDose => plannedDoseOf(dose), 'doses'),
    dueCount: number('dueCount'),
    overdueCount: number('overdueCount'),
    isDefaulter: flag('isDefaulter'),
  },
  'children',
  'groups',
);
export type DueListGroup = RecordBy<typeof dueGroupOf>;

/** Of the babies whose dose has fallen due: how many got it, and how many in time. */
const coverageRowOf = recordReader('dose', {
  vaccineName: text('vaccineName'),
  doseNumber: text('doseNumber'),
  ageInDays: number('ageInDays'),
  due: number('due'),
  given: number('given'),
  coveragePercent: number('coveragePercent'),
  onTimePercent: number('onTimePercent'),
});
export type VaccineCoverageRow = RecordBy<typeof coverageRowOf>;

const reactionRowOf = recordReader('reaction', {
  administeredDate: text('administeredDate'),
  patient: (row): Fields => inside(row.patient),
  vaccineName: text('vaccineName'),
  doseNumber: text('doseNumber'),
  lotNumber: text('lotNumber'),
  reactionSeverity: code('reactionSeverity'),
  adverseReactions: text('adverseReactions'),
  recordedBy: text('reportedByName', 'administeredByName'),
});
export type VaccineReactionRow = RecordBy<typeof reactionRowOf>;

/** One dose to record. Without a vial the server takes it from the linked item: an open one, else the next to expire. */
export interface AdministerBatchItem {
  scheduleId: string;
  administeredDate: string;
  notes?: string;
  stockBatchId?: string;
  lotNumber?: string;
  /** The vial did not come from the pharmacy. */
  skipStock?: true;
  expirationDate?: string;
}

export interface DoseStockEffect {
  drugName?: string;
  dosesPerUnit?: number;
  dosesLeftInVial?: number;
  /** This dose opened a new unit. */
  unitTaken?: boolean;
}

/** What has become of one dose of several. */
export interface AdministerBatchOutcome {
  scheduleId: string;
  ok: boolean;
  error?: string | string[];
  result?: {
    lotNumber?: string;
    stock?: DoseStockEffect;
    stockWarning?: string;
    warnings?: string[];
    /** Later doses that had to move. */
    rescheduled?: { vaccineName?: string; doseNumber?: string; to?: string }[];
  };
}

export interface ListAnswer<Row> {
  list: Row[];
  meta: Fields;
  summary: Fields;
}

/** The list of an answer with what the server says about the whole of it. Fails where there is none. */
export function readListAnswer<Row>(answer: unknown, read: (answer: unknown) => Row[]): ListAnswer<Row> {
  const outer = inside(answer);
  const meta = inside(isRecord(outer.meta) ? outer.meta : inside(outer.data).meta);
  return { list: read(answer), meta, summary: inside(isRecord(meta.summary) ? meta.summary : outer.summary) };
}

/** What a write has answered, without its envelope. */
export const unwrapEnvelope = (answer: unknown): unknown =>
  isRecord(answer) && 'data' in answer && 'statusCode' in answer ? answer.data : answer;

const { readNow, write, online } = routeCalls(IMMUNIZATION_ROUTES, {});

/** Writes that need the server; the screens of this page hear of them. */
async function telling<Answer>(writing: Promise<Answer>): Promise<Answer> {
  const answer = await writing;
  emitDataChanged('immunization', 'update');
  return answer;
}

/** The facility's vaccine schedule and stock, its due lists, and doses that are given several at once. */
export const immunizationService = {
  getFacilitySchedule: async (signal?: AbortSignal): Promise<ListAnswer<FacilityScheduleDose>> =>
    readListAnswer(await readNow('schedule', [], {}, signal), scheduleDoseOf.list),
  updateFacilitySetting: async (doseId: string, setting: Fields): Promise<Partial<Fields>> =>
    writtenRecord(await telling(online('changeScheduleDose', [doseId], setting)), 'dose'),
  createFacilityVaccine: async (vaccine: Fields): Promise<Partial<Fields>> =>
    writtenRecord(await telling(online('addVaccine', [], vaccine)), 'vaccine'),
  updateFacilityVaccine: async (doseId: string, changes: Fields): Promise<Partial<Fields>> =>
    writtenRecord(await telling(online('changeVaccine', [doseId], changes)), 'vaccine'),
  /** Gives every child without a plan, or with a part of one, the present schedule; a second run changes nothing. */
  generatePlansForExistingBabies: async (): Promise<Partial<Fields>> =>
    writtenRecord(await telling(online('makePlans'))),
  getVaccineStock: async (search = '', signal?: AbortSignal): Promise<VaccineStockItem[]> => {
    const query = search.trim() ? { search: search.trim() } : undefined;
    return stockItemOf.list(await readNow('stock', [], query, signal));
  },
  /** `view`: "upcoming" or "given"; without one, who needs a vaccine now. */
  getDueList: async (query: Fields = {}, signal?: AbortSignal): Promise<ListAnswer<DueListGroup>> =>
    readListAnswer(await readNow('due', [], query, signal), dueGroupOf.list),
  /**
   * Several doses, each recorded by itself. What waits on this device answers without `results`. `needsServer`: a vial that
   * the server chooses must be the one that is in the hand now, not one of the hour at which a queue is sent.
   */
  administerBatch: (
    items: readonly AdministerBatchItem[],
    { needsServer = false, patientName = '' } = {},
  ): Promise<unknown> =>
    write(
      'administerBatch',
      [],
      { items },
      { collection: 'immunization', noOffline: needsServer, localOnlyFields: { patientName } },
    ),
  /** Entered in error: the dose is open again, and its vial gets it back. */
  voidRecord: async (recordId: string, reason: string): Promise<Partial<Fields>> =>
    writtenRecord(await telling(online('void', [recordId], { reason }))),
  prescribe: (patientId: string, body: Fields): Promise<unknown> =>
    telling(online('prescribe', [patientId], body)),
  getCoverage: async (months = 12, signal?: AbortSignal): Promise<ListAnswer<VaccineCoverageRow>> =>
    readListAnswer(await readNow('coverage', [], { months }, signal), coverageRowOf.list),
  getReactions: async (months = 12, signal?: AbortSignal): Promise<ListAnswer<VaccineReactionRow>> =>
    readListAnswer(await readNow('reactions', [], { months }, signal), reactionRowOf.list),
};
