import { type WaitingWrites, waitingWrites } from '#core/http/waitingWrites';
import { asText } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';
import type { Candidate } from './services/researchRecords';
import { RESEARCH_CHANGES } from './services/researchService';
import { RESEARCH_STAGES } from './vocabulary';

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
  const hasConsent = (candidateId: string): boolean =>
    of('research-consents').some(each => !isWithdrawal(each) && each.fields.candidateId === candidateId);
  return {
    hasConsent,
    /** What happens to a candidate once there is a connection, in a word; nothing where nothing waits. */
    nextOf: ({ _id, stage }: Pick<Candidate, '_id' | 'stage'>): string => {
      const move = of('research-candidate-stages').findLast(({ id }) => id === _id);
      if (move) return RESEARCH_STAGES.label(asText(move.fields.toStage));
      if (!hasConsent(_id)) return '';
      // A participant who signs a newer form stays where they are.
      return stage === 'contacted' ? RESEARCH_STAGES.label('consented') : 'New consent';
    },
    /** Their withdrawal is known here alone: the next call to them is stopped by nobody yet. */
    isWithdrawn: (studyCode: string): boolean =>
      of('research-consents').some(each => isWithdrawal(each) && each.fields.patientName === studyCode),
  };
}
