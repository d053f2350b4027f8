import { capital } from '#core/kit/words';
import { staffDisplayName } from '#ui/inputs/staffDirectory';
import type { DepartmentEvent, DepartmentMember, MembershipChange } from '../../services/workspace/people';
import { SPECIALTY_MODULE_LABELS } from '../../vocabulary';

/** "refer_out" → "Refer out". */
export const readable = (code: string): string => capital(code.replaceAll('_', ' ').trim());

/** Only what took something away, or went round a rule, has a colour: by what an action holds, so that new ones find theirs. */
export function accessActionTone(action: string): string {
  if (/breakglass|flag|override/i.test(action)) return 'warning';
  return /delete|remove|void|reject|revoke|cancel|discontinue/i.test(action) ? 'critical' : 'neutral';
}

/** What became of somebody's membership. */
export const membershipTone = (action: string): string =>
  /removed|suspended|expired|rejected/.test(action) ? 'critical' : 'neutral';

const MODULES: Readonly<Record<string, string>> = { department: 'Department workspace' };
export const moduleName = (module: string): string =>
  MODULES[module] ??
  (SPECIALTY_MODULE_LABELS.has(module) ? SPECIALTY_MODULE_LABELS.label(module) : readable(module));

export const isCareTeam = ({ resource }: DepartmentEvent): boolean => resource === 'Care Team';
const isOwn = ({ action }: DepartmentEvent) => action === 'login' || action === 'logout';

export function actionOf(event: DepartmentEvent): { text: string; color: string } {
  const { action } = event;
  if (!isCareTeam(event)) return { text: readable(action) || '—', color: accessActionTone(action) };
  return action === 'delete'
    ? { text: 'Unassigned', color: 'critical' }
    : { text: 'Assigned', color: 'info' };
}

/** Whom an event concerned: in files the patient, on the screen first whoever was assigned. */
export const concerned = (event: DepartmentEvent): string =>
  (isOwn(event) ? event.who : event.patientName || readable(event.resource)) || '—';

export const clinicianOf = (event: DepartmentEvent, people: MemberNames): string =>
  event.clinician || people.get(event.clinicianId)?.name || 'Clinician';

/** The people of a department as its logs call them, by their accounts. */
export type MemberNames = ReadonlyMap<string, { name: string; role: string }>;

export const memberNames = (members: readonly DepartmentMember[]): MemberNames =>
  new Map(
    members.map(member => {
      const role = member.memberRole === 'department_admin' ? 'Department Admin' : readable(member.role);
      return [member.userId || member._id, { name: staffDisplayName(member), role }];
    }),
  );

/** The people of now, and after them whoever is only named in the history. */
export function withFormer(people: MemberNames, changes: readonly MembershipChange[]): MemberNames {
  const all = new Map(people);
  for (const { userId, userName, userEmail } of changes) {
    const name = userName || userEmail;
    if (userId && name && !all.has(userId)) all.set(userId, { name, role: '' });
  }
  return all;
}
