import { focusManager, QueryClient } from '@tanstack/react-query';
import { desktopBridge } from '#core/bridge/bridge';
import { listen } from '#core/events/windowEvents';

/**
 * One store of loaded answers a page. Reads run offline too, because the clients then answer from the
 * device; repeating a failed request is the clients' business as well.
 */
export function createQueryClient(): QueryClient {
  const client = new QueryClient({
    defaultOptions: {
      queries: { networkMode: 'always', retry: false, refetchOnWindowFocus: false, refetchOnReconnect: true },
      mutations: { networkMode: 'always', retry: false },
    },
  });
  // Changes are heard only while a screen shows the answer: whoever comes back to it later asks anew.
  client.getQueryCache().subscribe(({ type, query }) => {
    const mayHaveLeft = type === 'observerRemoved' || type === 'observerOptionsUpdated';
    if (mayHaveLeft && !query.isActive()) query.invalidate();
  });
  return client;
}

// Two windows side by side are both visible: work goes on in the one that comes to the front.
focusManager.setEventListener(tell => {
  if (typeof window === 'undefined') return;
  const front = () => tell();
  window.addEventListener('focus', front);
  window.addEventListener('visibilitychange', front);
  return () => {
    window.removeEventListener('focus', front);
    window.removeEventListener('visibilitychange', front);
  };
});

export const queryClient = createQueryClient();

// The page may go on with somebody else, who must not see what was loaded for the one before: here, or on the disk.
listen('velto:logout', () => {
  queryClient.clear();
  desktopBridge()
    ?.auth?.logout()
    .catch(() => {});
});
