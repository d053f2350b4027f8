import { type AccountRow, accountName, accountsOf, isAdmin, isMember, roleName } from '../kit/accounts';
import { answer, refuse } from '../kit/answers';
import { paged, select } from '../kit/query';
import { type Call, checkRequired, named, type ServerBuilder } from '../kit/routes';
import { type Sample, sampleId } from '../kit/sample';
import type { Fields } from '../kit/table';
import { soFar } from '../sample/soFar';

export interface Notification {
  _id: string;
  recipientUserId: string;
  title: string;
  message: string;
  type: string;
  priority: string;
  isRead: boolean;
  actionUrl?: string;
  facilityId?: string;
  createdAt: string;
  /** Its recipient has to do something, which nobody else does: no choice keeps it away. */
  asks?: boolean;
  /** Never shown: its recipient wants to hear nothing of the kind. */
  isSwitchedOff?: boolean;
}

const table = (call: Call) => call.table<Notification>('notifications');

/** The people of a laboratory look at a bell of their own. */
const bellOf = (call: Call, userId: string) =>
  accountsOf(call.world).get(userId)?.server === 'lis'
    ? call.table<Notification>('lis:notifications')
    : call.table<Notification>('ehr:notifications');

/** Of which of these kinds somebody hears is their own choice; all others always come. */
const CHOICE_OF: Readonly<Record<string, string>> = {
  lab_result: 'abnormalResults',
  transfer: 'admissionsTransfers',
  appointment: 'appointmentChanges',
  discharge: 'dischargeSummaries',
  administrative: 'administrative',
  shift: 'administrative',
};

interface Choices {
  /** The wards' people choose by category, those of a laboratory the whole bell. */
  categories?: Readonly<Record<string, { inApp?: boolean }>>;
  inApp?: { enabled?: boolean };
}

const isAlarm = ({ type, priority }: Fields) =>
  priority === 'urgent' || /critical|emergency|security/i.test(String(type));

/** Whether somebody has switched off what they are about to be told: no alarm can be, and nothing that waits for them. */
function isSwitchedOff(call: Call, userId: string, told: Fields): boolean {
  if (isAlarm(told) || told.asks) return false;
  if (accountsOf(call.world).get(userId)?.server === 'lis')
    return call.table<Choices>('lis:notification-preferences').get(userId)?.inApp?.enabled === false;
  const { categories = {} } = call.table<Choices>('ehr:notification-matrix').get(userId) ?? {};
  return categories[CHOICE_OF[String(told.type)] ?? '']?.inApp === false;
}

/** Tells one person; what the header's bell and the doctors' list show. */
export function notify(
  call: Call,
  recipientUserId: string,
  fields: Partial<Notification> | Fields,
): Notification {
  const usual = { title: 'Notification', message: '', type: 'info', priority: 'normal' };
  const { facilityId } = call;
  const told = { ...usual, facilityId, ...fields };
  return bellOf(call, recipientUserId).add({
    ...told,
    recipientUserId,
    isRead: false,
    status: 'unread',
    // Kept all the same: of some news the server tells only once.
    ...(isSwitchedOff(call, recipientUserId, told) && { isSwitchedOff: true }),
  });
}

/** What people send each other carries their name, and looks like no alarm: those are the server's own. */
export function notifyFrom(call: Call, recipientUserId: string, body: Fields): Notification {
  const { user, facilityId } = call;
  const recipient = accountsOf(call.world).get(recipientUserId);
  if (!recipient || !isMember(recipient, facilityId)) refuse(422, 'This person does not work here');
  const senderName = accountName(user);
  const type = String(body.type ?? 'info');
  return notify(call, recipientUserId, {
    ...named(body, ['title', 'priority', 'actionUrl', 'patientId', 'data']),
    message: [body.message, `From ${senderName}`].filter(Boolean).join('\n'),
    type: isAlarm({ type }) ? 'info' : type,
    senderId: user._id,
    senderName,
  });
}

