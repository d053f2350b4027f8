import { doctorsService } from '#areas/doctor/services/doctorsService';
import { noteElectronicSignature } from '#areas/pharmacy/services/electronicSignatures';
import { getFormularyContext, getFormularyGate } from '#areas/pharmacy/services/facilityFormularyCache';
import type { FormularyGate } from '#areas/pharmacy/services/formularyGate';
import { medicationOrdersService, type OrderStock } from '#areas/pharmacy/services/medicationOrdersService';
import { pharmacyService } from '#areas/pharmacy/services/pharmacyService';
import { extractUploadKey, uploads } from '#core/files/uploads';
import { ApiError } from '#core/http/ApiError';
import { serverNow } from '#core/http/serverTime';
import { asNumber, asText, firstOf, idOf, isRecord } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { getIsNetworkAvailable } from '#core/offline/availability';
import { getFacilityName } from '#core/session/sessionStore';
import type { SignatureHandle } from '#ui/inputs/SignaturePad';
import type { VisitLink } from '../shared/orderTypes';
import {
  appendRestrictionNote,
  medicineOf,
  type PrescriptionDraft,
  type PrescriptionLine,
  toMedicationOrderBody,
} from './prescriptionDraft';

export interface Signature {
  /** The stored picture's key, or the picture itself. */
  value: string;
  /** Who signed, where that was done by name. */
  electronic?: ReturnType<SignatureHandle['getSignatureMetadata']>;
}

/** How far a line has come: what is done is never done again. */
interface LineProgress {
  /** The order as it was sent: a line that was changed since is another order. */
  body: string;
  prescribedAt: string;
  orderId?: string;
  stock?: OrderStock;
  isApprovalAsked?: true;
}

/** The orders that were made of lines and not signed yet, by the lines' identifiers. It can be kept as text. */
export class PrescribingMemory extends Map<string, LineProgress> {
  toJSON(): [string, LineProgress][] {
    return [...this];
  }

  static read(stored: unknown): PrescribingMemory {
    const isPair = (pair: unknown): pair is [string, LineProgress] =>
      Array.isArray(pair) && typeof pair[0] === 'string' && isRecord(pair[1]) && Boolean(pair[1].body);
    return new PrescribingMemory(Array.isArray(stored) ? stored.filter(isPair) : []);
  }
}

export interface LineOutcome {
  line: PrescriptionLine;
  /** `unclear`: the order was made, but nobody can say which it is; it must not be made again. */
  state: 'signed' | 'failed' | 'unclear';
  problem?: string;
  stock?: OrderStock;
}

export interface Prescribing {
  patientId: string;
  visit?: VisitLink;
  signature: Signature;
  memory: PrescribingMemory;
}

export const gateOf = ({ rxFormulary, hasFormulary }: PrescriptionDraft): FormularyGate | null =>
  getFormularyGate(rxFormulary, hasFormulary, getFormularyContext());

export const APPROVAL_NEEDS_CONNECTION =
  'Restricted and non-formulary medicines need a pharmacy approval request, which requires a connection. Go online, or remove them from this prescription.';

/** Requests for approval cannot wait: whoever gives the medicine has to know. */
export const lacksConnection = (lines: readonly PrescriptionLine[]): boolean =>
  !getIsNetworkAvailable() && lines.some(({ data }) => gateOf(data)?.kind === 'approval');

/** A medicine whose approval would be asked for without a reason. */
export const lacksReason = ({ data }: PrescriptionLine): boolean =>
  gateOf(data)?.kind === 'approval' && !data.approvalReason.trim();

const UPLOAD_PATIENCE_MS = 10_000;

/** Takes the signature off the pad. Where its picture cannot be stored now, the order carries it itself. */
export async function takeSignature(pad: SignatureHandle | null, prefix: string): Promise<Signature> {
  if (!pad) throw new Error('Unable to sign prescription. Missing signature canvas.');
  const picture = pad.toDataURL();
  const file = pad.toFile(`${prefix}-signature-${Date.now()}.png`);
  if (!file) throw new Error('Unable to sign prescription. The signature is empty.');
  const electronic = pad.isElectronic ? pad.getSignatureMetadata() : undefined;
  const tooLate = new Promise<undefined>(resolve => setTimeout(resolve, UPLOAD_PATIENCE_MS));
  const stored = getIsNetworkAvailable()
    ? await Promise.race([uploads.uploadMedicationSignature(file).catch(() => undefined), tooLate])
    : undefined;
  return { value: extractUploadKey(stored) || picture, electronic };
}

/** The identifier of a new order, wherever its server puts it. */
function orderIdIn(answer: unknown): string {
  const data = isRecord(answer) && isRecord(answer.data) ? answer.data : answer;
  const { orderId, medicationOrderId, medicationOrder, order } = isRecord(data) ? data : {};
  return asText(
    firstOf(asText(orderId), asText(medicationOrderId), idOf(medicationOrder), idOf(order), idOf(data)),
  );
}

function stockIn(answer: unknown): OrderStock | undefined {
  const data = isRecord(answer) && isRecord(answer.data) ? answer.data : answer;
  const stock = isRecord(data) ? data.stockAvailability : undefined;
  return isRecord(stock) ? (stock as OrderStock) : undefined;
}

function justification({ rxFormulary, approvalReason }: PrescriptionDraft): string {
  const reason = approvalReason.trim();
  if (rxFormulary?.formularyStatus !== 'restricted') return `Non-formulary request: ${reason}`;
  const approver = rxFormulary.requiresApprovalFrom;
  return `Restricted medicine${approver ? ` (approval: ${approver})` : ''}: ${reason}`;
}

