/*
 * Turns loosely shaped answers of the server about theatres into records with fixed fields, so
 * that screens don't have to test what was sent. Readers built with recordReader cover the single
 * kinds of record, and their types are derived from them through RecordBy, so a field added to a
 * reader shows up in its type as well. Plain functions such as boardEntryOf and emergencySlotOf
 * take apart answers that wrap several things, and pass the bookings in them to theatreBookingOf.
 * Nothing is kept between calls, so they can run in whatever order suits the caller.
 */
import { asNumber, asText, type Fields, idOf, inside, isRecord, recordsIn } from '#core/kit/answers';
import {
  code,
  many,
  number,
  person,
  type RecordBy,
  recordReader,
  reference,
  text,
  texts,
} from '#core/kit/records';
import { type TheatreBooking, type TheatrePerson, theatreBookingOf } from './theatreBooking';

/** An operating theatre. What its record leaves out is a general one that is in use. */
export const theatreOf = recordReader(
  'theatre',
  {
    facilityId: reference('facilityId'),
    name: text('name', 'theatreName'),
    // `||` rather than `??`, so an empty category becomes 'general' just as a missing one does.
    category: theatre => code('category')(theatre) || 'general',
    dailyAvailableMinutes: number('dailyAvailableMinutes'),
    bufferMinutes: number('bufferMinutes'),
    hourlyRate: number('hourlyRate'),
    currency: text('currency'),
    status: theatre => code('status')(theatre) || 'active',
  },
  'operatingTheatres',
);
export type TheatreRecord = RecordBy<typeof theatreOf>;

/** One theatre of the status board, with its running operation and all of today's. */
export interface TheatreBoardEntry {
  theatreId: string;
  theatreName: string;
  category: string;
  status: string;
  /**
   * Undefined when nothing is running; `cases` then holds the whole list.
   */
  currentBooking?: TheatreBooking;
  /** Those besides the running one, in the order of the list. */
  cases: TheatreBooking[];
}

export interface TheatreStatusBoard {
  theatres: TheatreBoardEntry[];
  allTheatresOccupied: boolean;
}

/**
 * Keeps the running operation from standing on the board twice: with A running and A, B and C
 * listed, `cases` holds B and C. Unlike theatreOf it fills in neither 'general' nor 'active', so
 * category and status can come out empty here.
 */
export function boardEntryOf(entry: Fields): TheatreBoardEntry {
  // The check comes before the reading, so that an idle theatre has no booking at all instead of
  // one with empty fields. The filter below relies on that difference.
  const current = isRecord(entry.currentBooking) ? theatreBookingOf(entry.currentBooking) : undefined;
  return {
    theatreId: asText(entry.theatreId) || idOf(entry),
    theatreName: text('theatreName', 'name')(entry),
    category: code('category')(entry),
    status: code('status')(entry),
    currentBooking: current,
    cases: recordsIn(entry.cases)
      .map(theatreBookingOf)
      .filter(({ _id }) => !current || _id !== current._id),
  };
}

/** What the server has decided for an emergency. */
export interface EmergencySlotResult {
  /**
   * Undefined when the answer has neither a booking record nor an id of its own.
   */
  booking?: TheatreBooking;
  theatreName: string;
  immediate: boolean;
  slottedAt: string;
  surgeon: string;
  anesthetist: string;
  nurses: string[];
  theatreWasBusy: boolean;
}

/**
 * Both flags are true only for a literal true; 1 or "true" count as false. Nurses without a name
 * are dropped, so the list can be shorter than the one that was sent.
 */
export function emergencySlotOf(answer: Fields): EmergencySlotResult {
  const team = inside(answer.team);
  return {
    // Some servers answer with the booking alone.
    booking: isRecord(answer.booking)
      ? theatreBookingOf(answer.booking)
      : idOf(answer)
        ? theatreBookingOf(answer)
        : undefined,
    theatreName: text('theatre.name', 'theatreName', 'booking.theatreName')(answer),
    immediate: answer.immediate === true,
    slottedAt: asText(answer.slottedAt),
    surgeon: person('surgeon')(team),
    anesthetist: person('anesthetist')(team),
    nurses: recordsIn(team.nurses)
      .map(each => asText(each.name))
      .filter(Boolean),
    theatreWasBusy: answer.theatreWasBusy === true,
  };
}

/**
 * These names are at once the keys read from the answer and the keys of the summary type, so a new
 * figure has to be added only here. Without `as const` they would widen to string, and the type
 * would no longer know which figures exist.
 */
