import type { CohortDefinition, Criterion } from '#areas/research/services/cohortCriteria';
import { normaliseDefinition } from '#areas/research/services/cohortCriteria';
import type { ResearchEvent, Stage, TrialStatus } from '#areas/research/services/researchRules';
import { STAGE_KEYS } from '#areas/research/services/researchRules';
import type { Call } from '../kit/routes';
import { type Sample, sampleId } from '../kit/sample';
import { type Fields, Table } from '../kit/table';
import { countCohort } from '../shared/research/cohort';
import { harbour, hilltop } from './facilities';
import { type Patient, withinLife } from './patients';

export interface StoredCriteria {
  id: string;
  version: number;
  status: 'draft' | 'approved' | 'superseded';
  definition: CohortDefinition;
  createdAt: string;
  createdBy: string;
  approvedAt?: string;
  approvedBy?: string;
  changeNote?: string;
}

export interface StoredConsentForm {
  id: string;
  version: string;
  languages: string[];
  approvedOn?: string;
  fileKey?: string;
  fileName?: string;
  addedAt: string;
  optionalItems: { key: string; label: string }[];
}

export interface StoredTrial {
  title: string;
  protocolNumber: string;
  /** Begins the study IDs: "HT04-0012". */
  codePrefix: string;
  status: TrialStatus;
  /** The last time in which it was recruiting. */
  recruitingFrom?: string;
  recruitingUntil?: string;
  studyType: string;
  phase?: string;
  sponsor?: string;
  enrolmentTarget?: number;
  ethicsReference?: string;
  ethicsExpiresAt?: string;
  alertsEnabled: boolean;
  alertDepartments: string[];
  includeInNetwork: boolean;
  team: { userId: string; studyRole: string }[];
  criteriaVersions: StoredCriteria[];
  consentForms: StoredConsentForm[];
  facilityId: string;
  [more: string]: unknown;
}

export interface StoredAnswer {
  criterionId: string;
  answer: boolean;
  by: string;
  at: string;
  note?: string;
}

export interface StoredChange {
  id: string;
  at: string;
  fromStage: Stage | null;
  toStage: Stage;
  reason?: string;
  note?: string;
  by?: string;
}

export interface StoredCandidate {
  studyId: string;
  facilityId: string;
  /** Never leaves the server but through the identity call. */
  patientId: string;
  studyCode: string;
  stage: Stage;
  withdrawn: boolean;
  source: 'cohort' | 'manual' | 'clinician_referral';
  referredBy?: string;
  criteriaVersion?: number;
  screenFailReason?: string;
  assignedTo?: string;
  answers: StoredAnswer[];
  notes: { id: string; at: string; note: string; by: string }[];
  history: StoredChange[];
}

export interface StoredConsent {
  candidateId: string;
  studyId: string;
  facilityId: string;
  consentFormId: string;
  language: string;
  items: Record<string, boolean>;
  signatureMethod: string;
  documentKey?: string;
  witnessName?: string;
  consentedAt: string;
  takenBy: string;
  status: 'valid' | 'replaced' | 'withdrawn';
  withdrawnAt?: string;
  /** When the server heard of it. */
  withdrawalRecordedAt?: string;
  withdrawReason?: string;
  reconsentFlagged?: boolean;
}

export interface StoredExport {
  kind: 'dataset' | 'feasibility' | 'screening_log';
  studyId: string;
  facilityId: string;
  title: string;
  format: string;
  fieldGroups?: string[];
  population?: string;
  purpose?: string;
  scope?: string;
  requestedBy: string;
  requestedAt: string;
  status: 'pending_approval' | 'approved' | 'rejected';
  decidedBy?: string;
  decisionNote?: string;
  downloadCount: number;
}

export interface StoredEvent {
  facilityId: string;
  at: string;
  event: ResearchEvent;
  by: string;
  studyId?: string;
  studyCode?: string;
  detail?: string;
  flagged?: boolean;
}

