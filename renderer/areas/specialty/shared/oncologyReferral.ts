/** A referral as a department's list of sent ones gives it. */
export interface SentReferral {
  patientId: string;
  toDepartmentId?: string;
  toDepartmentName?: string;
  status: string;
  sentAt?: string;
  createdAt?: string;
}

export interface OncologyDepartment {
  id?: unknown;
  _id?: unknown;
  name?: unknown;
  displayName?: unknown;
  departmentName?: unknown;
  specialtyModule?: unknown;
  specialtyCode?: unknown;
  templateCode?: unknown;
}

export interface OncologyReferralState<Referral> {
  state: 'none' | 'open' | 'accepted';
  /** The one that decided it; of closed ones the newest. */
  referral?: Referral;
}

const ACCEPTED = ['accepted', 'scheduled', 'arrived', 'in_care'];
const CLOSED = [
  ...['completed', 'discharged', 'closed', 'advice_given', 'redirected'],
  ...['declined', 'rejected', 'cancelled', 'expired'],
];

export const isAcceptedReferral = ({ status }: Pick<SentReferral, 'status'>) => ACCEPTED.includes(status);
/** Somebody still has to see the patient, or is looking after them. */
export const isActiveReferral = ({ status }: Pick<SentReferral, 'status'>) => !CLOSED.includes(status);

const asWords = (value: unknown) => (typeof value === 'string' ? value.toLowerCase().trim() : '');
const namesOf = ({ name, displayName, departmentName }: OncologyDepartment) =>
  [name, displayName, departmentName].map(asWords).filter(Boolean);
const speaksOfCancer = (name: string) => /oncolog|cancer/.test(name);

/** The facility's department for cancer: by its specialty, else by its name. */
export const oncologyDepartmentOf = <Department extends OncologyDepartment>(
  departments: readonly Department[],
): Department | undefined =>
  departments.find(
    ({ specialtyModule, specialtyCode, templateCode }) =>
      [specialtyModule, specialtyCode].some(key => asWords(key) === 'oncology') ||
      asWords(templateCode) === 'oncology',
  ) ?? departments.find(each => namesOf(each).some(speaksOfCancer));

export const departmentIdOf = ({ id, _id }: OncologyDepartment): string => String(_id ?? id ?? '');

/** Whether a referral was sent to the department for cancer. */
export function goesToOncology(referral: SentReferral, department: OncologyDepartment): boolean {
  if (referral.toDepartmentId) return referral.toDepartmentId === departmentIdOf(department);
  const name = asWords(referral.toDepartmentName);
  return namesOf(department).includes(name) || speaksOfCancer(name);
}

const sentAt = ({ sentAt, createdAt }: SentReferral) => sentAt || createdAt || '';

/** How far a patient has got on the way to the department for cancer. */
export function oncologyReferralState<Referral extends SentReferral>(
  referrals: readonly Referral[],
  patientId: string | undefined,
  department: OncologyDepartment | undefined,
): OncologyReferralState<Referral> {
  if (!patientId || !department) return { state: 'none' };
  const own = referrals
    .filter(each => each.patientId === patientId && goesToOncology(each, department))
    .sort((a, b) => sentAt(b).localeCompare(sentAt(a)));
  const accepted = own.find(isAcceptedReferral);
  if (accepted) return { state: 'accepted', referral: accepted };
  const open = own.find(isActiveReferral);
  return open ? { state: 'open', referral: open } : { state: 'none', referral: own[0] };
}
