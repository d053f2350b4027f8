import { areaViews, backPage, given } from '#ui/shell/areaViews';

declare module '#ui/shell/views' {
  interface Views {
    candidate: { candidateId: string };
    cohort: { studyId?: string };
    consent: NoOptions;
    editTrial: { studyId: string };
    exports: { studyId?: string };
    feasibility: { studyId: string };
    newTrial: NoOptions;
    pipeline: { studyId?: string };
    recordConsent: { candidateId: string };
    researchDashboard: NoOptions;
    trial: { studyId: string; tab?: string };
    trials: NoOptions;
  }
}

export const views = areaViews({
  dashboard: {
    label: 'Home',
    icon: 'dashboard-square-01.svg',
    for: ['research'],
    open: () => import('./home/ResearchHome').then(m => m.ResearchHome),
    early: true,
  },
  trials: {
    label: 'Trials',
    icon: 'Flask.svg',
    for: ['research'],
    open: () => import('./trials/TrialsRegister').then(m => m.TrialsRegister),
  },
  newTrial: { for: ['research'], open: () => import('./trials/TrialForm').then(m => m.TrialForm) },
  editTrial: {
    for: ['research'],
    open: () => import('./trials/TrialForm').then(m => m.TrialForm),
    props: context => ({ studyId: given(context, 'editTrial')?.studyId }),
    fresh: context => given(context, 'editTrial')?.studyId,
  },
  trial: {
    for: ['research'],
    open: () => import('./trials/TrialDetail').then(m => m.TrialDetail),
    props: context => {
      const { studyId = '', tab } = given(context, 'trial') ?? {};
      return { studyId, initialTab: tab };
    },
    fresh: context => given(context, 'trial')?.studyId,
    // Whoever comes back to the trial means the one they were in.
    keep: (asked, former) => asked ?? former,
  },
  cohort: {
    label: 'Cohort builder',
    icon: 'analytics-02.svg',
    for: ['research'],
    open: () => import('./cohort/CohortBuilder').then(m => m.CohortBuilder),
    props: context => ({ studyId: given(context, 'cohort')?.studyId }),
    fresh: context => given(context, 'cohort')?.studyId,
  },
  feasibility: {
    for: ['research'],
    open: () => import('./cohort/NetworkFeasibility').then(m => m.NetworkFeasibility),
    props: context => ({ studyId: given(context, 'feasibility')?.studyId }),
  },
  pipeline: {
    label: 'Recruitment pipeline',
    icon: 'referral.svg',
    for: ['research'],
    open: () => import('./pipeline/RecruitmentPipeline').then(m => m.RecruitmentPipeline),
    props: context => ({ studyId: given(context, 'pipeline')?.studyId }),
  },
  candidate: {
    for: ['research'],
    open: () => import('./pipeline/CandidateView').then(m => m.CandidateView),
    props: context => {
      const from = backPage(context);
      return {
        candidateId: given(context, 'candidate')?.candidateId ?? '',
        // A form that was saved or given up is not gone back to, but what it was opened from.
        backTo: from === 'recordConsent' ? (context.navigation.openedFrom[from] ?? 'consent') : from,
      };
    },
  },
  consent: {
    label: 'Consent',
    icon: 'mt-approvals.svg',
    for: ['research'],
    open: () => import('./consent/ConsentOverview').then(m => m.ConsentOverview),
  },
  recordConsent: {
    for: ['research'],
    open: () => import('./consent/RecordConsent').then(m => m.RecordConsent),
    props: context => ({ candidateId: given(context, 'recordConsent')?.candidateId ?? '' }),
  },
  exports: {
    label: 'Exports',
    icon: 'invoice-02.svg',
    for: ['research'],
    open: () => import('./exports/ResearchExports').then(m => m.ResearchExports),
    props: context => ({ studyId: given(context, 'exports')?.studyId }),
    fresh: context => given(context, 'exports')?.studyId,
  },
  audit: {
    label: 'Audit log',
    icon: 'detective.svg',
    ungated: true,
    for: ['research'],
    open: () => import('./audit/ResearchAuditLog').then(m => m.ResearchAuditLog),
  },
  settings: {
    for: ['research'],
    open: () => import('./settings/ResearchSettings').then(m => m.ResearchSettings),
    toggle: true,
  },
  // The way to the page of its own.
  researchDashboard: { label: 'Research', icon: 'Flask.svg', for: ['admin', 'doctor'] },
});
