import { activityLogService } from '#areas/facility/services/activityLogService';
import { timeNow } from '#core/kit/dates';
import { pharmacyService } from '../services/pharmacyService';
import type { PharmacyPrescriptionRow } from '../services/prescriptionRows';
import { REFER_OUT_REASONS, wordOf } from './referralWords';

/** What somebody fills in to hand a prescription to another pharmacy. */
export interface ReferOutRequest {
  targetPharmacyId: string;
  targetPharmacyName: string;
  reason: string;
  /** Only for "other". */
  description: string;
  urgency: string;
  pickupPreference: string;
  note: string;
  shareClinicalNotes: boolean;
  patientNotified: boolean;
}

/**
 * Sends every medicine of the prescription on; the audit trail hears of it once the server has it. What is in `sent`
 * has gone already, perhaps to another pharmacy, and doesn't go again.
 */
export async function submitReferOut(
  row: PharmacyPrescriptionRow,
  request: ReferOutRequest,
  sent: Set<string>,
): Promise<{ waits: boolean }> {
  let waits = false;
  const referredAt = timeNow().toISOString();
  const { targetPharmacyId, targetPharmacyName, reason, urgency, pickupPreference } = request;
  const [description, note] = [request.description.trim(), request.note.trim()];
  const isOther = reason === 'other';
  const details = {
    reason,
    ...(isOther && { reasonNote: description }),
    urgency,
    pickupPreference,
    ...(note && { note }),
    shareAllergiesAndMeds: true,
    shareClinicalNotes: request.shareClinicalNotes,
    patientNotified: request.patientNotified,
  };
  // A colleague may have approved it since, or handed it out.
  const decidedOn =
    sent.size === 0
      ? await pharmacyService.needUndecided(row, { status: 'referred_out', targetPharmacyId })
      : undefined;
  for (const line of row.lines.filter(each => each.orderId && !sent.has(each.orderId))) {
    const { orderId } = line;
    const shown = {
      referralStatus: 'pending',
      orderNumber: row.rxId,
      targetPharmacyName,
      patientName: row.patient,
      prescriberName: row.doctor,
      medicationName: line.name,
      referredAt,
      sentAt: referredAt,
      referralReason: reason,
      referralUrgency: urgency,
      referralPickupPreference: pickupPreference,
      referralNote: note,
    };
    const answer = await pharmacyService.referOutOrder(orderId, targetPharmacyId, details, shown, decidedOn);
    sent.add(orderId);
    if (answer._isLocal) {
      waits = true;
      continue;
    }
    const parts = [
      isOther ? description : wordOf(REFER_OUT_REASONS, reason),
      `to ${targetPharmacyName}`,
      `urgency: ${urgency}`,
      `pickup: ${pickupPreference}`,
      `clinical notes shared: ${request.shareClinicalNotes ? 'yes' : 'no'}`,
      'patient informed: yes',
      note && `note: ${note}`,
    ];
    void activityLogService.log({
      action: 'REFER_OUT',
      module: 'pharmacy',
      page: 'referrals',
      resourceType: 'pharmacy_order',
      resourceId: orderId,
      reason: parts.filter(Boolean).join(' · '),
    });
  }
  return { waits };
}
