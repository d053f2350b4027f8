import { backPage, given, type ViewTable, view } from '#ui/shell/viewTable';
import { researchScreens } from './screens';

// Everybody begins on it, so it comes while they are still being signed in.
import('./home/ResearchHome').catch(() => {});

/** The views of the research dashboard. What is asked of one is another screen: nothing of the former choice stays. */
export const views: ViewTable = {
  dashboard: view(researchScreens.home),
  trials: view(researchScreens.trials),
  newTrial: view(researchScreens.trialForm),
  editTrial: view(researchScreens.trialForm, {
    props: context => ({ studyId: given(context, 'editTrial')?.studyId }),
    fresh: context => given(context, 'editTrial')?.studyId,
  }),
  trial: view(researchScreens.trial, {
    props: context => {
      const { studyId = '', tab } = given(context, 'trial') ?? {};
      return { studyId, initialTab: tab };
    },
    fresh: context => given(context, 'trial')?.studyId,
    // Whoever comes back to the trial means the one they were in.
    keep: (asked, former) => asked ?? former,
  }),
  cohort: view(researchScreens.cohort, {
    props: context => ({ studyId: given(context, 'cohort')?.studyId }),
    fresh: context => given(context, 'cohort')?.studyId,
  }),
  feasibility: view(researchScreens.feasibility, {
    props: context => ({ studyId: given(context, 'feasibility')?.studyId }),
  }),
  pipeline: view(researchScreens.pipeline, {
    props: context => ({ studyId: given(context, 'pipeline')?.studyId }),
  }),
  candidate: view(researchScreens.candidate, {
    props: context => {
      const from = backPage(context);
      return {
        candidateId: given(context, 'candidate')?.candidateId ?? '',
        // A form that was saved or given up is not gone back to, but what it was opened from.
        backTo: from === 'recordConsent' ? (context.navigation.openedFrom[from] ?? 'consent') : from,
      };
    },
  }),
  consent: view(researchScreens.consent),
  recordConsent: view(researchScreens.recordConsent, {
    props: context => ({ candidateId: given(context, 'recordConsent')?.candidateId ?? '' }),
  }),
  exports: view(researchScreens.exports, {
    props: context => ({ studyId: given(context, 'exports')?.studyId }),
    fresh: context => given(context, 'exports')?.studyId,
  }),
  audit: view(researchScreens.audit),
  settings: view(researchScreens.settings, { toggle: true }),
};
