import { type RefObject, useCallback, useEffect, useRef, useState } from 'react';
import { settings } from '#core/config/settings';
import {
  SUPPORT_CHAT_MESSAGES,
  type SupportChatMessage,
  type SupportChatVisitor,
} from '#core/config/supportChat';
import { isRecord } from '#core/kit/answers';

export type FrameStatus = 'loading' | 'ready' | 'unreachable' | 'timeout' | 'error';

export interface SupportFrame {
  ref: RefObject<HTMLIFrameElement | null>;
  address: string;
  /** Makes the frame a new one. */
  generation: number;
  status: FrameStatus;
  expanded: boolean;
  open: () => void;
  retry: () => void;
  fail: () => void;
}

const PATIENCE_MS = 20_000;
const FRAME_PATH = '/support-chat-frame/index.html';

/** A frame tells nothing of a document that isn't there, but this page's own host serves the same files. */
async function isMissing(): Promise<boolean> {
  return fetch(FRAME_PATH, { method: 'HEAD' }).then(
    ({ status }) => status === 404,
    () => false,
  );
}

/** Follows the frame in which the chat runs, and speaks with it. `online`: there is a frame at all. */
export function useSupportFrame(online: boolean, visitor: SupportChatVisitor): SupportFrame {
  const ref = useRef<HTMLIFrameElement>(null);
  const [status, setStatus] = useState<FrameStatus>('loading');
  const [expanded, setExpanded] = useState(false);
  const [generation, setGeneration] = useState(0);

  const send = useCallback((message: SupportChatMessage) => {
    ref.current?.contentWindow?.postMessage(message, settings.supportChatOrigin);
  }, []);

  useEffect(() => {
    const hear = ({ data, origin, source }: MessageEvent) => {
      if (origin !== settings.supportChatOrigin || source !== ref.current?.contentWindow) return;
      if (!isRecord(data)) return;
      if (data.type === SUPPORT_CHAT_MESSAGES.ready) setStatus('ready');
      if (data.type === SUPPORT_CHAT_MESSAGES.unreachable) setStatus('unreachable');
      if (data.type === SUPPORT_CHAT_MESSAGES.resize) setExpanded(data.size === 'expanded');
    };
    window.addEventListener('message', hear);
    return () => window.removeEventListener('message', hear);
  }, []);

  useEffect(() => {
    if (online) return;
    // The next frame starts from nothing: it is neither open nor ready to hear who asks.
    setExpanded(false);
    setStatus(now => (now === 'ready' ? 'loading' : now));
  }, [online]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each new frame gets the whole time
  useEffect(() => {
    if (!online || status !== 'loading') return;
    let over = false;
    const timer = setTimeout(async () => {
      const missing = await isMissing();
      if (!over) setStatus(missing ? 'error' : 'timeout');
    }, PATIENCE_MS);
    return () => {
      over = true;
      clearTimeout(timer);
    };
  }, [online, status, generation]);

  const open = useCallback(() => {
    if (status === 'ready') send({ type: SUPPORT_CHAT_MESSAGES.toggle });
  }, [status, send]);
  const retry = useCallback(() => {
    setStatus('loading');
    setExpanded(false);
    setGeneration(before => before + 1);
  }, []);

  const described = JSON.stringify(visitor);
  useEffect(() => {
    if (status !== 'ready') return;
    send({ type: SUPPORT_CHAT_MESSAGES.context, payload: JSON.parse(described) });
  }, [status, described, send]);

  return {
    ref,
    address: settings.supportChatOrigin + FRAME_PATH,
    generation,
    status,
    expanded,
    open,
    retry,
    fail: () => setStatus('error'),
  };
}