export interface StoredContact {
  status: 'yes' | 'no' | 'not_asked';
  channel?: string;
  language?: string;
  source?: string;
  recordedAt: string;
  facilityId: string;
}

const person = (username: string) => sampleId('ehr user', username);
const PI = person('research');
const COORDINATOR = person('coordinator');
const OFFICER = person('dataofficer');
const DOCTOR = person('doctor');

const criterion = (id: string, fields: Fields) => ({ id, ...fields }) as unknown as Criterion;
const question = (id: string, text: string) => criterion(id, { type: 'manual', question: text });
const visit = criterion('visit', { type: 'encounter', withinMonths: 12 });
const notPregnant = criterion('pregnancy', { type: 'pregnancy', withinMonths: 12 });
const noOtherTrial = criterion('other', { type: 'other_trial', interventionalOnly: true });
const age = (min: number, max: number | null) => criterion('age', { type: 'age', min, max });

const define = (inclusion: Criterion[], exclusion: Criterion[] = []) =>
  normaliseDefinition({ inclusionLogic: 'all', inclusion, exclusion });

const pressure = (value: number) =>
  criterion('systolic', { type: 'vital', field: 'systolicBP', operator: 'ge', value, withinMonths: 12 });

const QUESTIONS = [
  question('visits', 'Able to attend monthly visits'),
  question('language', 'Understands Tok Pisin, Motu or English'),
  question('moving', 'No plan to move away in the next six months'),
];

/** Kept apart from the trials: candidates are found with it. */
const CRITERIA = {
  pressure: define([age(18, 80), pressure(110), visit, ...QUESTIONS], [notPregnant]),
  malaria: define([age(16, 60), visit, QUESTIONS[0]!], [notPregnant, noOtherTrial]),
  diabetes: define(
    [
      age(30, 75),
      criterion('diabetes', {
        type: 'diagnosis',
        codes: [{ system: 'icd10', code: 'E11', includeChildren: true }],
        activeOnly: true,
        withinMonths: null,
      }),
      criterion('metformin', {
        type: 'medication',
        terms: ['metformin'],
        codes: [],
        activeOnly: true,
        withinMonths: null,
      }),
    ],
    [notPregnant],
  ),
  sleep: define([age(18, null), visit]),
};

const TEAM = [
  { userId: PI, studyRole: 'pi' },
  { userId: COORDINATOR, studyRole: 'coordinator' },
  { userId: OFFICER, studyRole: 'data_officer' },
];

const versions = (
  sample: Sample,
  key: string,
  definition: CohortDefinition,
  days: number,
  approved = true,
) => [
  {
    id: sampleId('research criteria', key),
    version: 1,
    status: approved ? 'approved' : 'draft',
    definition,
    createdAt: sample.time(-days, 10),
    createdBy: COORDINATOR,
    ...(approved && { approvedAt: sample.time(-days + 1, 9), approvedBy: PI }),
  } as StoredCriteria,
];

const form = (sample: Sample, key: string, version: string, days: number): StoredConsentForm => ({
  id: sampleId('research form', `${key} ${version}`),
  version,
  languages: ['English', 'Tok Pisin'],
  approvedOn: sample.day(-days),
  addedAt: sample.time(-days, 8),
  fileKey: `research/${key}-consent-${version}.pdf`,
  fileName: `Consent form ${version}.pdf`,
  optionalItems: [{ key: 'photographs', label: 'Photographs of skin changes for teaching' }],
});

