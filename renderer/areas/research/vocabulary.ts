import { capital } from '#core/kit/words';
import { vocabulary } from '#ui/badges/vocabulary';
import { LEAVING_REASONS, RESEARCH_AUDIT_EVENTS, type ResearchRight } from './services/researchRules';

export const TRIAL_STATUSES = vocabulary({
  draft: ['Draft', 'neutral'],
  recruiting: ['Recruiting', 'good'],
  paused: ['Paused', 'warning'],
  closed: ['Closed', 'neutral'],
});

/** The stages of a candidate, in the order of the board. */
export const RESEARCH_STAGES = vocabulary({
  identified: ['Identified', 'neutral'],
  screening: ['In screening', 'info'],
  contacted: ['Contacted', 'info'],
  consented: ['Consented', 'info'],
  enrolled: ['Enrolled', 'good'],
  screen_failed: ['Screening failed', 'neutral'],
});

/** What a member of a study team does there and sees, and the right without which they can't. */
export const STUDY_ROLES = {
  pi: {
    label: 'Principal investigator',
    sees: 'Candidates, consent and exports; approves criteria and datasets',
    needs: 'approveCriteria',
  },
  sub_investigator: {
    label: 'Sub investigator',
    sees: 'Candidates and consent',
    needs: 'readCandidates',
  },
  coordinator: {
    label: 'Coordinator',
    sees: 'Candidates, identities with a reason, consent',
    needs: 'readCandidates',
  },
  data_officer: {
    label: 'Data officer',
    sees: 'Figures and approved datasets, never identities',
    needs: 'readExports',
  },
} as const satisfies Record<string, { label: string; sees: string; needs: ResearchRight }>;

export const studyRoleLabel = (role: string): string =>
  STUDY_ROLES[role as keyof typeof STUDY_ROLES]?.label ?? role;

export const STUDY_TYPES = vocabulary({
  interventional: ['Interventional'],
  observational: ['Observational'],
});
export const TRIAL_PHASES = ['Phase I', 'Phase II', 'Phase III', 'Phase IV'] as const;

export const CONTACT_STATUSES = vocabulary({
  yes: ['Agreed', 'good'],
  no: ['Declined'],
  not_asked: ['Not asked', 'neutral'],
});
export const CONTACT_CHANNELS = vocabulary({
  phone: ['Phone call'],
  sms: ['SMS'],
  whatsapp: ['WhatsApp'],
  email: ['Email'],
  in_person: ['In person at a visit'],
});

export const SIGNATURE_METHODS = vocabulary({
  screen: ['signed on screen'],
  paper: ['signed on paper'],
  thumbprint: ['thumbprint with witness'],
});

export const EXPORT_STATUSES = vocabulary({
  pending_approval: ['Waiting for approval', 'warning'],
  approved: ['Approved'],
  rejected: ['Rejected'],
  expired: ['Expired', 'neutral'],
});
export const EXPORT_FORMATS = vocabulary({ csv: ['CSV'], json: ['JSON'] });
export const FIELD_GROUPS = vocabulary({
  demographics: ['Age group and sex'],
  diagnoses: ['Diagnoses'],
  labs: ['Laboratory results'],
  medications: ['Medicines'],
  vitals: ['Vital signs'],
  visits: ['Visits'],
});

export const FEASIBILITY_SCOPES = vocabulary({
  facility: ['This facility'],
  region: ['Province or region'],
  national: ['Whole country'],
});

export const AUDIT_EVENTS = vocabulary(
  Object.fromEntries(Object.entries(RESEARCH_AUDIT_EVENTS).map(([key, label]) => [key, [label]])) as Record<
    string,
    [string]
  >,
);

/** What a log gives as the reason of a change of stage. */
const OTHER_REASONS: Readonly<Record<string, string>> = {
  cohort: 'Cohort match',
  clinician_referral: 'Clinician alert',
  manual: 'Added by coordinator',
  consent: 'Consent recorded',
};

export function reasonLabel(reason: string): string {
  const known = { ...OTHER_REASONS, ...LEAVING_REASONS } as Record<string, string>;
  const words = reason.replace(/_+/g, ' ');
  return known[reason] ?? capital(words);
}

/** "54 y · Female", as far as it is known. */
export function ageAndSex({ age, sex }: { age: number | undefined; sex: string }): string {
  const word = capital(sex);
  return [age !== undefined && `${age} y`, word].filter(Boolean).join(' · ');
}
