import type { Fields } from '#core/kit/answers';
import { dateOnly } from '#core/kit/dates';
import { typedList } from '#core/kit/words';
import type { Trial } from '../services/researchRecords';
import { mayInResearch, type ResearchRole } from '../services/researchRules';
import { STUDY_ROLES } from '../vocabulary';

export interface TeamEntry {
  userId: string;
  name: string;
  studyRole: string;
  /** Those of their account, where the server tells them. */
  roles?: readonly string[];
}

interface StoredFile {
  key: string;
  name: string;
  kind: string;
}

/** What the form begins with. Nothing is switched on that would show a trial to others by itself. */
export const BLANK_TRIAL = {
  title: '',
  protocolNumber: '',
  phase: '',
  studyType: 'interventional',
  sponsor: '',
  therapeuticArea: '',
  registryNumber: '',
  enrolmentTarget: '' as number | '',
  recruitmentOpens: '',
  recruitmentCloses: '',
  ethicsCommittee: '',
  ethicsReference: '',
  ethicsExpiresAt: '',
  regulatorApproval: '',
  documents: [] as StoredFile[],
  eligibilityText: '',
  nightlyRerun: true,
  alertsEnabled: false,
  /** Names with commas between them. */
  alertDepartments: '',
  includeInNetwork: false,
  team: [] as TeamEntry[],
};
export type TrialFields = typeof BLANK_TRIAL;

/** The form of a trial that exists. */
export function trialFields(trial: Trial): TrialFields {
  const kept = Object.fromEntries(
    Object.keys(BLANK_TRIAL).map(name => [name, (trial as unknown as Fields)[name]]),
  );
  return {
    ...BLANK_TRIAL,
    ...(kept as unknown as TrialFields),
    studyType: trial.studyType || BLANK_TRIAL.studyType,
    enrolmentTarget: trial.enrolmentTarget ?? '',
    recruitmentOpens: dateOnly(trial.recruitmentOpens),
    recruitmentCloses: dateOnly(trial.recruitmentCloses),
    ethicsExpiresAt: dateOnly(trial.ethicsExpiresAt),
    alertDepartments: trial.alertDepartments.join(', '),
    documents: trial.documents.map(({ key, name, kind }) => ({ key, name, kind })),
    team: trial.team.map(({ userId, name, studyRole, roles }) => ({ userId, name, studyRole, roles })),
  };
}

const NEVER_EMPTY = ['enrolmentTarget', 'recruitmentOpens', 'recruitmentCloses', 'ethicsExpiresAt'] as const;
/** Of a trial that exists, an emptied text clears the one that is stored. */
const EMPTY_WHEN_CHANGED = [
  'phase',
  'sponsor',
  'therapeuticArea',
  'registryNumber',
  'ethicsCommittee',
  'ethicsReference',
  'regulatorApproval',
  'eligibilityText',
] as const;

/** The body that registers a trial, or changes it. */
export function buildTrialPayload(form: TrialFields, isNew: boolean): Fields {
  const body: Fields = {
    ...form,
    alertDepartments: typedList(form.alertDepartments),
    team: form.team.map(({ userId, studyRole }) => ({ userId, studyRole })),
  };
  for (const name of [...NEVER_EMPTY, ...(isNew ? EMPTY_WHEN_CHANGED : [])])
    if (form[name] === '') delete body[name];
  return body;
}

const LABELS: Readonly<Record<(typeof NEVER_EMPTY)[number], string>> = {
  enrolmentTarget: 'the enrolment target',
  recruitmentOpens: 'the day on which recruitment opens',
  recruitmentCloses: 'the day on which recruitment closes',
  ethicsExpiresAt: 'the day on which the ethics approval expires',
};

/** A date or a target can be changed and not emptied: what the server still has of those that were. */
export const stillKept = (form: TrialFields, before: TrialFields): string[] =>
  NEVER_EMPTY.filter(name => form[name] === '' && before[name] !== '').map(name => LABELS[name]);

/** Why somebody can't do what their place in the study team promises; nothing where nobody knows their roles. */
export function lacksRole({ studyRole, roles = [] }: TeamEntry): string | undefined {
  const place = STUDY_ROLES[studyRole as keyof typeof STUDY_ROLES];
  if (!place || roles.length === 0) return undefined;
  const held = roles.map(role => role.toLowerCase().replace(/[\s-]+/g, '_')) as ResearchRole[];
  return mayInResearch(held, place.needs)
    ? undefined
    : `Has no such role yet: an administrator has to give their account the role ${place.label} first.`;
}

/** The role that the next person gets: the first one answers for the trial. */
export const nextRole = (team: readonly TeamEntry[]): string =>
  team.some(({ studyRole }) => studyRole === 'pi') ? 'coordinator' : 'pi';
