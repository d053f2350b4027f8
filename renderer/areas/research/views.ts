import type { Fields } from '#core/kit/answers';

declare module '#ui/shell/views' {
  interface Views {
    trials: Fields;
    newTrial: Fields;
    editTrial: { studyId: string };
    trial: { studyId: string; tab?: string };
    cohort: { studyId?: string };
    feasibility: { studyId: string };
    pipeline: { studyId?: string };
    candidate: { candidateId: string };
    consent: Fields;
    recordConsent: { candidateId: string };
    exports: { studyId?: string };
    /** Of the person; those of the research unit are under `settings`. */
    ownSettings: Fields;
  }
}
