/*
 * Runs the support chat inside its frame and links it to the dashboard around it by messages. The
 * dashboard sends the visitor's details and the wish to open the chat; the frame answers when the
 * chat is ready, changes size or can't be loaded. Script and visitor may arrive in either order,
 * so both are remembered until they can be joined.
 */
import { settings } from '#core/config/settings';
import {
  SUPPORT_CHAT_MESSAGES,
  type SupportChatMessage,
  type SupportChatVisitor,
} from '#core/config/supportChat';

/** The live-chat service's interface in the page: https://developer.tawk.to/jsapi */
interface ChatWidget {
  setAttributes?: (attributes: object, done: (error?: unknown) => void) => void;
  hideWidget?: () => void;
  maximize?: () => void;
  onLoad?: () => void;
  onChatMaximized?: () => void;
  onChatMinimized?: () => void;
  onChatHidden?: () => void;
}

declare global {
  interface Window {
    Tawk_API?: ChatWidget;
    Tawk_LoadStart?: Date;
  }
}

/**
 * The target origin makes the browser drop the message if the parent window shows a document of
 * another origin.
 */
const tell = (message: SupportChatMessage) => window.parent.postMessage(message, settings.dashboardOrigin);

/**
 * Loads the live-chat service's script, and keeps the chat hidden until the page around this one opens it.
 * That script comes from outside: this page has an origin of its own, and no key to anything.
 */
export function startSupportChat(): void {
  const widget: ChatWidget = window.Tawk_API ?? {};
  window.Tawk_API = widget;
  window.Tawk_LoadStart = new Date();
  let visitor: SupportChatVisitor | undefined;
  let loaded = false;

  // Called from both sides, on load and on each context message: the earlier call returns at once,
  // the later one finds both.
  const introduce = () => {
    if (!loaded || !visitor) return;
    const { name, email, facility, role } = visitor;
    // Empty values are left out: a visitor with a name and a role but no email or facility is sent
    // with two attributes.
    const given = Object.entries({ name, email, facility, role }).filter(([, value]) => value);
    widget.setAttributes?.(Object.fromEntries(given), () => {});
  };
  const resizeTo = (size: 'expanded' | 'bubble') => () => tell({ type: SUPPORT_CHAT_MESSAGES.resize, size });

  // The handlers are in place before the script is appended below, so none of its calls can come
  // too early. The dashboard hears "ready" after the hiding was asked for.
  widget.onLoad = () => {
    loaded = true;
    introduce();
    widget.hideWidget?.();
    tell({ type: SUPPORT_CHAT_MESSAGES.ready });
  };
  widget.onChatMaximized = resizeTo('expanded');
  widget.onChatMinimized = resizeTo('bubble');
  widget.onChatHidden = resizeTo('bubble');

  window.addEventListener('message', ({ data, origin, source }: MessageEvent<SupportChatMessage | null>) => {
    // Both must match: the sender's origin and the very window around this one. Data may be null,
    // hence the `?.` below.
    if (origin !== settings.dashboardOrigin || source !== window.parent) return;
    if (data?.type === SUPPORT_CHAT_MESSAGES.context) {
      visitor = data.payload;
      introduce();
    }
    if (data?.type === SUPPORT_CHAT_MESSAGES.toggle) widget.maximize?.();
  });

  const script = document.createElement('script');
  script.async = true;
  script.crossOrigin = 'anonymous';
  script.src = settings.supportChatUrl;
  script.onerror = () => tell({ type: SUPPORT_CHAT_MESSAGES.unreachable });
  document.head.append(script);
}
