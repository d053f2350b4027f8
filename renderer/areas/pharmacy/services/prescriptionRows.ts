import { isOnceOnly, type MedicineFacts, medicineFactsOf } from '#core/clinical/medicineFacts';
import { warningInWords } from '#core/clinical/patientWarnings';
import { asNumber, asText, type Fields, firstOf, idOf, isRecord, recordsIn } from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';
import { normalizeCdsSeverity } from '../vocabulary';
import { countedIn } from './countedUnits';
import {
  firstItemOf,
  getOrderMedicationName,
  getOrderPatientName,
  getOrderPrescriberName,
} from './orderNames';
import { personIn } from './personIn';

/** One medicine of a prescription: an order of its own, which is approved, dispensed and owed by itself. */
export interface PrescriptionLine {
  /** Empty where the server names none: then nothing can be done with it. */
  orderId: string;
  /** As it was ordered. */
  name: string;
  facts: MedicineFacts;
  /** One dose and no more. */
  isOnce: boolean;
  drugCode: string;
  /** Undefined where nobody said how many. */
  prescribed?: number;
  /** How often it may be handed out again; undefined where the prescriber left it open. */
  repeats?: number;
  /** Handed out so far. */
  dispensed: number;
  /** What is counted out: "tablet". */
  unit: string;
  batchNumber: string;
  expiryDate: string;
  isControlled: boolean;
  /** Who signed in as witness for handing out a controlled drug, and for how much. */
  witness?: { id: string; name: string; at: string; quantity: number };
  /** Of this order; empty where the server tells only that of the whole prescription. */
  status: string;
  /** "requested" while somebody still has to approve it, "rejected" where they have not. */
  approval: string;
  /** Who handed out the last of it. */
  dispensedBy: string;
  /** What its prescriber went on against, as far as the order says so by itself. */
  overridden: { allergy: boolean; interaction: boolean };
  /** When somebody took note of the override; empty where the server doesn't tell. */
  acknowledgedAt: string;
}

/** Something that decision support found, and how grave it is. */
export interface DetectedIssue {
  tier: string;
  detail: string;
  isAllergy: boolean;
  /** What it is about, as servers name it: "dose", "pregnancy". */
  kind: string;
}

/** A prescription as every screen of the pharmacy reads it, whichever list it came from. */
export interface PharmacyPrescriptionRow {
  id: string;
  /** The number that people read out. */
  rxId: string;
  patientId: string;
  patient: string;
  /** What tells the patient from another: birth, sex, number. */
  person: Fields;
  department: string;
  doctor: string;
  specialty: string;
  lines: readonly PrescriptionLine[];
  /** The first medicine by name. */
  medications: string;
  dosage: string;
  urgency: string;
  isUrgent: boolean;
  status: string;
  isRefill: boolean;
  createdAtRaw: string;
  cdsSeverity: ReturnType<typeof normalizeCdsSeverity>;
  detectedIssues: readonly DetectedIssue[];
  hasAllergyWarning: boolean;
  hasDrugInteraction: boolean;
  needsCdsReview: boolean;
  /** The prescriber went on against a warning; the pharmacist has to take note before anything is handed out. */
  hasOverride: boolean;
  isOverrideAcknowledged: boolean;
  /** The override that was taken note of was about an allergy, or may have been. */
  isAllergyAcknowledged: boolean;
  isInteractionAcknowledged: boolean;
  overrideReason: string;
  /** Minutes that the server counts since the prescription was sent. */
  tatMinutes?: number;
  isOverdue: boolean;
  slaDueAt: string;
  isStockUnavailable: boolean;
  stockAvailability?: Fields;
  /** Why the pharmacy gave it back to the prescriber. */
  returnReason: string;
  _isLocal?: unknown;
  _postPending?: unknown;
}

const texts = (value: unknown): string[] => (Array.isArray(value) ? value.map(asText) : []);
const numberOf = (...values: unknown[]): number | undefined =>
  values.map(asNumber).find(value => value !== undefined);
