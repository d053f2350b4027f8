import type { StoredSessionUser } from '#core/session/sessionStore';
import { SupportButton } from './SupportButton';
import { SupportChatHost } from './SupportChatHost';

/** The support chat of a page without a frame, such as the sign-in page. */
export const SupportChatAlone = ({ user }: { user?: StoredSessionUser }) => (
  <>
    <SupportChatHost user={user} />
    <SupportButton alone />
  </>
);