/** One trial in each state. */
export function trials(sample: Sample): object[] {
  if (sample.size === 'none') return [];
  const trial = (key: string, days: number, fields: Partial<StoredTrial>) => ({
    _id: sampleId('research trial', key),
    studyType: 'interventional',
    ethicsCommittee: 'Medical Research Advisory Committee',
    ethicsReference: `MRAC ${key.toUpperCase()}/26`,
    ethicsExpiresAt: sample.day(300),
    regulatorApproval: 'National Department of Health, 2026',
    nightlyRerun: true,
    alertsEnabled: true,
    alertDepartments: [],
    includeInNetwork: true,
    documents: [],
    team: TEAM,
    recruitmentOpens: sample.day(-days),
    recruitmentCloses: sample.day(200),
    facilityId: harbour._id,
    createdAt: sample.time(-days - 20, 9),
    ...fields,
  });
  return [
    trial('ht04', 90, {
      title: 'One pill a day for high blood pressure',
      protocolNumber: 'PNG-HT-04',
      codePrefix: 'HT04',
      status: 'recruiting',
      phase: 'Phase III',
      sponsor: 'Pacific Heart Alliance',
      therapeuticArea: 'Cardiology',
      registryNumber: 'ACTRN12626000412',
      enrolmentTarget: 60,
      criteriaVersions: versions(sample, 'ht04', CRITERIA.pressure, 95),
      consentForms: [form(sample, 'ht04', '1.0', 100), form(sample, 'ht04', '1.1', 32)],
    }),
    trial('ma07', 160, {
      title: 'Single-dose treatment of malaria in adults',
      protocolNumber: 'PNG-MA-07',
      codePrefix: 'MA07',
      status: 'paused',
      phase: 'Phase II',
      sponsor: 'Institute of Medical Research',
      therapeuticArea: 'Infectious diseases',
      enrolmentTarget: 40,
      alertsEnabled: false,
      // Its investigator works elsewhere, so identities are refused to the one of this unit.
      team: [
        { userId: DOCTOR, studyRole: 'pi' },
        { userId: COORDINATOR, studyRole: 'coordinator' },
      ],
      criteriaVersions: versions(sample, 'ma07', CRITERIA.malaria, 170),
      consentForms: [form(sample, 'ma07', '2', 170)],
    }),
    trial('dm02', 5, {
      title: 'Kidney protection in type 2 diabetes',
      protocolNumber: 'PNG-DM-02',
      codePrefix: 'DM02',
      status: 'draft',
      phase: 'Phase III',
      sponsor: 'Pacific Kidney Network',
      therapeuticArea: 'Nephrology',
      enrolmentTarget: 25,
      ethicsReference: '',
      ethicsExpiresAt: undefined,
      recruitmentOpens: sample.day(30),
      criteriaVersions: versions(sample, 'dm02', CRITERIA.diabetes, 3, false),
      consentForms: [],
    }),
    trial('sl01', 420, {
      title: 'Sleep and shift work among adults',
      protocolNumber: 'PNG-SL-01',
      codePrefix: 'SL01',
      status: 'closed',
      studyType: 'observational',
      sponsor: 'University of Papua New Guinea',
      therapeuticArea: 'Occupational health',
      enrolmentTarget: 12,
      ethicsExpiresAt: sample.day(-40),
      recruitmentCloses: sample.day(-60),
      includeInNetwork: false,
      alertsEnabled: false,
      criteriaVersions: versions(sample, 'sl01', CRITERIA.sleep, 430),
      consentForms: [form(sample, 'sl01', '1', 430)],
    }),
  ];
}

const paper = (trial: StoredTrial, key: string, version: string, signature: string) => ({
  _id: key,
  key,
  fileName: key.split('/').at(-1)!,
  mimeType: 'application/pdf',
  facilityId: trial.facilityId,
  drawing: {
    letter: 'Participant information and consent',
    lines: [
      `${trial.protocolNumber}, version ${version}`,
      trial.title,
      'Taking part is free, and saying no changes nothing about your care.',
      'You can leave the study at any time without giving a reason.',
      `Signature of the participant: ${signature}`,
    ],
  },
});

/** The approved consent forms and those that were signed, for whoever opens one. */
export function papers(sample: Sample): object[] {
  const signed = sample.rows<StoredConsent>('ehr/research-consents');
  return sample
    .rows<StoredTrial>('ehr/research-studies')
    .flatMap(trial =>
      trial.consentForms.flatMap(({ id, fileKey, fileName, version }) => [
        { ...paper(trial, fileKey!, version, '______________________'), fileName },
        ...signed
          .filter(({ consentFormId }) => consentFormId === id)
          .map(({ documentKey }) => paper(trial, documentKey!, version, 'signed')),
      ]),
    );
}