const codeOf = (...values: unknown[]): string => asText(firstOf(...values)).trim();

/** Lists that stand beside each other: the n-th entry of each belongs to the n-th order. */
const BESIDE: Readonly<Record<string, string>> = {
  medicationNames: 'medicationName',
  drugCodes: 'drugCode',
  quantitiesToDispense: 'quantityToDispense',
  quantityUnits: 'quantityUnit',
  strengths: 'strength',
  strengthUnits: 'strengthUnit',
  frequencies: 'frequency',
  routes: 'route',
  dosageForms: 'dosageForm',
};

function besides(order: Fields, at: number): Fields {
  const found = Object.entries(BESIDE).map(([many, one]) => {
    const list = order[many];
    return [one, Array.isArray(list) ? list[at] : undefined];
  });
  return Object.fromEntries(found.filter(([, value]) => firstOf(value) !== undefined));
}

function witnessOf(entry: unknown): PrescriptionLine['witness'] {
  if (!isRecord(entry)) return undefined;
  const { witnessId, witnessName, witnessedAt, quantityDispensed } = entry;
  const quantity = asNumber(quantityDispensed) ?? 0;
  return { id: asText(witnessId), name: asText(witnessName), at: asText(witnessedAt), quantity };
}

function lineOf(fields: Fields, orderId: string, name: string): PrescriptionLine {
  const strength = `${asText(fields.strength)}${asText(fields.strengthUnit)}`;
  const form = firstOf(fields.dosageForm, fields.form);
  const batch = isRecord(fields.batch) ? fields.batch : {};
  return {
    orderId,
    name,
    facts: medicineFactsOf({
      ...fields,
      medicationName: name,
      genericName: fields.genericName,
      strength,
      form,
    }),
    isOnce: isOnceOnly(fields),
    drugCode: codeOf(fields.drugCode, fields.code, fields.medicineCode, fields.medicationCode),
    prescribed: numberOf(
      fields.quantityPrescribed,
      fields.quantityToDispense,
      fields.quantityOrdered,
      fields.quantity,
    ),
    repeats: numberOf(fields.numberOfRepeatsAllowed),
    dispensed: numberOf(fields.totalDispensed, fields.quantityAlreadyDispensed, fields.dispensedSoFar) ?? 0,
    unit: countedIn(firstOf(fields.quantityUnit, fields.unit), form, fields.route),
    batchNumber: asText(firstOf(fields.batchNumber, batch.batchNumber)),
    expiryDate: asText(firstOf(fields.expiryDate, batch.expiryDate)),
    isControlled: fields.isControlledDrug === true || fields.isControlled === true,
    witness: witnessOf(fields.witnessed),
    status: asText(fields.status),
    approval: asText(fields.approvalStatus).toLowerCase(),
    dispensedBy: asText(fields.dispensedByName),
    overridden: {
      allergy: asText(fields.allergyOverrideReason) !== '',
      interaction: asText(fields.interactionOverrideReason) !== '',
    },
    acknowledgedAt: asText(fields.overrideAcknowledgedAt),
  };
}

/** The most urgent first. */
const URGENT = ['stat', 'asap', 'urgent', 'high'];
const urgencyIn = ({ urgency, fhirPriority, priority }: Fields): string[] =>
  [firstOf(urgency, fhirPriority), priority].map(word => asText(word).toLowerCase());
const placeOf = (order: Fields): number =>
  Math.min(...urgencyIn(order).map(word => URGENT.indexOf(word) + 1 || URGENT.length + 1));

/**
 * The orders that one prescription groups; each with its own code, quantity, batch and unit. What is needed at once comes
 * first: lists name the first medicine beside "STAT".
 */
