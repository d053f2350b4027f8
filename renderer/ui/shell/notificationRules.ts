import { asText, type Fields, firstOf, inside, isRecord, listOf } from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';
import { notificationAge } from './ageTexts';

export interface BellNotification extends Fields {
  id: string;
  title: string;
  message: string;
  time: string;
  read: boolean;
}

const serverSaysRead = (item: Fields) => item.isRead === true || item.status === 'read';

/** The notifications of an answer as the bell shows them; `seen` are those read on this device. */
export function bellItems(
  answer: unknown,
  seen: readonly string[],
  now = timeNow().getTime(),
): BellNotification[] {
  return listOf(answer, 'notifications', 'alerts').map(record => {
    const id = asText(firstOf(record._id, record.id));
    const data = isRecord(record.data) ? record.data : {};
    const created = record.createdAt ? new Date(asText(record.createdAt)).getTime() : Number.NaN;
    return {
      ...record,
      id,
      title: asText(firstOf(record.title, record.type)) || 'Alert',
      message: asText(firstOf(record.message, record.body, record.description, data.message, data.body)),
      time: Number.isNaN(created) ? asText(record.time) : notificationAge(created, now),
      read: serverSaysRead(record) || record.read === true || seen.includes(id),
    };
  });
}

/** How many are unread: the server's count, less what was read here and the server does not know yet. */
export function unreadCount(items: readonly BellNotification[], serverCount?: number): number {
  const here = items.filter(item => !item.read).length;
  if (serverCount === undefined) return here;
  const onlyReadHere = items.filter(item => item.read && !serverSaysRead(item)).length;
  return Math.max(here, serverCount - onlyReadHere);
}

/** Whom a notification is about, for opening their record, and there the consultation that was asked for or answered. */
export function notifiedPatient({
  patientId,
  patientName,
  consultationId,
  data,
}: Fields): Fields | undefined {
  const more = isRecord(data) ? data : {};
  const _id = asText(firstOf(patientId, more.patientId));
  const asked = asText(firstOf(consultationId, more.consultationId));
  return _id
    ? { _id, name: asText(firstOf(patientName, more.patientName)), ...(asked && { consultationId: asked }) }
    : undefined;
}

/** The referral that a notice opens. */
export const notifiedReferral = ({ type, data }: Fields): string =>
  type === 'referral' && isRecord(data) ? asText(data.referralId) : '';

const VIEWS: Readonly<Record<string, readonly string[]>> = {
  task: ['tasks', 'pharmacy-tasks'],
  appointment: ['appointments'],
  transfusion: ['bloodBank'],
  critical_result: ['results-dispatch', 'dashboard'],
  referral: ['referrals', 'departmentWorkspace'],
  theatre: ['operatingTheatres', 'theatreBookings', 'theatrePreparation'],
  'theatre request': ['operatingTheatres'],
  billing: ['billing'],
  pharmacy: ['stock'],
  'pharmacy wards': ['ward-stock'],
  shift: ['myShifts'],
  leave: ['myShifts'],
  data_sharing: ['dataSharing'],
  catering: ['facility-requests', 'departmentWorkspace'],
  'catering kitchen': ['requests'],
  staffing: ['commandCentre', 'rosterBoard'],
  'staffing leave': ['commandCentre', 'staff'],
  'staffing beds': ['wardStaffing'],
  'staffing theatre': ['theatrePreparation'],
  meals: ['wardMeals', 'today'],
  maintenance: ['facility-requests', 'departmentWorkspace'],
  'maintenance workshop': ['requests'],
  'maintenance job': ['dashboard'],
  'maintenance approval': ['approvals'],
  'maintenance purchase': ['procurement'],
  'maintenance servicing': ['servicing'],
  research: ['pipeline', 'researchDashboard'],
  department: ['departmentWorkspace'],
  'department requests': ['departments'],
  'department staff': ['staff', 'departmentWorkspace'],
  'department left': ['staff', 'departmentWorkspace'],
  'administrative level': ['facilityFeatures'],
  'administrative authority': ['levelAuthority'],
  'administrative request': ['levelAuthority'],
  'administrative form': ['formBuilder', 'departmentWorkspace'],
  'administrative registration': ['mpi'],
};
/** The view of this dashboard on which a notice can be followed up. */
export const notifiedView = ({ type, data }: Fields, table: object): string | undefined => {
  const subtype = isRecord(data) ? asText(data.subtype) : '';
  return (VIEWS[`${asText(type)} ${subtype}`] ?? VIEWS[asText(type)])?.find(name => name in table);
};

const PARTS = {
  'billing credit note': 'creditNotes',
  'billing write-off': 'writeOffs',
  shift: 'shifts',
  leave: 'leave',
  staffing: 'overview',
  'staffing leave': 'leave',
  'staffing attention': 'attention',
  'theatre emergency': 'team',
  'theatre request': 'requests',
  'administrative request': 'requests',
  'department requests': 'access',
  'department staff': 'requests',
} as const;
/** Which part of that view tells more: people come back to the one that they had left. */
export function notifiedPart({
  type,
  data,
}: Fields): { part: (typeof PARTS)[keyof typeof PARTS] } | undefined {
  const subtype = isRecord(data) ? asText(data.subtype) : '';
  const names = [`${asText(type)} ${subtype}`, asText(type)];
  const name = names.find(each => Object.hasOwn(PARTS, each)) as keyof typeof PARTS | undefined;
  return name && { part: PARTS[name] };
}

const DEPARTMENT_TABS = { access: 'access', staff: 'access', return: 'specialty' } as const;

/** The department that a notice opens, on the tab that tells more: its patients' follow-ups, where nothing else is named. */
export function notifiedDepartment({ type, data }: Fields) {
  const { departmentId, subtype } = inside(data);
  if (!departmentId) return undefined;
  const named = type === 'department' && DEPARTMENT_TABS[asText(subtype) as keyof typeof DEPARTMENT_TABS];
  return { departmentId: asText(departmentId), tab: named || ('followup' as const) };
}

/** What the form builder opens: a form that a department asks for, or one that somebody wants to publish. */
export function notifiedForm({ data }: Fields) {
  const [requestId, approvalId] = [asText(inside(data).requestId), asText(inside(data).approvalId)];
  return requestId || approvalId ? { requestId, approvalId } : undefined;
}

/** The number of unread ones as the server counts them, where it does. */
export function serverUnread(answer: unknown): number | undefined {
  const meta = isRecord(answer) && isRecord(answer.meta) ? answer.meta : {};
  return Number.isFinite(meta.unreadCount) ? Number(meta.unreadCount) : undefined;
}
