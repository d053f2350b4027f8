import { type SurveillanceAlert, surveillanceAlertOf } from '../services/surveillanceAlert';

/** What the page knows when its half minute is over. */
interface Watch {
  /** When it was last asked; nothing before the first answer. */
  checkedAt?: Date;
  /** The list shows only a part, of which the newest alerts say nothing. */
  narrowed: boolean;
  shown: readonly SurveillanceAlert[];
  /** Alerts that an earlier look has told of already, with as many cases. */
  known: Set<string>;
}

interface Means {
  isHidden: boolean;
  now: Date;
  ask: (query: { since: string; limit: number }) => Promise<unknown>;
  reload: () => Promise<void>;
}

/** An alert with more cases than before is news too. */
const markOf = ({ _id, observedValue }: SurveillanceAlert) => [_id, observedValue].join();

/** The clocks of a cluster differ by seconds: an alert of this minute must not slip through between two looks. */
const MARGIN_MS = 60_000;

/**
 * Looks whether anything was raised since, and loads the list only then. Answers when it looked, if that tells more than
 * the list itself.
 */
export async function lookForAlerts(
  watch: Watch,
  { isHidden, now, ask, reload }: Means,
): Promise<Date | undefined> {
  const { checkedAt, narrowed, shown, known } = watch;
  if (isHidden) return undefined;
  if (!checkedAt || narrowed) {
    await reload();
    return undefined;
  }
  try {
    const since = new Date(checkedAt.getTime() - MARGIN_MS).toISOString();
    const raised = surveillanceAlertOf.list(await ask({ since, limit: 50 })).map(markOf);
    const before = new Set([...shown.map(markOf), ...known]);
    const isNews = raised.some(mark => !before.has(mark));
    for (const mark of raised) known.add(mark);
    if (isNews) await reload();
    return now;
  } catch {
    await reload();
    return undefined;
  }
}