const NUMBERS = [
  'totalCompleted',
  'totalCancelled',
  'aggregateUtilizationPercent',
  'onTimeStartPercent',
  'cancellationRate',
  'avgTurnoverMinutes',
  'avgCaseDurationVariance',
] as const;

/**
 * Minutes and counts that weren't sent are 0 here, while a missing percentage stays undefined.
 */
export interface TheatreUse {
  theatreId: string;
  theatreName: string;
  bookedMinutes: number;
  availableMinutes: number;
  completedCount: number;
  cancelledCount: number;
  utilizationPercent?: number;
}

/** How the theatres were used; a figure that the server left out is missing, not 0. */
export type TheatreUtilizationSummary = Partial<Record<(typeof NUMBERS)[number], number>> & {
  perTheatre: TheatreUse[];
};

/**
 * The percentage of a theatre is passed on and not worked out: a row with nothing but 240 booked
 * minutes gets 0 available minutes and an undefined utilizationPercent. Whoever divides by
 * availableMinutes has to expect that 0.
 */
export function utilizationOf(answer: Fields): TheatreUtilizationSummary {
  // Each name gets a key even when its figure is missing, so test the value against undefined;
  // asking whether the key exists tells nothing.
  const figures = Object.fromEntries(NUMBERS.map(name => [name, asNumber(answer[name])]));
  return {
    ...figures,
    perTheatre: recordsIn(answer.perTheatre).map(each => ({
      theatreId: asText(each.theatreId),
      theatreName: asText(each.theatreName),
      bookedMinutes: asNumber(each.bookedMinutes) ?? 0,
      availableMinutes: asNumber(each.availableMinutes) ?? 0,
      completedCount: asNumber(each.completedCount) ?? 0,
      cancelledCount: asNumber(each.cancelledCount) ?? 0,
      utilizationPercent: asNumber(each.utilizationPercent),
    })),
  };
}

export interface ChecklistItem {
  key: string;
  label: string;
  checked: boolean;
}

/** One of the three pauses of the safety checklist, as its team has completed it. */
export const checklistPhaseOf = recordReader(
  'phase',
  {
    phase: code('phase'),
    // Ticked only by a literal true: an item whose `checked` is missing, 1 or "true" comes out as
    // not done.
    items: (record): ChecklistItem[] =>
      recordsIn(record.items).map(item => ({
        key: asText(item.key),
        label: asText(item.label),
        checked: item.checked === true,
      })),
    notes: text('notes'),
    completedAt: text('completedAt', '_createdAt'),
    completedByName: person('completedByName', 'completedBy'),
  },
  'phases',
  'checklist',
);
export type ChecklistPhaseRecord = RecordBy<typeof checklistPhaseOf>;

export interface AnaesthesiaAgent {
  drug: string;
  dose: string;
  route: string;
  /** "09:40", of the day of the operation. */
  time: string;
}

/**
 * Run over each entry of `agents` by anaesthesiaOf. An agent has no id of its own in the result,
 * so lists of them need another key.
 */
const agentOf = (agent: Fields): AnaesthesiaAgent => ({
  drug: text('drug', 'name')(agent),
  dose: text('dose')(agent),
  route: text('route')(agent),
  time: text('time', 'startTime')(agent),
});

export const anaesthesiaOf = recordReader('anaesthesia', {
  technique: code('technique', 'anaesthesiaType', 'type'),
  asaGrade: text('asaGrade'),
  agents: many(agentOf, 'agents'),
  preOpAssessment: text('preOpAssessment'),
  notes: text('notes'),
});
export type AnaesthesiaRecord = RecordBy<typeof anaesthesiaOf>;

/**
 * The three numbers are passed on as they were entered. Nothing here compares initial plus added
 * with final; whether a count is right comes from `isCorrect` alone.
 */
export const countOf = recordReader('count', {
  phase: code('phase'),
  countType: code('countType'),
  initialCount: number('initialCount'),
  addedCount: number('addedCount'),
  finalCount: number('finalCount'),
  /** Only where the entry says so: one without a word on it is neither. */
  isCorrect: (count): boolean | undefined =>
    typeof count.isCorrect === 'boolean' ? count.isCorrect : undefined,
  discrepancy: text('discrepancy'),
  recordedAt: text('recordedAt', 'createdAt', '_createdAt'),
  recordedByName: person('recordedByName', 'recordedBy'),
});
export type SurgicalCount = RecordBy<typeof countOf>;

