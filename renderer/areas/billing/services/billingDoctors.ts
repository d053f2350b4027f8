import { type DoctorRecord, doctorsService } from '#areas/doctor/services/doctorsService';
import { userIdOfStaff } from '#areas/staff/services/staffService';
import { getUserDisplayName } from '#core/display/names';
import { asNumber, asText, firstOf, idOf } from '#core/kit/answers';
import { filterByFacility } from '#core/session/requestScope';
import { getFacilityId } from '#core/session/sessionStore';

/** A doctor with what a consultation costs; without a fee it is not fixed, which is not free. */
export interface BillingDoctorEntry {
  /** As invoices name the doctor. */
  id: string;
  /** The account that the fee belongs to; empty where there is none. */
  userId: string;
  name: string;
  /** Without "Dr." in front. */
  consultationFee?: number;
  specialization: string;
  /** The role that the person has. */
  role: string;
}

function billingDoctorOf(doctor: DoctorRecord): BillingDoctorEntry {
  const userId = userIdOfStaff(doctor);
  return {
    id: userId || idOf(doctor),
    userId,
    name: getUserDisplayName(doctor).replace(/^dr\.?\s+/i, '') || 'Doctor',
    consultationFee: asNumber(doctor.consultationFee),
    specialization: asText(firstOf(doctor.specialization, doctor.title)).replaceAll('_', ' '),
    role: asText(doctor.role),
  };
}

/** The facility's doctors as far as they fit the text. */
export async function listBillingDoctors(
  { search, limit }: { search?: string; limit?: number } = {},
  signal?: AbortSignal,
): Promise<BillingDoctorEntry[]> {
  const query = { ...(search && { search }), ...(limit && { limit }), _noMerge: true };
  const read = limit ? doctorsService.getAll : doctorsService.getEverybody;
  const doctors = filterByFacility<DoctorRecord>(await read(query, signal), getFacilityId());
  return doctors.map(billingDoctorOf).filter(doctor => doctor.id);
}

/** How an invoice calls it. */
export const consultationText = ({ name }: Pick<BillingDoctorEntry, 'name'>): string =>
  `Consultation — Dr. ${name}`;