/** The rows of the sample's hospital as a server's routes read them. */
const callOf = (sample: Sample): Call => {
  const tables = new Map<string, Table>();
  const table = (name: string) => {
    const key = name.includes(':') ? name.replace(':', '/') : `ehr/${name}`;
    // Candidates are only being made here.
    const rows = key === 'ehr/research-candidates' ? [] : sample.rows(key);
    if (!tables.has(key)) tables.set(key, new Table(key, rows));
    return tables.get(key)!;
  };
  return { table, facilityId: harbour._id, headers: {}, query: {} } as unknown as Call;
};

const WAY: Readonly<Record<Stage, readonly Stage[]>> = {
  identified: ['identified'],
  screening: ['identified', 'screening'],
  contacted: ['identified', 'screening', 'contacted'],
  consented: ['identified', 'screening', 'contacted', 'consented'],
  enrolled: ['identified', 'screening', 'contacted', 'consented', 'enrolled'],
  screen_failed: ['identified', 'screening', 'screen_failed'],
};

/** How many of each stage, in the order of the board: 120 in all. */
const PLAN: Readonly<Record<string, readonly number[]>> = {
  ht04: [24, 14, 9, 6, 18, 11],
  ma07: [8, 5, 3, 2, 6, 4],
  sl01: [0, 0, 0, 0, 8, 2],
};
const DAYS: Readonly<Record<string, number>> = { ht04: 60, ma07: 120, sl01: 380 };
const LEFT = ['not_eligible', 'declined', 'not_reached', 'moved_away'];

export function candidates(sample: Sample): object[] {
  const call = callOf(sample);
  const dice = sample.dice('research candidates');
  const taken = new Set<string>();
  return sample.rows<StoredTrial>('ehr/research-studies').flatMap(trial => {
    const key = trial.codePrefix.toLowerCase();
    const plan = PLAN[key];
    if (!plan) return [];
    const { definition, version } = trial.criteriaVersions[0]!;
    // By what stays: with the newest readings, other people would be behind the study IDs each hour.
    const lasting = { ...definition, inclusion: definition.inclusion.filter(({ type }) => type !== 'vital') };
    const fitting = countCohort(call, lasting, trial._id)
      .matches.filter(({ _id }) => !taken.has(_id))
      // The others are left for the alerts that doctors see.
      .filter((_, index) => index % 4 !== 1);
    const stages = plan.flatMap((count, at) => Array<Stage>(count).fill(STAGE_KEYS[at]!));
    const questions = definition.inclusion.filter(({ type }) => type === 'manual');
    return stages.flatMap((stage, index) => {
      const patient = fitting[index];
      if (!patient) return [];
      taken.add(patient._id);
      const studyCode = `${trial.codePrefix}-${String(101 + index).padStart(4, '0')}`;
      const _id = sampleId('research candidate', studyCode);
      const way = WAY[stage];
      const begun = (DAYS[key] ?? 60) - Math.floor(index / 3);
      const isReferred = dice.chance(0.12);
      const reason = stage === 'screen_failed' ? dice.pick(LEFT) : undefined;
      const history = way.map((toStage, step): StoredChange => {
        const isLast = toStage === 'screen_failed';
        return {
          id: sampleId('research change', `${studyCode} ${toStage}`),
          at: sample.time(-Math.max(1, begun - step * 3), step === 0 ? 2 : 9 + step, (index * 7) % 60),
          fromStage: way[step - 1] ?? null,
          toStage,
          reason: step === 0 ? (isReferred ? 'clinician_referral' : 'cohort') : isLast ? reason : undefined,
          by: step === 0 ? (isReferred ? DOCTOR : undefined) : COORDINATOR,
        };
      });
      const isAnswered = !['identified', 'screening'].includes(stage);
      const answered = isAnswered ? questions : stage === 'screening' ? questions.slice(0, index % 3) : [];
      return [
        {
          _id,
          studyId: trial._id,
          facilityId: trial.facilityId,
          patientId: patient._id,
          studyCode,
          stage,
          withdrawn: stage === 'enrolled' && index % 9 === 8,
          source: isReferred ? 'clinician_referral' : 'cohort',
          referredBy: isReferred ? DOCTOR : undefined,
          criteriaVersion: version,
          screenFailReason: reason,
          assignedTo: stage === 'identified' ? undefined : COORDINATOR,
          answers: answered.map(({ id }) => ({
            criterionId: id,
            answer: true,
            by: COORDINATOR,
            at: history.at(-1)!.at,
          })),
          notes: [],
          history,
          createdAt: history[0]!.at,
        } satisfies Partial<StoredCandidate> & Fields,
      ];
    });
  });
}