export const operativeNoteOf = recordReader('note', {
  procedurePlanned: text('procedurePlanned'),
  procedurePerformed: text('procedurePerformed'),
  laterality: code('laterality'),
  estimatedBloodLoss: number('estimatedBloodLoss'),
  findings: text('findings'),
  complications: texts('complications'),
  specimensTaken: texts('specimensTaken', 'specimens'),
  drainDetails: text('drainDetails'),
  createdAt: text('createdAt', '_createdAt'),
  createdByName: person('createdByName', 'createdBy'),
});
export type OperativeNote = RecordBy<typeof operativeNoteOf>;

export const postOpOrderOf = recordReader(
  'order',
  {
    orderType: code('orderType'),
    description: text('description'),
    // An order that says nothing of its status counts as still to be done.
    status: order => code('status')(order) || 'pending',
    createdAt: text('createdAt', '_createdAt'),
  },
  'postOpOrders',
);
export type PostOpOrder = RecordBy<typeof postOpOrderOf>;

export const implantOf = recordReader('implant', {
  implantName: text('implantName', 'name', 'type'),
  manufacturer: text('manufacturer'),
  lotNumber: text('lotNumber'),
  serialNumber: text('serialNumber'),
  udi: text('udi'),
  expiryDate: text('expiryDate'),
  bodySite: text('bodySite'),
});
export type ImplantRecord = RecordBy<typeof implantOf>;

export const specimenOf = recordReader('specimen', {
  specimenType: text('specimenType', 'name', 'type'),
  containerType: text('containerType', 'container'),
  labelText: text('labelText', 'label'),
  // A specimen without a status is taken to have its label already, but not to have gone any
  // further.
  status: specimen => code('status')(specimen) || 'labelled',
});
export type SpecimenRecord = RecordBy<typeof specimenOf>;

/**
 * Lifts the nested vital signs to the same level as the scores. A value that wasn't measured stays
 * undefined and must not become 0, which would read as a finding in a pain score or a heart rate.
 * The type is taken from what this returns, so a change here changes RecoveryObservation too.
 */
const observationOf = (observation: Fields) => {
  const vitals = inside(observation.vitalSigns);
  return {
    painScore: asNumber(observation.painScore),
    aldreteScore: asNumber(observation.aldreteScore),
    nauseaLevel: code('nauseaLevel')(observation),
    consciousnessLevel: code('consciousnessLevel')(observation),
    systolicBP: asNumber(vitals.systolicBP),
    diastolicBP: asNumber(vitals.diastolicBP),
    heartRate: asNumber(vitals.heartRate),
    spO2: asNumber(vitals.spO2),
    temperature: asNumber(vitals.temperature),
    recordedAt: text('recordedAt', 'createdAt', '_createdAt')(observation),
    recordedByName: person('recordedByName')(observation),
  };
};
export type RecoveryObservation = ReturnType<typeof observationOf>;

export const recoveryOf = recordReader('recovery', {
  postOpDestination: text('postOpDestination'),
  status: code('status'),
  patientName: person('patientName', 'patient'),
  admittedAt: text('admittedAt', 'createdAt', '_createdAt'),
  dischargedAt: text('dischargedAt'),
  observations: many(observationOf, 'observations'),
});
export type RecoveryRecord = RecordBy<typeof recoveryOf>;
/**
 * The same function that recoveryOf runs over its list, so an observation read alone has the same
 * shape as one inside a recovery.
 */
export const recoveryObservationOf = observationOf;

export interface ChargeCostItem {
  category: string;
  description: string;
  quantity: number;
  unitCost: number;
  total: number;
}

/** What an item says of its price; without a word on one of the three, it follows from the others. */
function costItemOf(item: Fields): ChargeCostItem {
  // An item without a quantity counts as one, but a quantity of 0 stays 0, since `??` replaces
  // only null and undefined.
  const quantity = asNumber(item.quantity) ?? 1;
  const total = asNumber(item.total);
  // A total of 90 for 3 pieces gives a unit cost of 30. The test for a quantity above 0 keeps
  // Infinity and NaN out of the bill; with no usable quantity, or with neither price known, the
  // unit cost is 0.
  const unitCost = asNumber(item.unitCost) ?? (total !== undefined && quantity > 0 ? total / quantity : 0);
  // A total that was sent is kept even where it differs from quantity times unit cost. Only a
  // missing one is worked out: 2 pieces at 45 give 90.
  return {
    category: text('category')(item) || 'other',
    description: text('description')(item),
    quantity,
    unitCost,
    total: total ?? quantity * unitCost,
  };
}

/**
 * `totalAmount` is read as sent and not summed from the cost items, so the two can differ.
 */
