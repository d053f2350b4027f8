import type { Fields } from '#core/kit/answers';

/**
 * How a channel stands: "connected" hears everything, "unauthenticated" has nobody signed in, and all others
 * hear nothing for now.
 */
export type LiveStatus = 'connecting' | 'connected' | 'error' | 'disconnected' | 'unauthenticated';

/** What the server must be asked for before it speaks of it: `{ join: 'icu:subscribe-ward', of: { wardId } }`. */
export interface LiveRoom {
  join: string;
  /** Sent once nobody follows the room any more. */
  leave?: string;
  of: unknown;
}

export interface LiveWishes<Event extends string> {
  /**
   * Loads anew what is shown. Runs after an event, regularly while the channel is down, and once when it is
   * back, since events of the time between are lost. A burst gives one run.
   */
  refresh: () => void;
  /** Single events that are taken as they come; these run `refresh` only when their function calls it. */
  on?: { readonly [Name in Event]?: (payload: Fields, refresh: () => void) => void };
  rooms?: readonly LiveRoom[];
  /** Between two refreshes while the channel is down. */
  every?: number;
  onStatus?: (status: LiveStatus) => void;
}

const BURST_MS = 250;
/** Events that never pause must not put the refresh off for ever. */
const LONGEST_BURST_MS = 2_000;

type Timer = ReturnType<typeof setTimeout>;

/** One user of a channel, with the timers that it needs. */
export class LiveFollower<Event extends string> {
  private polling?: Timer;
  private pending?: Timer;
  private burstSince = 0;

  constructor(
    readonly wishes: LiveWishes<Event>,
    private readonly onPoll: () => void,
  ) {}

  hear(event: Event, payload: Fields): void {
    const own = this.wishes.on?.[event];
    if (own) own(payload, this.refresh);
    else this.refresh();
  }

  turn(status: LiveStatus): void {
    if (status === 'connected') this.stopPolling();
    else this.startPolling();
    this.wishes.onStatus?.(status);
  }

  readonly refresh = (): void => {
    const now = Date.now();
    if (this.pending === undefined) this.burstSince = now;
    clearTimeout(this.pending);
    const wait = Math.max(0, Math.min(BURST_MS, this.burstSince + LONGEST_BURST_MS - now));
    this.pending = setTimeout(() => {
      this.pending = undefined;
      this.wishes.refresh();
    }, wait);
  };

  end(): void {
    this.stopPolling();
    clearTimeout(this.pending);
  }

  private startPolling(): void {
    this.polling ??= setInterval(() => {
      this.onPoll();
      this.refresh();
    }, this.wishes.every ?? 30_000);
  }

  private stopPolling(): void {
    clearInterval(this.polling);
    this.polling = undefined;
  }
}