function linesOf(order: Fields): PrescriptionLine[] {
  const orderIds = texts(order.orderIds).filter(Boolean);
  const parts = [recordsIn(order.medications), recordsIn(order.items)].find(list => list.length > 0) ?? [];
  if (orderIds.length > 1) {
    const orders = orderIds.map((orderId, at) => {
      const own = parts.find(part => codeOf(part.orderId) === orderId);
      const fields: Fields = {
        ...(own ?? (parts.length === orderIds.length ? parts[at] : {})),
        ...besides(order, at),
      };
      return { orderId, fields };
    });
    return orders
      .sort((a, b) => placeOf(a.fields) - placeOf(b.fields))
      .map(({ orderId, fields }) => lineOf(fields, orderId, getOrderMedicationName(fields)));
  }
  const medication = isRecord(order.medication) ? order.medication : {};
  const given = Object.fromEntries(Object.entries(order).filter(([, value]) => firstOf(value) !== undefined));
  const fields = { ...firstItemOf(order), ...medication, ...besides(order, 0), ...given };
  const own =
    orderIds[0] ?? codeOf(order.orderId, order.pharmacyOrderId, order.orderRef, order._id, order.id);
  return [
    lineOf(
      fields,
      own,
      getOrderMedicationName({ ...order, medicationName: order.medicationName ?? fields.medicationName }),
    ),
  ];
}

const OPEN = ['pending', 'sent', 'active'];

function issuesOf({ detectedIssue, detectedIssues }: Fields): DetectedIssue[] {
  const found = Array.isArray(detectedIssue) ? detectedIssue : detectedIssues;
  return (
    recordsIn(found)
      .map(({ tier, severity, detail, code }) => ({
        tier: asText(firstOf(tier, severity)),
        detail: warningInWords(asText(firstOf(detail, code))),
        isAllergy: /allerg/i.test(`${asText(code)} ${asText(detail)}`),
        kind: asText(code),
      }))
      .filter(issue => issue.tier || issue.detail)
      // Said of two medicines of one prescription, it is one thing to look at.
      .filter(
        (issue, at, all) =>
          all.findIndex(({ tier, detail }) => tier === issue.tier && detail === issue.detail) === at,
      )
  );
}

function reviewNeeded(
  order: Fields,
  severity: PharmacyPrescriptionRow['cdsSeverity'],
  issues: readonly DetectedIssue[],
): boolean {
  if (typeof order.hasOpenCdsIssue === 'boolean') return order.hasOpenCdsIssue;
  if (!OPEN.includes(asText(order.status).toLowerCase())) return false;
  if (severity) return severity !== 'none';
  return issues.length > 0 || Boolean(order.hasAllergyWarning || order.hasDrugInteraction);
}

/** Who went on against an interaction alone has said nothing of an allergy that was recorded since, and the reverse. */
function isAbout(order: Fields, what: 'allergy' | 'interaction'): boolean {
  const orders = [order, ...recordsIn(order.medications)];
  const has = (reason: string) => orders.some(each => asText(each[`${reason}OverrideReason`]) !== '');
  return has(what) || !has(what === 'allergy' ? 'interaction' : 'allergy');
}

