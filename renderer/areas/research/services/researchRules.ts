/** What research pages and the local server decide alike. */

/** Who works with trials, and which of their rights the settings show. */
export const RESEARCH_ROLE_LABELS = {
  principal_investigator: 'Principal investigator',
  research_coordinator: 'Coordinator',
  sub_investigator: 'Sub investigator',
  data_officer: 'Data officer',
  clinician: 'Treating clinician',
} as const;

export type ResearchRole = keyof typeof RESEARCH_ROLE_LABELS | 'administrator';

const INVESTIGATORS = ['principal_investigator', 'sub_investigator'] as const;
const TRIAL_STAFF = [...INVESTIGATORS, 'research_coordinator'] as const;
const UNIT = [...TRIAL_STAFF, 'data_officer'] as const;

interface Right {
  label: string;
  roles: readonly ResearchRole[];
}

/** The one table of rights: a server answers `can` from it and refuses by it, and the settings show it. */
export const RESEARCH_RIGHTS = {
  readStudies: { label: 'See trials and their figures', roles: [...UNIT, 'clinician', 'administrator'] },
  createStudies: {
    label: 'Register trials',
    roles: ['principal_investigator', 'research_coordinator', 'administrator'],
  },
  editStudies: {
    label: 'Change trials, start and close them',
    roles: ['principal_investigator', 'research_coordinator', 'administrator'],
  },
  runCohorts: { label: 'Count who fits', roles: [...UNIT, 'administrator'] },
  editCriteria: { label: 'Change eligibility criteria', roles: TRIAL_STAFF },
  approveCriteria: { label: 'Approve criteria of their own trials', roles: ['principal_investigator'] },
  readCandidates: { label: 'See candidates by study ID', roles: TRIAL_STAFF },
  moveCandidates: { label: 'Screen candidates and move them on', roles: TRIAL_STAFF },
  showIdentity: { label: 'See who a candidate is, with a reason', roles: TRIAL_STAFF },
  readConsent: { label: 'See consent records', roles: TRIAL_STAFF },
  recordConsent: { label: 'Record consent and withdrawal', roles: TRIAL_STAFF },
  readExports: { label: 'See exports', roles: UNIT },
  createExports: {
    label: 'Ask for exports',
    roles: ['principal_investigator', 'research_coordinator', 'data_officer'],
  },
  approveExports: { label: 'Approve datasets of their own trials', roles: ['principal_investigator'] },
  readAudit: { label: 'Read the audit log', roles: [...UNIT, 'administrator'] },
  editSettings: { label: 'Change these settings', roles: ['administrator'] },
  answerAlerts: { label: 'Answer trial alerts, ask about research contact', roles: ['clinician'] },
} as const satisfies Record<string, Right>;

export type ResearchRight = keyof typeof RESEARCH_RIGHTS;

export const mayInResearch = (roles: readonly ResearchRole[], right: ResearchRight): boolean =>
  (RESEARCH_RIGHTS[right].roles as readonly ResearchRole[]).some(role => roles.includes(role));

/** Who has one of them works in research, and opens its papers: consent forms, protocols, letters of approval. */
export const OPENS_PAPERS = ['editStudies', 'readConsent', 'readExports'] as const satisfies ResearchRight[];

export type TrialStatus = 'draft' | 'recruiting' | 'paused' | 'closed';

interface StatusChange {
  to: TrialStatus;
  label: string;
  primary?: boolean;
}

const CLOSE: StatusChange = { to: 'closed', label: 'Close trial' };

/** What a trial's head offers in each state; a closed one is closed for good. */
export const TRIAL_STATUS_ACTIONS: Readonly<Record<TrialStatus, readonly StatusChange[]>> = {
  draft: [{ to: 'recruiting', label: 'Start recruiting', primary: true }, CLOSE],
  recruiting: [{ to: 'paused', label: 'Pause' }, CLOSE],
  paused: [{ to: 'recruiting', label: 'Resume recruiting', primary: true }, CLOSE],
  closed: [],
};

interface TrialState {
  protocolNumber: string;
  status: string;
  ethicsExpired: boolean;
}

const NOBODY_NEW = 'Nobody new is contacted, consented or enrolled';

/** Why a trial takes nobody in at the moment. Whoever takes part already is looked after all the same. */
export function recruitmentHalt({ protocolNumber, status, ethicsExpired }: TrialState): string | undefined {
  if (status === 'draft') return `${protocolNumber} has not begun recruiting. ${NOBODY_NEW} until then.`;
  if (status === 'paused') return `${protocolNumber} is paused. ${NOBODY_NEW} until recruiting resumes.`;
  if (status === 'closed') return `${protocolNumber} is closed. ${NOBODY_NEW}.`;
  return ethicsExpired
    ? `The ethics approval of ${protocolNumber} has expired. ${NOBODY_NEW} until it is renewed.`
    : undefined;
}

/** The stages in the order of the board. */
export const STAGE_KEYS = [
  'identified',
  'screening',
  'contacted',
  'consented',
  'enrolled',
  'screen_failed',
] as const;
export type Stage = (typeof STAGE_KEYS)[number];

