import { normalizeUserRoles } from '#core/kit/roles';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { PageCard } from '#ui/page/PageCard';

const MANAGERS = ['admin', 'super admin', 'head nurse'];

/** Who may look after the attendance of others, besides the right to read the roster. */
export const isShiftManager = (user: StoredSessionUser): boolean =>
  normalizeUserRoles(user).some(role => MANAGERS.includes(role));

/** Stands where the attendance board and a person's own shifts will be. */
export const ShiftsToCome = ({ title }: { title: string }) => (
  <PageCard>{title} is not available yet.</PageCard>
);
