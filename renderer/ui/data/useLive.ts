import { useEffect, useRef, useState } from 'react';
import type { LiveChannel, LiveStatus, LiveWishes } from '#core/live/liveChannel';

interface LiveOptions<Event extends string> extends Omit<LiveWishes<Event>, 'onStatus'> {
  /** False while there is nothing to listen for. */
  when?: boolean;
}

export interface Live {
  /** What others change shows by itself. Otherwise the screen must say that it may be behind. */
  isLive: boolean;
  status: LiveStatus;
}

/**
 * Follows a live channel for as long as the component is on screen:
 * `const live = useLive(bedNews, { refresh: beds.reload })`, and `<LiveSign of={live} />` where people see it.
 */
export function useLive<Event extends string>(
  channel: LiveChannel<Event>,
  options: LiveOptions<Event>,
): Live {
  const { when = true, every, rooms } = options;
  // Where others listen already, nobody has to be told a moment later, and the screen drawn once more.
  const [status, setStatus] = useState<LiveStatus>(() =>
    channel.status() === 'connected' ? 'connected' : 'connecting',
  );
  const latest = useRef(options);
  useEffect(() => {
    latest.current = options;
  });

  const places = JSON.stringify(rooms ?? []);
  useEffect(() => {
    if (!when) return;
    return channel.follow({
      refresh: () => latest.current.refresh(),
      get on() {
        return latest.current.on;
      },
      rooms: JSON.parse(places),
      every,
      onStatus: setStatus,
    });
  }, [channel, when, every, places]);

  return { isLive: when && status === 'connected', status };
}