/** The next stage that a person can choose; "consented" comes with a consent alone. */
export const NEXT_STAGE: Readonly<Partial<Record<string, Stage>>> = {
  identified: 'screening',
  screening: 'contacted',
  consented: 'enrolled',
};

export const canFailScreening = (stage: string): boolean =>
  ['identified', 'screening', 'contacted', 'consented'].includes(stage);

export const mayMove = (from: string, to: string): boolean =>
  to === 'screen_failed' ? canFailScreening(from) : NEXT_STAGE[from] === to;

interface Checked {
  questions: readonly { question: string; excludes: boolean; answer: boolean | null }[];
  eligibility?: {
    inclusionLogic: string;
    inclusion: readonly CheckedCriterion[];
    exclusion: readonly CheckedCriterion[];
  };
}
interface CheckedCriterion {
  label: string;
  /** Nothing where neither the record nor a person has told it yet. */
  fits: boolean | null;
  found?: string;
}

/**
 * What speaks against taking part, of the record as of the answers: "Age 18 to 80 (0 y)". Whoever is enrolled in spite of
 * it needs a reason: the page asks for it where the server would refuse without.
 */
export function againstTakingPart({ questions, eligibility }: Checked): string[] {
  const answered = (excludes: boolean): CheckedCriterion[] =>
    questions
      .filter(each => each.excludes === excludes)
      .map(({ question, answer }) => ({
        label: question,
        fits: answer === null ? null : answer !== excludes,
        found: answer ? 'Yes' : 'No',
      }));
  const inclusion = [...(eligibility?.inclusion ?? []), ...answered(false)];
  const exclusion = [...(eligibility?.exclusion ?? []), ...answered(true)];
  const isIncluded = eligibility?.inclusionLogic === 'any' && inclusion.some(({ fits }) => fits !== false);
  return [...(isIncluded ? [] : inclusion), ...exclusion]
    .filter(({ fits }) => fits === false)
    .map(({ label, found }) => `${label} (${found || 'none found'})`);
}

/** The same right before somebody is enrolled: what the record can't tell speaks against it as long as nobody has looked. */
export function againstEnrolling(checked: Checked): string[] {
  const { inclusionLogic, inclusion = [], exclusion = [] } = checked.eligibility ?? {};
  const untold = (criteria: readonly CheckedCriterion[], said: string) =>
    criteria.filter(({ fits }) => fits === null).map(({ label }) => `${label} (${said})`);
  const isEnough =
    inclusionLogic === 'any' &&
    (inclusion.some(({ fits }) => fits) || checked.questions.some(each => !each.excludes && each.answer));
  return [
    ...againstTakingPart(checked),
    ...(isEnough ? [] : untold(inclusion, 'not confirmed')),
    ...untold(exclusion, 'not ruled out'),
  ];
}

/** Everything that the audit log tells of. */
export const RESEARCH_AUDIT_EVENTS = {
  study_created: 'Trial registered',
  study_updated: 'Trial changed',
  status_changed: 'Trial status changed',
  criteria_saved: 'Criteria saved',
  criteria_approved: 'Criteria approved',
  cohort_run: 'Cohort counted',
  network_query: 'Network counted',
  sent_to_screening: 'Matches sent to screening',
  candidate_added: 'Candidate added',
  candidate_referred: 'Candidate referred by a clinician',
  not_suitable: 'Patient found not suitable by a clinician',
  stage_changed: 'Candidate moved',
  candidate_assigned: 'Candidate assigned',
  question_confirmed: 'Screening question answered',
  note_added: 'Note added',
  identity_shown: 'Identity shown',
  identity_refused: 'Identity refused',
  consent_form_added: 'Consent form added',
  consent_recorded: 'Consent recorded',
  consent_withdrawn: 'Consent withdrawn',
  reconsent_flagged: 'Flagged for new consent',
  contact_preference: 'Research contact changed',
  export_requested: 'Export requested',
  export_approved: 'Export approved',
  export_rejected: 'Export rejected',
  export_downloaded: 'Export downloaded',
  audit_downloaded: 'Audit log downloaded',
  settings_changed: 'Settings changed',
} as const;
export type ResearchEvent = keyof typeof RESEARCH_AUDIT_EVENTS;

/** Why somebody who was considered is not in the trial. */
export const LEAVING_REASONS = {
  not_eligible: 'Does not meet the criteria',
  declined: 'Does not want to take part',
  no_contact: 'Asked not to be contacted',
  not_reached: 'Could not be reached',
  moved_away: 'Moved away',
  other_trial: 'Takes part in another trial',
  died: 'Died',
  other: 'Another reason',
} as const;

/** What the person who takes a consent has to confirm. */
export const CONSENT_CHECKLIST = [
  { key: 'explained', label: 'The study was explained in a language that the participant understands' },
  { key: 'questions', label: 'All questions of the participant were answered' },
  { key: 'time', label: 'The participant had time to decide' },
  { key: 'refusal', label: 'The participant was told that saying no has no consequences for their care' },
  { key: 'copy', label: 'The participant was given a copy of the form' },
] as const;
