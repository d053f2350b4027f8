import { PHONE_DIAL_CODES, USUAL_DIAL_CODE } from '#areas/auth/shared/accountPieces';
import { asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { normalizeRoleName } from '#core/kit/roles';
import type { Problems } from '#ui/dialogs/useDraft';
import type { LabStaffMember } from '../services/labStaffService';

const ROLES: Readonly<Record<string, string>> = {
  'lab admin': 'Administrator',
  'lab scientist': 'Scientist',
  pathologist: 'Pathologist',
  'lab technician': 'Technician',
  phlebotomist: 'Phlebotomist',
  receptionist: 'Receptionist',
};

const raised = (word: string) => word && word[0]!.toUpperCase() + word.slice(1);
export const roleLabel = (role: unknown): string => {
  const name = normalizeRoleName(role);
  return ROLES[name] ?? raised(name);
};

/** The roles that may be given, as servers list them: codes, or records around them. */
export const roleChoices = (roles: readonly unknown[]): { value: string; label: string }[] =>
  roles
    .map(role => {
      const value = isRecord(role)
        ? asText(firstOf(role.code, role.value, role.role, role.name))
        : asText(role);
      return { value, label: (isRecord(role) && asText(role.label)) || roleLabel(value) };
    })
    .filter(({ value }) => value);

export const fullNameOf = ({ firstName, lastName }: { firstName?: unknown; lastName?: unknown }): string =>
  [firstName, lastName].map(asText).filter(Boolean).join(' ').trim();
export const memberName = ({ name }: LabStaffMember): string => name || '—';

export interface StaffForm {
  firstName: string;
  lastName: string;
  email: string;
  username: string;
  role: string;
  departmentId: string;
  countryCode: string;
  phoneNumber: string;
}

/** The longest code counts: +1684 is not +1 with a number that begins with 684. */
export function splitPhone(stored: string): Pick<StaffForm, 'countryCode' | 'phoneNumber'> {
  const number = stored.trim();
  const code = PHONE_DIAL_CODES.map(each => each.code)
    .filter(each => number.startsWith(each))
    .sort((a, b) => b.length - a.length)[0];
  if (!code) return { countryCode: USUAL_DIAL_CODE, phoneNumber: number.replace(/^\+/, '') };
  return { countryCode: code, phoneNumber: number.slice(code.length).trim() };
}

/** "+67570001234", or nothing where there is no digit. */
export function joinPhone({ countryCode, phoneNumber }: StaffForm): string | undefined {
  const digits = phoneNumber.replace(/\D/g, '').replace(/^0+/, '');
  return digits ? countryCode + digits : undefined;
}

/** Colleagues mostly live in one country: a new number begins as theirs do. */
export const usualDialCode = (members: readonly LabStaffMember[]): string =>
  splitPhone(members.map(({ phoneNumber }) => phoneNumber).find(Boolean) ?? '').countryCode;

export const formOf = (member?: LabStaffMember): StaffForm => ({
  firstName: member?.firstName ?? '',
  lastName: member?.lastName ?? '',
  email: member?.email ?? '',
  username: member?.username ?? '',
  role: member?.role ?? '',
  departmentId: member?.departmentId ?? '',
  ...splitPhone(member?.phoneNumber ?? ''),
});

export const checkStaff =
  (isNew: boolean) =>
  ({ firstName, email, role }: StaffForm): Problems<StaffForm> => ({
    firstName: firstName.trim() ? undefined : 'First name is required.',
    email: !isNew || email.trim() ? undefined : 'Email is required.',
    role: role ? undefined : 'Please select a role.',
  });

/** What an edit sends: only what was changed, and an emptied field as taken back. */
export function changesOf(before: StaffForm, form: StaffForm): Fields {
  const sent = (each: StaffForm): Fields => ({
    firstName: each.firstName.trim(),
    lastName: each.lastName.trim(),
    phoneNumber: joinPhone(each) ?? null,
    role: each.role,
    departmentId: each.departmentId || null,
  });
  const known = sent(before);
  return Object.fromEntries(Object.entries(sent(form)).filter(([name, value]) => value !== known[name]));
}

export function invitationOf(form: StaffForm): Fields {
  const { email, firstName, lastName, username, role, departmentId } = form;
  const given = {
    lastName: lastName.trim(),
    username: username.trim(),
    departmentId,
    phoneNumber: joinPhone(form),
  };
  return {
    email: email.trim(),
    firstName: firstName.trim(),
    role,
    ...Object.fromEntries(Object.entries(given).filter(([, value]) => value)),
  };
}

/** The account that an invitation has made. */
export const invitedId = (answer: Fields): string => idOf(answer.staff) || idOf(answer);
