import { idOf } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { apiErrorMessage } from '#core/kit/errors';
import type { ActiveSession } from '../../services/userSettingsService';

export const sessionId = (session: ActiveSession): string => session.id || idOf(session);

/** Where and when: what is known of it. */
export const sessionDetail = ({ location, ipAddress, lastActive }: ActiveSession): string =>
  [location, ipAddress, lastActive && formatDateTime(lastActive, 'short')].filter(Boolean).join(' · ');

export interface Revocation {
  /** The sessions that are over. */
  ended: string[];
  /** Why the others are not, in the server's words. */
  reason?: string;
}

/** Ends sessions one after the other; one that fails doesn't keep the others. */
export async function endAll(
  sessions: readonly ActiveSession[],
  end: (id: string) => Promise<unknown>,
): Promise<Revocation> {
  const result: Revocation = { ended: [] };
  for (const session of sessions) {
    const id = sessionId(session);
    try {
      await end(id);
      result.ended.push(id);
    } catch (error) {
      result.reason ??= apiErrorMessage(error, '');
    }
  }
  return result;
}
