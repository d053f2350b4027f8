import './views';
import { screen } from '#ui/shell/screen';

/** The research unit's screens. */
export const researchScreens = {
  home: screen(() => import('./home/ResearchHome').then(module => module.ResearchHome)),
  trials: screen(() => import('./trials/TrialsRegister').then(module => module.TrialsRegister)),
  trialForm: screen(() => import('./trials/TrialForm').then(module => module.TrialForm)),
  trial: screen(() => import('./trials/TrialDetail').then(module => module.TrialDetail)),
  cohort: screen(() => import('./cohort/CohortBuilder').then(module => module.CohortBuilder)),
  feasibility: screen(() => import('./cohort/NetworkFeasibility').then(module => module.NetworkFeasibility)),
  pipeline: screen(() => import('./pipeline/RecruitmentPipeline').then(module => module.RecruitmentPipeline)),
  candidate: screen(() => import('./pipeline/CandidateView').then(module => module.CandidateView)),
  consent: screen(() => import('./consent/ConsentOverview').then(module => module.ConsentOverview)),
  recordConsent: screen(() => import('./consent/RecordConsent').then(module => module.RecordConsent)),
  exports: screen(() => import('./exports/ResearchExports').then(module => module.ResearchExports)),
  audit: screen(() => import('./audit/ResearchAuditLog').then(module => module.ResearchAuditLog)),
  settings: screen(() => import('./settings/ResearchSettings').then(module => module.ResearchSettings)),
};