/** Most were asked when they registered; some of the candidates have said no since they were found. */
export function contacts(sample: Sample): object[] {
  const dice = sample.dice('research contact');
  const stages = new Map(
    sample.rows<StoredCandidate>('ehr/research-candidates').map(each => [each.patientId, each.stage]),
  );
  let considered = 0;
  return sample.rows<Patient>('ehr/patients').flatMap((patient, index) => {
    const stage = stages.get(patient._id);
    const mustAgree = stage && !['identified', 'screening'].includes(stage);
    if (stage && !mustAgree) considered += 1;
    const hasDeclined = stage ? !mustAgree && considered % 6 === 3 : dice.chance(0.1);
    if (!mustAgree && !hasDeclined && dice.chance(0.4)) return [];
    const status = hasDeclined ? 'no' : 'yes';
    return [
      {
        _id: patient._id,
        patientId: patient._id,
        facilityId: patient.facilityId,
        status,
        ...(status === 'yes' && {
          channel: dice.pick(['phone', 'phone', 'sms', 'whatsapp', 'in_person']),
          language: dice.pick(['Tok Pisin', 'English', 'Motu']),
        }),
        source: 'registration',
        recordedAt: withinLife(patient, sample.time(-(index % 200) - 1, 10)),
      },
    ];
  });
}

export function consents(sample: Sample): object[] {
  const trialsById = new Map(sample.rows<StoredTrial>('ehr/research-studies').map(each => [each._id, each]));
  return sample.rows<StoredCandidate>('ehr/research-candidates').flatMap((each, index) => {
    const signed = each.history.find(({ toStage }) => toStage === 'consented');
    const trial = trialsById.get(each.studyId);
    if (!signed || !trial) return [];
    // Whoever signed before the newest form came has signed the former one.
    const form = trial.consentForms.findLast(({ addedAt }) => addedAt <= signed.at) ?? trial.consentForms[0]!;
    const status = each.withdrawn ? 'withdrawn' : 'valid';
    return [
      {
        _id: sampleId('research consent', each.studyCode),
        candidateId: each._id,
        studyId: each.studyId,
        facilityId: each.facilityId,
        consentFormId: form.id,
        language: index % 3 === 0 ? 'English' : 'Tok Pisin',
        items: { participate: true, recordAccess: true, futureContact: true, samples: index % 4 !== 0 },
        signatureMethod: ['paper', 'screen', 'thumbprint'][index % 3],
        ...(index % 3 === 2 && { witnessName: 'Mary Tabua' }),
        documentKey: `research/signed-${each.studyCode}.pdf`,
        consentedAt: signed.at,
        takenBy: COORDINATOR,
        status,
        ...(each.withdrawn && {
          withdrawnAt: sample.time(-3, 11),
          withdrawReason: 'Moved to another province',
        }),
      },
    ];
  });
}

const idOfTrial = (key: string) => sampleId('research trial', key);

