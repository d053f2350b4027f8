import { doctorsService } from '#areas/doctor/services/doctorsService';
import { accountOf, type StaffMember } from '#areas/staff/services/staffMember';
import { withDoctorTitle, withoutDoctorTitle } from '#core/display/names';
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

function billingDoctorOf(doctor: StaffMember): BillingDoctorEntry {
  return {
    id: accountOf(doctor),
    userId: doctor.userId,
    name: withoutDoctorTitle(doctor.name) || 'Doctor',
    consultationFee: doctor.consultationFee,
    specialization: (doctor.specialization || doctor.title).replaceAll('_', ' '),
    role: doctor.role,
  };
}

/** The facility's doctors as far as they fit the text. */
export async function listBillingDoctors(
  { search, limit }: { search?: string; limit?: number } = {},
  signal?: AbortSignal,
): Promise<BillingDoctorEntry[]> {
  const query = { ...(search && { search }), ...(limit && { limit }), _noMerge: true };
  const read = limit ? doctorsService.getAll : doctorsService.getEverybody;
  const doctors = filterByFacility<StaffMember>(await read(query, signal), getFacilityId());
  return doctors.map(billingDoctorOf).filter(doctor => doctor.id);
}

/** How an invoice calls it. */
export const consultationText = ({ name }: Pick<BillingDoctorEntry, 'name'>): string =>
  `Consultation — ${withDoctorTitle(name)}`;