/** Both servers with people of their own tell them things in the same way; `due` makes what nobody's act has told. */
export function addNotifications(server: ServerBuilder, due: (call: Call) => void = () => {}): void {
  const mark = (call: Call, id: string, more: Fields = {}) => {
    const row = table(call).need(id);
    if (row.recipientUserId !== call.user._id) refuse(403, 'This notification is for somebody else');
    return table(call).update(id, {
      isRead: true,
      status: 'read',
      readAt: new Date().toISOString(),
      ...more,
    });
  };
  const markAll = (call: Call) => {
    const mine = table(call)
      .by('recipientUserId', call.user._id)
      .filter(each => !each.isRead);
    for (const each of mine) mark(call, each._id);
    return answer({ success: true, updated: mine.length });
  };
  const list = (call: Call) => {
    due(call);
    const { facilityId: _any, ...query } = call.query;
    const rows = select(
      table(call),
      query,
      {},
      row => row.recipientUserId === call.user._id && !row.isSwitchedOff,
    );
    const page = paged(rows, query, { limit: 30 });
    const unreadCount = rows.filter(row => !row.isRead).length;
    const body = page.body as { meta: Fields };
    return answer({ ...body, meta: { ...body.meta, unreadCount } });
  };

  server.get('/notifications', list);
  server.get('/notifications/user/:userId', call =>
    call.params.userId === call.user._id
      ? list(call)
      : refuse(403, 'These notifications are for somebody else'),
  );
  server.post('/notifications', call => {
    checkRequired(call.body, ['recipientUserId', 'title']);
    return notifyFrom(call, String(call.body.recipientUserId), call.body);
  });
  server.patch('/notifications/read-all', markAll);
  server.post('/notifications/mark-all-read', markAll);
  server.patch('/notifications/:id/read', call => mark(call, call.params.id));
  server.patch('/notifications/:id/action', call =>
    mark(call, call.params.id, { ...call.body, actionedAt: new Date().toISOString() }),
  );
}

/** Can still sign in there. */
const isThere = (account: AccountRow, facilityId: string): boolean =>
  account.isActive !== false && isMember(account, facilityId);

const peopleOf = (call: Call, facilityId: string, isWanted: (account: AccountRow) => boolean): string[] =>
  accountsOf(call.world)
    .all()
    .filter(each => isThere(each, facilityId) && isWanted(each))
    .map(({ _id }) => _id);

/** Whoever has left reads nothing there any more, though work of theirs may still be under way. */
export function worksHere(call: Call, userId: unknown, facilityId: unknown): boolean {
  const account = accountsOf(call.world).get(String(userId));
  return !account || (facilityId ? isThere(account, String(facilityId)) : account.isActive !== false);
}

/** All who have a role in a facility. */
export const peopleWith = (call: Call, role: string, facilityId = call.facilityId): string[] =>
  peopleOf(call, facilityId, ({ roles }) => roles.some(own => roleName(own) === roleName(role)));

/** Who runs a facility. */
export const administratorsOf = (call: Call, facilityId = call.facilityId): string[] =>
  peopleOf(call, facilityId, isAdmin);

/** Everybody of the server's sends: to named people, or to all who have a role here. */
export function recipientsOf(call: Call): string[] {
  const { userId, userIds, role } = call.body;
  if (role) return peopleWith(call, String(role));
  return [userId, userIds].flat().filter(Boolean).map(String);
}

const NEWS: [title: string, message: string, type: string, priority: string][] = [
  ['Critical result', 'Potassium 6.4 mmol/L needs an answer.', 'critical_result', 'urgent'],
  ['New task', 'Take vital signs in the Medical Ward.', 'task', 'normal'],
  ['Appointment moved', 'The 10:30 appointment is now at 11:00.', 'appointment', 'normal'],
  ['Duty roster', 'The roster of next week is published.', 'shift', 'low'],
];

const CARE_FOR_NOBODY = /catering|maintenance|research|investigator|data officer/;

/** The wards' tasks and rosters are none of the laboratory's, and no patient's are the kitchen's or the workshop's. */
const newsFor = (server: string, roles: readonly string[]) => {
  if (server === 'lis') return NEWS.slice(0, 1);
  return roles.some(role => CARE_FOR_NOBODY.test(role)) ? NEWS.slice(3) : NEWS;
};

export function sampleNotifications(sample: Sample, server: string): object[] {
  return sample
    .rows<{ server: string; roles: string[] }>('ehr/accounts')
    .filter(each => each.server === server)
    .flatMap(person =>
      newsFor(server, person.roles).map(([title, message, type, priority], index) => {
        const _id = sampleId('notification', `${person._id} ${index}`);
        const createdAt = soFar(sample.time(-index, 7, 10 * index));
        const isRead = index > 1;
        return {
          _id,
          id: _id,
          recipientUserId: person._id,
          title,
          message,
          type,
          priority,
          isRead,
          createdAt,
        };
      }),
    );
}
