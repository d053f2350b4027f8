import { type Fields, isRecord } from '#core/kit/answers';
import { dateOnly } from '#core/kit/dates';
import {
  code,
  flag,
  many,
  number,
  person,
  type RecordBy,
  recordReader,
  reference,
  text,
} from '#core/kit/records';

/** Days that a server sends as midnight UTC are days of the calendar. */
const day = (...names: string[]) => {
  const read = text(...names);
  return (record: Fields): string => dateOnly(read(record));
};

const role = text('administeredByRole', 'immunizationRecord.administeredBy.role', 'administeredBy.role');

/** One dose of a child's vaccine plan. */
export const plannedDoseOf = recordReader(
  'dose',
  {
    /** "due", "overdue", "deferred", "complete"; anything else is planned for later. */
    status: code('status'),
    dueDate: day('dueDate'),
    originalDueDate: day('originalDueDate'),
    /** The last moment at which it may be given. */
    windowEndsAt: text('windowEndsAt'),
    windowClosed: flag('windowClosed'),
    /** More than four weeks late. */
    isDefaulter: flag('isDefaulter'),
    deferredReason: text('deferredReason'),
    deferredByName: person('deferredByName', 'deferredBy'),
    deferralHistory: many((entry): Fields => entry, 'deferralHistory'),
    vaccineName: text('vaccineName', 'vaccine'),
    doseNumber: text('doseNumber', 'dose'),
    seriesName: text('seriesName'),
    route: text('route'),
    site: text('site'),
    scheduleTemplateId: reference('scheduleTemplateId', 'scheduleTemplate'),
    ageInDays: number('scheduleTemplate.ageInDays', 'ageInDays'),
    sortOrder: number('scheduleTemplate.sortOrder', 'sortOrder'),
    isCustom: flag('isCustom'),
    /** What whoever planned it wants the nurse to know. */
    notes: text('notes'),
    prescriptionReason: text('prescriptionReason'),
    prescribedByName: person('prescribedByName', 'prescribedBy'),
    immunizationRecordId: reference('immunizationRecordId', 'immunizationRecord'),
    reactionSeverity: code('immunizationRecord.reactionSeverity', 'reactionSeverity'),
    adverseReactions: text('immunizationRecord.adverseReactions', 'adverseReactions'),
    givenInto: text('immunizationRecord.site'),
    /** With who agreed to it in spite of a reaction. */
    givenNotes: text('immunizationRecord.notes'),
    administeredAt: text('administeredAt', 'immunizationRecord.administeredDate'),
    administeredByName: person('administeredByName', 'immunizationRecord.administeredBy'),
    administeredByRole: role,
    lotNumber: text('lotNumber', 'immunizationRecord.lotNumber'),
    isLotRecalled: flag('isLotRecalled'),
  },
  'schedule',
  'plan',
);
export interface PlannedDose extends RecordBy<typeof plannedDoseOf> {
  /** It was given on this device, and this is what the server said as it would not record it. */
  refusal?: string;
}

/** One dose that was recorded, in the plan or beside it. */
export const immunizationRecordOf = recordReader(
  'immunization',
  {
    vaccineName: text('vaccineName', 'vaccine'),
    doseNumber: text('doseNumber', 'dose'),
    administeredDate: text('administeredDate', 'occurrenceDateTime', 'dateGiven', 'createdAt'),
    administeredByName: person('administeredBy', 'administeredByName', 'clinicianName', 'provider'),
    administeredByRole: text('administeredBy.role', 'administeredByRole'),
    lotNumber: text('lotNumber', 'batchNumber'),
    site: text('site'),
    /** "none", "mild", "moderate", "severe"; empty where nobody said. */
    reactionSeverity: code('reactionSeverity'),
    hasAdverseReaction: flag('hasAdverseReaction'),
    adverseReactions: text('adverseReactions'),
    notes: text('notes'),
    isVoided: isVoidedRecord,
  },
  'vaccinations',
);
export type ImmunizationRecord = RecordBy<typeof immunizationRecordOf>;

/** Entered in error: it was never given. */
export function isVoidedRecord(record: unknown): boolean {
  return isRecord(record) && (record.fhirStatus === 'entered-in-error' || Boolean(record.voidedAt));
}
