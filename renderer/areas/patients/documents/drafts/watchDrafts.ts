import { listen } from '#core/events/windowEvents';
import { registerOtherWork } from '#core/offline/otherWork';
import { getSyncUser } from '#core/offline/syncUser';
import { followOtherWindow, forgetDraft, forgetReviewCopies, listDrafts } from './deviceDrafts';
import { syncDraft } from './syncDraft';

const unsentDrafts = () => listDrafts(getSyncUser('ehr') ?? '').filter(({ dirty }) => dirty);

/** Whoever signs out is asked about unsent reviews too: they wait on this device, and perhaps nowhere else. */
const unsentReviews = {
  count: () => unsentDrafts().length,
  async send({ force }: { force: boolean }) {
    // Otherwise the review queue sends them, where people see what becomes of them.
    if (force) for (const { documentId } of unsentDrafts()) await syncDraft(documentId);
  },
  async discard() {
    for (const { documentId } of unsentDrafts()) await forgetDraft(documentId);
  },
};

/** For every page of which somebody may go on to the documents. */
export function watchReviewDrafts(): void {
  registerOtherWork(unsentReviews);
  if (typeof window !== 'undefined') window.addEventListener('storage', followOtherWindow);
  // A device that others use too keeps no papers of a session that has ended.
  listen('velto:logout', forgetReviewCopies);
  listen('velto:session-expired', forgetReviewCopies);
}
