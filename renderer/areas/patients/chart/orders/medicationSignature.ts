import type { MedicationOrder } from '#areas/pharmacy/services/medicationOrdersService';
import { asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';

/** Where the prescription composer keeps, by order, who signed electronically on this machine. */
const SIGNED_HERE = 'velto_esig_orders';

/** Who signed a prescription, when and how. */
export interface MedicationSignatureView {
  title: string;
  signer: string;
  designation: string;
  facility: string;
  signedDate: string;
  encounterId: string;
  isElectronic: boolean;
  /** False when only this machine says that it was signed. */
  isConfirmed: boolean;
  /** The stored picture of the signature; empty when there is none. */
  fileKey: string;
}

const asFields = (value: unknown): Fields => (isRecord(value) ? value : {});

function signedHere(order: MedicationOrder): Fields | undefined {
  try {
    const all = asFields(JSON.parse(localStorage.getItem(SIGNED_HERE) ?? '{}'));
    const id = firstOf(idOf(order), asText(order.orderId)) ?? '';
    return Object.hasOwn(all, id) && isRecord(all[id]) ? all[id] : undefined;
  } catch {
    return undefined;
  }
}

const texts = (...values: unknown[]): string => firstOf(...values.map(asText)) ?? '';

/** What is known of an order's signature. The server's word counts; this machine's only fills the gaps. */
export function signatureOf(order: MedicationOrder): MedicationSignatureView {
  const [sign, signing] = [asFields(order.sign), asFields(order.signing)];
  const isSignedThere = [order, sign, signing].some(each => each.signatureType === 'electronic');
  const stored = isSignedThere ? undefined : signedHere(order);
  const prescriber = asFields(firstOf(order.prescriber, order.doctor));
  const fullName = [texts(prescriber.title, prescriber.prefix), prescriber.firstName, prescriber.lastName]
    .map(asText)
    .filter(Boolean)
    .join(' ');
  const named = prescriber.firstName || prescriber.lastName ? fullName : '';
  const held = [sign, signing, order];
  return {
    title: texts(order.medicationName, order.name) || 'Medication',
    signer: texts(
      named,
      prescriber.fullName,
      prescriber.name,
      order.signedBy,
      sign.signedBy,
      signing.signedBy,
      stored?.signedBy,
    ),
    designation: texts(
      prescriber.specialization,
      prescriber.designation,
      prescriber.qualification,
      order.signedByDesignation,
      sign.signedByDesignation,
      stored?.designation,
    ),
    facility: texts(order.signedByFacility, sign.signedByFacility, stored?.facility),
    signedDate: texts(
      order.signedAt,
      sign.signedAt,
      order.signatureDate,
      stored?.signedAt,
      order.prescribedDate,
      order.createdAt,
      order.date,
    ),
    encounterId: texts(order.encounterId, idOf(order.encounter), stored?.encounterId),
    isElectronic: isSignedThere || stored !== undefined,
    isConfirmed: isSignedThere || !stored,
    fileKey: texts(...held.flatMap(each => [each.signatureKey, each.signatureFileKey, each.signature])),
  };
}
