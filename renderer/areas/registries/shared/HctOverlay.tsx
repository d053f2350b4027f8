import { lazyDialog } from '#ui/dialogs/lazyDialog';

/** Whom somebody tests. */
export interface HctClient {
  id: string;
  name: string;
  gender?: string;
}

export interface HctOverlayProps {
  client: HctClient;
  departmentId?: string;
  /** The visit to the STI clinic that a new session belongs to. */
  stiVisitId?: string;
  onClose: () => void;
  /** After every change that was saved. */
  onChanged?: () => void;
}

/** HIV counselling and testing of one client: the sessions, and the one that is being held. */
export const HctOverlay = lazyDialog(() => import('../hct/HctSessions').then(m => m.HctSessions));