/** The order of an earlier attempt is not wanted any more: nobody may give it. */
async function withdraw(memory: PrescribingMemory, id: string): Promise<void> {
  const orderId = memory.get(id)?.orderId;
  if (orderId) await medicationOrdersService.discontinue(orderId);
  memory.delete(id);
}

async function sendLine(line: PrescriptionLine, how: Prescribing): Promise<LineOutcome> {
  const { patientId, visit, signature, memory } = how;
  const { data } = line;
  const gate = gateOf(data);
  const order = toMedicationOrderBody(data, patientId, visit);
  if (gate?.noPharmacy) {
    const note = appendRestrictionNote(asText(order.instructions), data.approvalReason, getFacilityName());
    if (note) order.instructions = note;
  }
  const body = JSON.stringify(order);
  if (memory.get(line.id)?.body !== body) await withdraw(memory, line.id);
  const progress = memory.get(line.id) ?? { body, prescribedAt: serverNow().toISOString() };
  memory.set(line.id, progress);

  if (!progress.orderId) {
    const answer = await doctorsService.prescribeMedication({
      ...order,
      prescribedAt: progress.prescribedAt,
    });
    const orderId = orderIdIn(answer);
    if (!orderId) {
      memory.delete(line.id);
      const problem = `${data.drug} (created, but no order ID returned — check Medication History)`;
      return { line, state: 'unclear', problem };
    }
    Object.assign(progress, { orderId, stock: stockIn(answer) });
  }
  const orderId = progress.orderId!;
  if (gate?.kind === 'approval' && !progress.isApprovalAsked) {
    const medicineId = data.rxFormulary?.formularyMedicineId;
    await pharmacyService.requestFormularyApproval({
      patientId,
      orderId,
      ...(medicineId && { medicineId }),
      medicineName: medicineOf(data),
      indication: 'other',
      clinicalJustification: justification(data),
    });
    progress.isApprovalAsked = true;
  }
  await medicationOrdersService.signPrescription(orderId, { signature: signature.value });
  if (signature.electronic) noteElectronicSignature(orderId, signature.electronic);
  memory.delete(line.id);
  return { line, state: 'signed', stock: progress.stock };
}

const underWay = new WeakMap<PrescribingMemory, Promise<unknown>>();

/**
 * Orders each medicine, asks for its approval where it needs one, and signs it. Each line stands for itself; called
 * again with the same memory, it goes on where a line got stuck and makes no order twice.
 */
export function prescribeAndSign(
  lines: readonly PrescriptionLine[],
  how: Prescribing,
): Promise<LineOutcome[]> {
  const work = sendLines(lines, how);
  underWay.set(
    how.memory,
    work.catch(() => {}),
  );
  return work;
}

/** Refused like this, it goes through once somebody has said why it is given all the same. */
const DANGERS: readonly unknown[] = ['ALLERGY', 'INTERACTION', 'PREGNANCY', 'RESULT'];

/** What kept a medicine back, without the full stop of its last sentence. */
function problemOf({ data }: PrescriptionLine, failure: unknown): string {
  const said = apiErrorMessage(failure, '').replace(/\.$/, '');
  const isDanger = failure instanceof ApiError && DANGERS.includes(failure.data?.code);
  const advice = isDanger ? '. Edit it to say why it is given anyway, or remove it' : '';
  return said ? `${data.drug} — ${said}${advice}` : data.drug;
}

async function sendLines(lines: readonly PrescriptionLine[], how: Prescribing): Promise<LineOutcome[]> {
  // What was ordered from the form and then added to the list, or cleared, would stay a second order.
  await withdrawUnsigned(
    how.memory,
    lines.map(({ id }) => id),
  );
  const outcomes: LineOutcome[] = [];
  for (const line of lines) {
    try {
      outcomes.push(await sendLine(line, how));
    } catch (failure) {
      outcomes.push({ line, state: 'failed', problem: problemOf(line, failure) });
    }
  }
  return outcomes;
}

/** Lines that were taken off, or a prescription that was given up: unsigned orders must not stay with the pharmacy. */
export async function withdrawUnsigned(
  memory: PrescribingMemory,
  but: readonly string[] = [],
): Promise<void> {
  const left = [...memory.keys()].filter(id => !but.includes(id));
  await Promise.all(left.map(id => withdraw(memory, id)));
}

const PAUSES_MS = [0, 2_000, 10_000];

const medicineIn = ({ body }: LineProgress): string => {
  const order: unknown = JSON.parse(body);
  return (isRecord(order) && asText(order.medicationName)) || 'A medicine';
};

/**
 * The form was left. What is still being signed then is signed; only what stays without a signature goes. Names the
 * medicines whose orders could not be withdrawn: somebody has to stop them.
 */
export async function leaveUnsigned(memory: PrescribingMemory): Promise<string[]> {
  await underWay.get(memory);
  for (const pause of PAUSES_MS) {
    if (memory.size === 0) return [];
    if (pause > 0) await new Promise(resolve => setTimeout(resolve, pause));
    await Promise.allSettled([...memory.keys()].map(id => withdraw(memory, id)));
  }
  return [...memory.values()].map(medicineIn);
}

/** What a prescriber has to know of the pharmacy's stock; nothing when there is enough. */
export function stockNotice({ line, stock }: LineOutcome): string | undefined {
  if (!stock || (stock.available !== false && !stock.isLowStock)) return undefined;
  const place = stock.pharmacyName || 'the target pharmacy';
  const tail =
    stock.notified === false
      ? ' You can refer this prescription to an external pharmacy from the Orders page.'
      : ' The pharmacy has been notified.';
  const { drug } = line.data;
  return stock.available === false
    ? `${drug} is not currently available at ${place}.${tail}`
    : `${drug} is low stock at ${place} (${asNumber(stock.quantityOnHand) ?? 0} remaining).${tail}`;
}
