import { useLoaded } from '#ui/data/useLoaded';
import type { Trial } from './services/researchRecords';
import { researchService } from './services/researchService';

const nameOf = ({ protocolNumber, title }: Trial) => `${protocolNumber} · ${title}`;

/** The trials that a list of choices offers. A failure leaves it empty, and `isMissing` says so. */
export function useTrialChoice(fits: (trial: Trial) => boolean = () => true, label = nameOf) {
  const loaded = useLoaded({
    load: signal => researchService.listStudies({}, signal),
    changes: ['research'],
  });
  const trials = (loaded.data ?? []).filter(fits);
  return {
    trials,
    options: trials.map(trial => ({ value: trial._id, label: label(trial) })),
    isMissing: Boolean(loaded.error) && !loaded.data,
  };
}
