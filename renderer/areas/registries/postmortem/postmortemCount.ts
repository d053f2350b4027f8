import { subscribeToDataChanges } from '#core/events/dataChanged';
import { readAllPages } from '#core/kit/allPages';
import { asText, idOf } from '#core/kit/answers';
import { holdsRole } from '#core/kit/roles';
import { getCurrentUser, isDeathManagementEnabled } from '#core/session/sessionStore';
import { isPostmortemAdmin } from '#ui/shell/adminNavRules';
import { provideBadge } from '#ui/shell/badges';
import { DOCTOR_EDITABLE_STATUSES, isTheirs, type PostmortemCase } from '../services/postmortem';
import { postmortemService } from '../services/postmortemService';

type Scope = 'admin' | 'doctor';

const FRESH_MS = 15_000;
const AGAIN_MS = 60_000;

/** The last counts, shared by all frames of the page: the next one shows its number at once. */
const counts = new Map<string, { count: number; at: number }>();

/** What waits for whoever decides, and what a doctor has in hand. */
async function countFor(scope: Scope): Promise<number> {
  if (scope === 'doctor') {
    const { rows } = await readAllPages<PostmortemCase>(
      (page, limit) => postmortemService.getAll({ status: 'active', page, limit }),
      { keys: ['rows'] },
    );
    // Doctors who are administrators as well are told of everybody's.
    const isOwn = isTheirs(idOf(getCurrentUser()));
    return rows.filter(found => DOCTOR_EDITABLE_STATUSES.includes(found.status) && isOwn(found)).length;
  }
  const { pending = 0, completed = 0, reviewed = 0 } = await postmortemService.getStats();
  return pending + completed + reviewed;
}

function isInScope(scope: Scope): boolean {
  const user = getCurrentUser();
  if (!user || !isDeathManagementEnabled()) return false;
  return scope === 'admin' ? isPostmortemAdmin(user) : holdsRole(user, ['doctor']);
}

/** Counts the autopsies that need the signed-in person in the role of a dashboard, until it is stopped. */
function watchPostmortems(scope: Scope, report: (count: number) => void): () => void {
  if (!isInScope(scope)) {
    report(0);
    return () => {};
  }
  const name = `${asText(getCurrentUser()?.id)} ${scope}`;
  const known = counts.get(name);
  let isWanted = true;
  const count = async () => {
    try {
      const found = await countFor(scope);
      counts.set(name, { count: found, at: Date.now() });
      if (isWanted) report(found);
    } catch {
      // The former number is better than none.
    }
  };
  report(known?.count ?? 0);
  if (Date.now() - (known?.at ?? 0) > FRESH_MS) void count();
  const again = () => void count();
  const timer = setInterval(again, AGAIN_MS);
  window.addEventListener('focus', again);
  const unsubscribe = subscribeToDataChanges(['postmortems'], again);
  return () => {
    isWanted = false;
    clearInterval(timer);
    window.removeEventListener('focus', again);
    unsubscribe();
  };
}

provideBadge('postmortems', report => watchPostmortems('admin', report));
provideBadge('ownPostmortems', report => watchPostmortems('doctor', report));
