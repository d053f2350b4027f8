import type { Navigate } from '#ui/shell/views';

interface Addressed {
  /** Of their account; without one nobody can be written to. */
  userId: string;
  displayName: string;
  /** The text begins with it: "WR 26-0412, cold room 2". */
  about?: string;
}

/** Opens a conversation with somebody, with a text that says what it is about. */
export function messageTo(onNavigate: Navigate, { userId, displayName, about }: Addressed): void {
  if (!userId) return;
  const draft = about ? `About: ${about}. ` : '';
  onNavigate('messages', { openDirectWith: { userId, displayName, draft } });
}