/** Reads an order in any of the shapes in which the server's lists hold it; `at` is its place in the answer. */
export function prescriptionRowOf(order: Fields, at = 0): PharmacyPrescriptionRow {
  const patient = isRecord(order.patient) ? order.patient : {};
  const id = idOf(order) || `p-${at}`;
  const name = getOrderPatientName(order);
  const lines = linesOf(order);
  const isOverrideAcknowledged = Boolean(firstOf(order.isOverrideAcknowledged, order.overrideAcknowledged));
  const cds = isRecord(order.cds) ? order.cds : {};
  const override = isRecord(order.override) ? order.override : {};
  const cdsSeverity = normalizeCdsSeverity(
    firstOf(
      order.cdsSeverity,
      typeof order.cds === 'string' ? order.cds : cds.severity,
      order.interactionSeverity,
    ),
  );
  const detectedIssues = issuesOf(order);
  const [urgency, priority] = [asText(firstOf(order.urgency, order.fhirPriority)), asText(order.priority)];
  const prescriber = isRecord(order.prescribingDoctor) ? order.prescribingDoctor : {};
  const slaDueAt = asText(order.slaDueAt);
  const number = firstOf(order.orderNumber, order.prescriptionNumber, order.prescriptionId);
  const [first] = lines;
  return {
    id,
    rxId: asText(number) || (idOf(order) ? `RX-${id.slice(-6)}` : `RX-${at + 1}`),
    patientId: codeOf(order.patientId, order.patient_id, patient._id, patient.id),
    patient: name,
    person: personIn(patient, order, name),
    department: asText(order.department) || 'OPD',
    doctor: getOrderPrescriberName(order),
    specialty: asText(firstOf(prescriber.specialization, prescriber.department)),
    lines,
    medications: first?.name ?? 'N/A',
    dosage: first?.facts.dose ?? '',
    urgency: urgency || priority || 'Routine',
    isUrgent: urgencyIn(order).some(word => URGENT.includes(word)),
    status: asText(order.status) || 'pending',
    isRefill: order.isRefill === true,
    createdAtRaw: asText(firstOf(order.createdAt, order.prescribedAt, order.orderedAt)),
    cdsSeverity,
    detectedIssues,
    hasAllergyWarning: Boolean(order.hasAllergyWarning),
    hasDrugInteraction: Boolean(order.hasDrugInteraction),
    needsCdsReview: reviewNeeded(order, cdsSeverity, detectedIssues),
    hasOverride: Boolean(firstOf(order.hasOverride, order.requiresOverride) ?? 'overrideReason' in order),
    isOverrideAcknowledged,
    isAllergyAcknowledged: isOverrideAcknowledged && isAbout(order, 'allergy'),
    isInteractionAcknowledged: isOverrideAcknowledged && isAbout(order, 'interaction'),
    overrideReason: asText(firstOf(order.overrideReason, override.reason, cds.overrideReason)),
    tatMinutes: numberOf(
      order.turnaroundMinutes,
      order.tatMinutes,
      order.waitMinutes,
      order.turnaroundTime,
      order.elapsedMinutes,
    ),
    isOverdue:
      typeof order.isOverdue === 'boolean' ? order.isOverdue : Date.parse(slaDueAt) < timeNow().getTime(),
    slaDueAt,
    isStockUnavailable: order.isStockUnavailable === true,
    stockAvailability: isRecord(order.stockAvailability) ? order.stockAvailability : undefined,
    returnReason: asText(order.returnReason),
    _isLocal: order._isLocal,
    _postPending: order._postPending,
  };
}

/** What is still to be handed out of a line; undefined where nobody said how much was prescribed. */
export const outstandingOf = ({ prescribed, dispensed }: PrescriptionLine): number | undefined =>
  prescribed === undefined ? undefined : Math.max(0, prescribed - dispensed);

/** On its way still, a single dose would be handed out twice. */
export const mayBeRefilled = ({ isOnce, dispensed }: PrescriptionLine): boolean => !isOnce || dispensed > 0;

/** The orders behind a row: whatever is done to a prescription is done to each. */
export const orderIdsOf = ({ lines }: Pick<PharmacyPrescriptionRow, 'lines'>): string[] =>
  lines.map(line => line.orderId).filter(Boolean);

const PLACES: Readonly<Record<string, readonly string[]>> = {
  pending: ['pending', 'sent'],
  approved: ['confirmed', 'pending', 'on-hold'],
  'stock-hold': ['stock_unavailable'],
};

/** Whether what waits on this device takes a prescription out of a list. */
export const hasLeft = ({ _isLocal, status }: PharmacyPrescriptionRow, list: string): boolean =>
  Boolean(_isLocal) && Object.hasOwn(PLACES, list) && !PLACES[list]!.includes(status.toLowerCase());
