import { getSessionOwner } from '#core/session/sessionUser';
import { readDocuments } from '#ui/documents/assigned/assignedDocumentRules';
import { getMyAssignments } from '#ui/documents/assigned/assignedDocuments';
import { provideBadge } from '#ui/shell/badges';
import { previousUploadsService } from '../services/previousUploadsService';

const AGAIN_MS = 300_000;

/** Shared by all frames of the page, since each screen may bring one. */
let known = { user: '', count: 0, at: 0 };

async function count(): Promise<number> {
  const lists = await Promise.allSettled([
    getMyAssignments().then(answer => readDocuments(answer, false)),
    previousUploadsService.myAssignments(),
  ]);
  return lists.reduce((sum, list) => sum + (list.status === 'fulfilled' ? list.value.length : 0), 0);
}

/** How many documents colleagues have shared with the person signed in: their sidebar then has an entry for them. */
provideBadge('sharedDocuments', report => {
  const user = getSessionOwner() ?? '';
  let stopped = false;
  if (known.user === user) report(known.count);
  const look = async () => {
    if (!user || (known.user === user && Date.now() - known.at < AGAIN_MS)) return;
    const found = await count();
    if (stopped) return;
    known = { user, count: found, at: Date.now() };
    report(found);
  };
  void look();
  const again = setInterval(look, AGAIN_MS);
  return () => {
    stopped = true;
    clearInterval(again);
  };
});