export function exports(sample: Sample): object[] {
  if (sample.size === 'none') return [];
  const request = (key: string, days: number, fields: Partial<StoredExport>) => ({
    _id: sampleId('research export', key),
    kind: 'dataset',
    studyId: idOfTrial('ht04'),
    facilityId: harbour._id,
    title: 'Deidentified dataset, PNG-HT-04',
    format: 'csv',
    fieldGroups: ['demographics', 'diagnoses', 'labs', 'medications'],
    population: 'enrolled',
    requestedBy: OFFICER,
    requestedAt: sample.time(-days, 14),
    status: 'pending_approval',
    downloadCount: 0,
    ...fields,
  });
  return [
    request('interim', 1, { purpose: 'Interim analysis for the safety board' }),
    request('baseline', 2, { purpose: 'Baseline table', population: 'consented' }),
    request('first', 30, {
      status: 'approved',
      decidedBy: PI,
      downloadCount: 2,
      purpose: 'First safety report',
    }),
    request('names', 45, {
      status: 'rejected',
      decidedBy: PI,
      decisionNote: 'Ask for the enrolled participants only',
      population: 'consented',
    }),
    request('log', 12, {
      kind: 'screening_log',
      title: 'Screening log, PNG-HT-04',
      status: 'approved',
      requestedBy: COORDINATOR,
      downloadCount: 1,
    }),
  ];
}

export function runs(sample: Sample): object[] {
  const call = callOf(sample);
  return sample
    .rows<StoredTrial>('ehr/research-studies')
    .filter(({ status }) => status !== 'draft')
    .flatMap(trial => {
      const match = countCohort(call, trial.criteriaVersions[0]!.definition, trial._id).matches.length;
      const last = trial.status === 'recruiting' ? 1 : trial.status === 'paused' ? 40 : 70;
      return Array.from({ length: 7 }, (_, index) => ({
        _id: sampleId('research run', `${trial.codePrefix} ${index}`),
        studyId: trial._id,
        facilityId: trial.facilityId,
        at: sample.time(-last - index, 2),
        trigger: 'nightly',
        match: Math.max(0, match - index * 2),
        newCandidates: index === 6 ? 12 : index % 3,
      }));
    });
}

/** The log says what the other rows tell. */
export function events(sample: Sample): object[] {
  const event = (key: string, fields: Omit<StoredEvent, 'facilityId'>) => ({
    _id: sampleId('research event', key),
    facilityId: harbour._id,
    ...fields,
  });
  const moves = sample.rows<StoredCandidate>('ehr/research-candidates').flatMap(each =>
    each.history
      .filter(({ by, fromStage }) => by && fromStage)
      .map(change =>
        event(change.id, {
          at: change.at,
          event: 'stage_changed',
          by: change.by!,
          studyId: each.studyId,
          studyCode: each.studyCode,
          detail: `${change.fromStage} to ${change.toStage}`.replace(/_/g, ' '),
        }),
      ),
  );
  const others = sample.rows<StoredTrial>('ehr/research-studies').flatMap(trial => {
    const [criteria] = trial.criteriaVersions;
    const of = { studyId: trial._id };
    return [
      event(`${trial._id} made`, {
        ...of,
        at: String(trial.createdAt),
        event: 'study_created',
        by: COORDINATOR,
      }),
      event(`${trial._id} saved`, {
        ...of,
        at: criteria!.createdAt,
        event: 'criteria_saved',
        by: COORDINATOR,
        detail: 'Version 1',
      }),
      ...(criteria?.approvedAt
        ? [
            event(`${trial._id} approved`, {
              ...of,
              at: criteria.approvedAt,
              event: 'criteria_approved',
              by: PI,
              detail: 'Version 1',
            }),
          ]
        : []),
    ];
  });
  return [...moves, ...others];
}

/** Both hospitals have signed the agreement; the smaller one answers questions of the whole country, too. */
export const settings = (sample: Sample): object[] =>
  sample.size === 'none'
    ? []
    : [harbour, hilltop].map(({ _id }) => ({
        _id,
        facilityId: _id,
        dataSharingAgreementRef: 'DSA-2026-014',
        answerNationalQueries: true,
      }));
