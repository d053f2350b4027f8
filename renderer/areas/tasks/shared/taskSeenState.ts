import { raise } from '#core/events/windowEvents';
import { asText, firstOf } from '#core/kit/answers';
import { getCurrentUser } from '#core/session/sessionStore';

/** Who is signed in, as tasks name their assignee. */
export function taskUserId(): string {
  const user = getCurrentUser();
  return asText(firstOf(user?.id, user?._id, user?.userId, user?.staffId));
}

/** Task identifiers that this device remembers for the signed-in person, on whichever dashboard. */
function remembered(kind: 'viewed' | 'badgeSeen') {
  const key = () => `velto:tasks:${kind}:${taskUserId() || 'anon'}`;
  const read = (): Set<string> => {
    try {
      const stored: unknown = JSON.parse(localStorage.getItem(key()) ?? '[]');
      return new Set(Array.isArray(stored) ? stored.map(String) : []);
    } catch {
      return new Set();
    }
  };
  const store = (ids: ReadonlySet<string>) => {
    try {
      localStorage.setItem(key(), JSON.stringify([...ids]));
    } catch {
      // Tasks then count as new once more.
    }
  };
  const add = (ids: readonly string[]) => {
    const known = read();
    const before = known.size;
    for (const id of ids) if (id) known.add(id);
    if (known.size === before) return;
    store(known);
    raise('velto:task-seen-changed');
  };
  return { read, store, add };
}

let openedBy: string | undefined;

const viewed = remembered('viewed');
const badgeSeen = remembered('badgeSeen');

/** What is new about tasks: those never opened, and those not yet counted on the sidebar's badge. */
export const taskSeenState = {
  markTasksScreenOpened: () => {
    openedBy = taskUserId();
    raise('velto:tasks-screen-opened');
  },
  /** This person has had a screen of tasks before them since the page was loaded. */
  hasOpenedTasks: () => openedBy !== undefined && openedBy === taskUserId(),
  getViewedTaskIds: viewed.read,
  markTaskViewed: (id: string) => viewed.add([id]),
  getBadgeSeenTaskIds: badgeSeen.read,
  markTasksBadgeSeen: badgeSeen.add,
  /** Forgets what is no longer pending: a task that comes back counts again. */
  pruneBadgeSeenTaskIds(ids: readonly string[]): void {
    const known = badgeSeen.read();
    const kept = new Set(ids.filter(id => known.has(id)));
    if (kept.size < known.size) badgeSeen.store(kept);
  },
};
