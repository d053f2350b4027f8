import { type Fields, inside, listOf } from '#core/kit/answers';
import { normalizeUserRoles } from '#core/kit/roles';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { notificationsService } from '#ui/messaging/services/notificationsService';
import { hasResearchRole } from '#ui/shell/adminNavRules';

/** That there is news stays in sight; whom it is about does not. */
const unnamed = ({ _id, id, isRead, status, createdAt }: Fields): Fields => ({
  _id,
  id,
  isRead,
  status,
  createdAt,
  title: 'News in your own dashboard',
  message: 'Go back there to read it: no patient is named here.',
});

/** What the bell shows to somebody who treats patients, too: notices of the wards name them. */
export function notificationsWithoutNames(user: StoredSessionUser): (() => Promise<unknown>) | undefined {
  if (normalizeUserRoles(user).every(role => hasResearchRole({ roles: [role] }))) return undefined;
  return async () => {
    const answer = await notificationsService.getByUser(user._id ?? user.id, { limit: 30 });
    const rows = listOf<Fields>(answer, 'notifications', 'alerts');
    return {
      ...inside(answer),
      data: rows.map(each => (each.type === 'research' ? each : unnamed(each))),
    };
  };
}
