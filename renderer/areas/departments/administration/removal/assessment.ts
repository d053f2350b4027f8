/*
 * Turns an untyped answer about removing a department into a fixed shape: whether it is already
 * off, how many records it holds, which admissions and appointments are live, and what blocks
 * deactivating or deleting it. The two text functions put one live item into a single line and
 * drop its empty parts.
 */
import { asNumber, asText, expectRecord, type Fields, inside, isRecord } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { flag, many, recordReader, text } from '#core/kit/records';

/**
 * The keys are looked up in the footprint, and their order is the order of the resulting list. A
 * missing count becomes zero and zeros are dropped, so { referrals: 2, members: 0 } gives just
 * "referrals" with 2.
 */
const KINDS = {
  enrolments: 'Patient enrolments',
  totalAdmissions: 'Admissions',
  totalAppointments: 'Appointments',
  referrals: 'Referrals',
  monthlyReports: 'Monthly reports',
  members: 'Staff members',
} as const;

const open = recordReader('item', {
  patient: record => asText(record.patient).trim() || 'Patient',
  bed: text('bed'),
  bedDepartment: text('bedDepartment'),
  ward: text('ward'),
  date: text('date'),
});
type OpenItem = ReturnType<typeof open>;

const texts = (value: unknown) => (Array.isArray(value) ? value.map(asText).filter(Boolean) : []);

/** What hangs on a department, and what may therefore become of it. */
export function assessmentOf(answer: unknown) {
  const found = expectRecord<Fields>(answer);
  const { footprint, department } = found;
  const live = inside(found.liveDetails);
  // A footprint that is no record is read as an empty one, which leaves the list of records empty.
  const holds = isRecord(footprint) ? footprint : {};
  return {
    isOff: inside(department).isActive === false || inside(department).state === 'disabled',
    records: Object.entries(KINDS)
      .map(([name, label]) => ({ label: label.toLowerCase(), count: asNumber(holds[name]) ?? 0 }))
      .filter(({ count }) => count > 0),
    admissions: many(open, 'admissions')(live),
    appointments: many(open, 'appointments')(live),
    canDeactivate: flag('canDeactivate')(found),
    liveBlockers: texts(found.liveBlockers),
    canHardDelete: flag('canHardDelete')(found),
    dataBlockers: texts(found.dataBlockers),
  };
}
export type DeletionAssessment = ReturnType<typeof assessmentOf>;

/**
 * The department of the bed wins over the ward: bed 4 with bedDepartment "Surgery" reads "bed 4 ·
 * Surgery ward", whatever ward says.
 */
export const admissionText = ({ patient, bed, bedDepartment, ward }: OpenItem): string =>
  [patient, bed && `bed ${bed}`, bedDepartment ? `${bedDepartment} ward` : ward].filter(Boolean).join(' · ');

export const appointmentText = ({ patient, date }: OpenItem): string =>
  [patient, date && formatDateTime(date)].filter(Boolean).join(' · ');
