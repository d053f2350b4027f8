import { getSessionOwner } from '#core/session/sessionUser';
import { readDocuments } from '#ui/documents/assigned/assignedDocumentRules';
import { getMyAssignments } from '#ui/documents/assigned/assignedDocuments';
import { provideBadge } from '#ui/shell/badges';
import { previousUploadsService } from '../services/previousUploadsService';

const AGAIN_MS = 300_000;

/** Shared by all frames of the page, since each screen may bring one. */
let known = { user: '', count: 0, at: 0 };

async function look(): Promise<{ count: number; isWhole: boolean }> {
  const lists = await Promise.allSettled([
    getMyAssignments().then(answer => readDocuments(answer, false)),
    previousUploadsService.myAssignments(),
  ]);
  return {
    count: lists.reduce((sum, list) => sum + (list.status === 'fulfilled' ? list.value.length : 0), 0),
    isWhole: lists.every(({ status }) => status === 'fulfilled'),
  };
}

/** How many documents colleagues have shared with the person signed in: their sidebar then has an entry for them. */
provideBadge('sharedDocuments', report => {
  const user = getSessionOwner() ?? '';
  let stopped = false;
  if (known.user === user) report(known.count);
  const follow = async () => {
    const isKnown = known.user === user;
    if (!user || (isKnown && Date.now() - known.at < AGAIN_MS / 2)) return;
    const found = await look();
    if (stopped) return;
    // Without a line nobody can say that there is nothing any more.
    const count = isKnown && !found.isWhole ? Math.max(known.count, found.count) : found.count;
    known = { user, count, at: Date.now() };
    report(count);
  };
  void follow();
  const again = setInterval(follow, AGAIN_MS);
  return () => {
    stopped = true;
    clearInterval(again);
  };
});
