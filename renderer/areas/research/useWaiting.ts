import { type WaitingWrites, waitingWrites } from '#core/http/waitingWrites';
import { asText } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';
import { RESEARCH_CHANGES } from './services/researchService';

type Change = WaitingWrites['changes'][number];

const isWithdrawal = ({ kind }: Change) => kind !== 'new';

/** What research has saved on this device only. Nobody else knows of it, so screens must not offer it again. */
export function useWaiting() {
  const { data = [] } = useLoaded({
    load: async () =>
      (await waitingWrites()).changes.filter(
        ({ collection, refused }) => collection.startsWith('research-') && !refused,
      ),
    changes: RESEARCH_CHANGES,
    every: 0,
  });
  const of = (collection: string) => data.filter(each => each.collection === collection);
  return {
    /** The stage to which a candidate is moved once there is a connection. */
    stageOf: (candidateId: string): string | undefined => {
      const move = of('research-candidate-stages').findLast(({ id }) => id === candidateId);
      return move && asText(move.fields.toStage);
    },
    hasConsent: (candidateId: string): boolean =>
      of('research-consents').some(each => !isWithdrawal(each) && each.fields.candidateId === candidateId),
    /** Their withdrawal is known here alone: the next call to them is stopped by nobody yet. */
    isWithdrawn: (studyCode: string): boolean =>
      of('research-consents').some(each => isWithdrawal(each) && each.fields.patientName === studyCode),
  };
}