export const chargeOf = recordReader('charge', {
  status: charge => code('status')(charge) || 'draft',
  // Only a charge falls back to a currency; theatreOf passes on its own without one.
  currency: charge => text('currency')(charge) || 'WST',
  theatreTimeMinutes: number('theatreTimeMinutes'),
  tariffAmount: number('tariffAmount'),
  costItems: many(costItemOf, 'costItems'),
  totalAmount: number('totalAmount'),
});
export type TheatreCharge = RecordBy<typeof chargeOf>;

export interface OperationPhoto {
  key: string;
  caption: string;
  uploadedByName: string;
  uploadedAt: string;
  /** Its entry is still on this device. */
  isWaiting?: boolean;
  /** Its deletion is. */
  isLeaving?: boolean;
}

/**
 * Leaves `isWaiting` and `isLeaving` unset, because they tell of entries on this device and not of
 * what the server holds. Whoever merges the two has to set them.
 */
export const operationPhotoOf = (photo: Fields): OperationPhoto => ({
  key: asText(photo.key),
  caption: asText(photo.caption).trim(),
  uploadedByName: asText(photo.uploadedByName),
  uploadedAt: asText(photo.uploadedAt),
});

/**
 * Brings two ways of naming surgeons into one list. Assigned surgeons win, and the single surgeon
 * of the session counts only when none of them has an id or a name.
 */
const surgeonsOf = (session: Fields): TheatrePerson[] => {
  const assigned = recordsIn(session.assignedSurgeons)
    .map(each => ({ id: idOf(each), name: asText(each.name) }))
    .filter(({ id, name }) => id || name);
  const [id, name] = [reference('surgeonId', 'surgeon')(session), person('surgeonName', 'surgeon')(session)];
  // The single surgeon needs a name: a session with only a surgeonId gives an empty list, as there
  // would be nothing to show.
  return assigned.length > 0 || !name ? assigned : [{ id, name }];
};

/** A list that comes back each week. */
export const theatreSessionOf = recordReader('session', {
  theatreId: reference('theatreId', 'theatre'),
  dayOfWeek: code('dayOfWeek'),
  startTime: text('startTime'),
  endTime: text('endTime'),
  label: text('label'),
  speciality: text('speciality'),
  assignedSurgeons: surgeonsOf,
  // Only an explicit false ends a session; one without a word on it goes on.
  isActive: session => session.isActive !== false,
});
export type TheatreSession = RecordBy<typeof theatreSessionOf>;

/** What is set up; older cards hold plain texts, which go back as they came. */
export type CardItem = string | { name: string };
export const cardItemName = (item: CardItem): string => (typeof item === 'string' ? item : item.name);

/**
 * Makes the reader for one list of the card. Entries that pass are handed on untouched, with
 * whatever else their records hold, so saving a card doesn't change their form. Numbers, null and
 * records without a text as name are dropped, and a field that isn't a list gives an empty one.
 */
const itemsOf =
  (name: string) =>
  (card: Fields): CardItem[] =>
    (Array.isArray(card[name]) ? card[name] : []).filter(
      (item): item is CardItem =>
        typeof item === 'string' || (isRecord(item) && typeof item.name === 'string'),
    );

/** How a surgeon likes an operation set up. */
export const preferenceCardOf = recordReader(
  'preferenceCard',
  {
    surgeonId: reference('surgeonId', 'surgeon'),
    surgeonName: person('surgeonName', 'surgeon'),
    procedureName: text('procedureName'),
    instruments: itemsOf('instruments'),
    equipment: itemsOf('equipment'),
    patientPosition: text('patientPosition'),
    antibiotics: text('antibiotics'),
    sutures: text('sutures'),
    drains: text('drains'),
    specialInstructions: text('specialInstructions'),
  },
  'cards',
);
export type PreferenceCard = RecordBy<typeof preferenceCardOf>;

/** The operative report as it was published. */
export interface PublishedReport {
  published: boolean;
  fields: Readonly<Record<string, string>>;
  photos: OperationPhoto[];
  publishedAt: string;
  publishedByName: string;
}

/**
 * Counts as published only if the flag is a literal true and the fields came along, so a bare flag
 * doesn't pass for a report. The other values are filled from whatever was sent even when
 * `published` is false, so look at that first.
 */
export function publishedReportOf(answer: Fields): PublishedReport {
  const report = inside(answer.report);
  const fields = inside(report.fields);
  return {
    published: answer.published === true && isRecord(report.fields),
    fields: Object.fromEntries(Object.entries(fields).map(([name, value]) => [name, asText(value)])),
    photos: recordsIn(report.photos).map(operationPhotoOf),
    publishedAt: asText(answer.publishedAt),
    publishedByName: asText(answer.publishedByName),
  };
}
