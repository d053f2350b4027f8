/** What the support chat's frame and the page around it tell each other. */
export const SUPPORT_CHAT_MESSAGES = {
  ready: 'velto:support-chat-ready',
  unreachable: 'velto:support-chat-unreachable',
  resize: 'velto:support-chat-resize',
  toggle: 'velto:support-chat-toggle',
  context: 'velto:support-chat-context',
} as const;

/** Who asks for support; empty fields are left out. */
export interface SupportChatVisitor {
  name?: string;
  email?: string;
  facility?: string;
  role?: string;
}

export type SupportChatMessage =
  | { type: typeof SUPPORT_CHAT_MESSAGES.ready | typeof SUPPORT_CHAT_MESSAGES.unreachable }
  | { type: typeof SUPPORT_CHAT_MESSAGES.resize; size: 'expanded' | 'bubble' }
  | { type: typeof SUPPORT_CHAT_MESSAGES.toggle }
  | { type: typeof SUPPORT_CHAT_MESSAGES.context; payload?: SupportChatVisitor };
