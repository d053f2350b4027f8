import { subscribeToDataChanges } from '#core/events/dataChanged';
import { listen } from '#core/events/windowEvents';
import { idOf } from '#core/kit/answers';
import { normalizeRoleName } from '#core/kit/roles';
import { getCurrentUser, getFacilityId, type StoredSessionUser } from '#core/session/sessionStore';
import { provideBadge, useBadgeCount } from '#ui/shell/badges';
import { clinicalTasksNews } from '../services/clinicalTasksNews';
import { readAllTasks } from '../services/tasksOfPerson';
import { taskSeenState, taskUserId } from './taskSeenState';
import { tasksOfFacility } from './useClinicalTasksSocket';

export const PENDING_BADGE_ROLES = ['admin', 'super admin', 'doctor', 'nurse', 'head nurse', 'radiologist'];

const FRESH_MS = 8_000;
const APART_MS = 5_000;
const SOON_MS = 1_500;

/** The last fetch, shared by all frames of the page: the next screen's sidebar shows its number at once. */
let snapshot = { user: '', ids: [] as string[], fetchedAt: 0 };

// Not by each frame: that of a screen which brings its own begins to listen only after the screen has told.
listen('velto:tasks-screen-opened', () => {
  if (snapshot.user === taskUserId()) taskSeenState.markTasksBadgeSeen(snapshot.ids);
});

function hasTasks(user: StoredSessionUser | undefined): boolean {
  const roles = [...(Array.isArray(user?.roles) ? user.roles : []), user?.role].map(normalizeRoleName);
  const named = roles.filter(role => role && role !== 'user');
  return named.length === 0 || named.some(role => PENDING_BADGE_ROLES.includes(role));
}

/** Counts the pending tasks of the signed-in person that the badge has not shown yet, until it is stopped. */
export function watchPendingTasks(report: (count: number) => void): () => void {
  const user = taskUserId();
  if (!user || !hasTasks(getCurrentUser())) {
    report(0);
    return () => {};
  }
  let stopped = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  if (snapshot.user !== user) snapshot = { user, ids: [], fetchedAt: 0 };

  const recount = () => {
    const seen = taskSeenState.getBadgeSeenTaskIds();
    report(snapshot.ids.filter(id => !seen.has(id)).length);
  };
  const fetchTasks = async () => {
    try {
      const rows = await readAllTasks({ assigneeId: user, status: 'pending' });
      if (stopped) return;
      const ids = rows.map(idOf).filter(Boolean);
      // Whoever went to the tasks before they were counted has them before their eyes.
      if (snapshot.fetchedAt === 0 && taskSeenState.hasOpenedTasks()) taskSeenState.markTasksBadgeSeen(ids);
      snapshot = { user, ids, fetchedAt: Date.now() };
      taskSeenState.pruneBadgeSeenTaskIds(ids);
      recount();
    } catch {
      // The former number is better than none.
    }
  };
  const fetchSoon = () => {
    clearTimeout(timer);
    const elapsed = Date.now() - snapshot.fetchedAt;
    timer = setTimeout(fetchTasks, elapsed >= APART_MS ? 0 : Math.min(SOON_MS, APART_MS - elapsed));
  };

  recount();
  if (Date.now() - snapshot.fetchedAt > FRESH_MS) void fetchTasks();
  const facility = getFacilityId();
  const ends = [
    clinicalTasksNews.follow({ refresh: fetchSoon, rooms: facility ? [tasksOfFacility(facility)] : [] }),
    subscribeToDataChanges(['clinical-tasks'], fetchSoon),
    listen('velto:task-seen-changed', recount),
  ];
  return () => {
    stopped = true;
    clearTimeout(timer);
    for (const end of ends) end();
  };
}

provideBadge('tasks', watchPendingTasks);

/** The number on the tasks entry of the sidebars. */
export const usePendingTaskCount = (enabled = true): number => useBadgeCount('tasks', enabled);
