import { type DataSharingRequest, givesAccess } from '../services/dataSharingService';

export type DecisionMode = 'approve' | 'deny' | 'revoke' | 'relay' | 'reshare';

export interface Decision {
  title: string;
  help: string;
  button: string;
  done: string;
  danger?: boolean;
}

/** What each decision about a patient's records means, with the names of the facilities that it concerns. */
export function decisionOf(mode: DecisionMode, request: DataSharingRequest): Decision {
  const { requestingFacilityName: asks, sourceFacilityName: owner, myRole } = request;
  const requester = asks || 'The requesting facility';
  const decisions: Record<DecisionMode, Decision> = {
    approve: {
      title: 'Approve records-sharing request',
      help: `${requester} will see this patient’s records from your facility. You may share less than they asked for.`,
      button: 'Approve',
      done: 'Records shared',
    },
    deny:
      myRole === 'via'
        ? {
            title: 'Decline to forward',
            help: 'The request is closed; the requesting facility can still ask the owning facility directly.',
            button: 'Decline',
            done: 'Request closed',
            danger: true,
          }
        : {
            title: 'Deny records-sharing request',
            help: 'The requesting facility will not gain access to this patient’s records.',
            button: 'Decline',
            done: 'Request denied',
            danger: true,
          },
    revoke: {
      title: 'Revoke records access',
      help: 'Access drops immediately. The requesting facility will no longer see this patient’s records from your facility.',
      button: 'Revoke access',
      done: 'Access revoked',
      danger: true,
    },
    relay: {
      title: 'Forward to the owning facility',
      help: `${owner || 'The owning facility'} decides. Your note goes with the request as your endorsement.`,
      button: 'Forward',
      done: 'Request forwarded',
    },
    reshare: {
      title: 'Re-share the records yourself',
      help: `${requester} gets no more than ${owner || 'the owner'} shared with you, and loses it when your access ends. ${owner || 'The owner'} is told.`,
      button: 'Re-share',
      done: 'Records re-shared',
    },
  };
  return decisions[mode];
}

/** What this facility may decide about a request now, the usual answer first. */
export function decisionsFor(request: DataSharingRequest): DecisionMode[] {
  const { status, myRole, canReshare } = request;
  if (givesAccess(request)) return ['revoke'];
  if (status !== 'requested') return [];
  if (myRole !== 'via') return ['approve', 'deny'];
  return canReshare ? ['relay', 'reshare', 'deny'] : ['relay', 'deny'];
}

/** The words on a row's buttons. */
const DECISION_LABELS: Record<DecisionMode, string> = {
  approve: 'Approve',
  deny: 'Deny',
  revoke: 'Revoke',
  relay: 'Forward',
  reshare: 'Re-share',
};

export const decisionLabel = (mode: DecisionMode, { myRole }: DataSharingRequest): string =>
  mode === 'deny' && myRole === 'via' ? 'Decline' : DECISION_LABELS[mode];
