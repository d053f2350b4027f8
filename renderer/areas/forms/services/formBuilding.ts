import { expectRecord, type Fields, inside, isRecord, listOf } from '#core/kit/answers';
import { code, flag, many, number, type RecordBy, recordReader, reference, text } from '#core/kit/records';
import type { FormDiff } from './draftChanges';
import type { LintIssue } from './draftCheck';
import type { BuilderTouchpoint } from './draftPlaces';
import type { BlockHints, StandardBlockTemplate } from './formBlocks';
import type { ClinicalFormContext, ClinicalFormDefinition, FormField } from './formDefinition';
import { normalizeDraft } from './formDraft';
import type { FormPlacement } from './formPlaces';

/** What the builder may use at this facility, or in one department. */
export interface FormBuilderMeta {
  /** Of a department that builds for itself. */
  scope?: {
    departmentId: string;
    departmentName?: string;
    departmentForms?: number;
    maxDepartmentForms?: number;
  };
  touchpoints: readonly BuilderTouchpoint[];
  departments: readonly { id: string; name: string; live: boolean }[];
  /** Who may fill in forms. */
  roles: readonly string[];
  fieldTypes: readonly { type: string; allowed: boolean; reason?: string }[];
  capabilities: { conditions: boolean; advancedConditions: boolean; prefill: boolean };
  prefillSources: readonly string[];
  standardBlocks: readonly StandardBlockTemplate[];
  blockTemplates: Readonly<Record<string, BlockHints>>;
  /** Made-up patients for the preview. */
  samples: readonly { key: string; label: string }[];
  you: { publishNeedsApproval: boolean; isSuperAdmin: boolean; roles: readonly string[] };
  facility: { legacy?: boolean; levelLabel?: string; canonicalTier?: number };
  /** How many forms are live. */
  activeForms?: number;
  maxFieldsPerForm?: number;
}

export function builderMetaOf(answer: unknown): FormBuilderMeta {
  const meta = expectRecord(answer);
  const list = <Row>(name: string) => listOf<Row>(meta[name]);
  const { capabilities, you } = { capabilities: inside(meta.capabilities), you: inside(meta.you) };
  return {
    ...(isRecord(meta.scope) && { scope: meta.scope as unknown as FormBuilderMeta['scope'] }),
    touchpoints: list<BuilderTouchpoint>('touchpoints').map(point => ({
      ...point,
      defaultRoles: listOf(point.defaultRoles),
      onScreen: point.onScreen !== false,
    })),
    departments: list('departments'),
    roles: list('roles'),
    fieldTypes: list('fieldTypes'),
    capabilities: {
      conditions: capabilities.conditions === true,
      advancedConditions: capabilities.advancedConditions === true,
      prefill: capabilities.prefill === true,
    },
    prefillSources: list('prefillSources'),
    standardBlocks: list<StandardBlockTemplate>('standardBlocks').map(block => ({
      ...block,
      feeds: listOf(block.feeds),
      sections: listOf(block.sections),
      fields: listOf(block.fields),
      requiredMembers: listOf(block.requiredMembers),
      optionalMembers: listOf(block.optionalMembers),
    })),
    blockTemplates: inside(meta.blockTemplates) as Record<string, BlockHints>,
    samples: list('samples'),
    you: {
      publishNeedsApproval: you.publishNeedsApproval === true,
      isSuperAdmin: you.isSuperAdmin === true,
      roles: listOf(you.roles),
    },
    facility: inside(meta.facility),
    activeForms: number('activeForms')(meta),
    maxFieldsPerForm: number('maxFieldsPerForm')(meta),
  };
}

/** The label of a point of care; its code where the facility has no word for it. */
export const pointLabel = ({ touchpoints }: Pick<FormBuilderMeta, 'touchpoints'>, wanted: string): string =>
  touchpoints.find(point => point.code === wanted)?.label ?? wanted;

const placements = ({ placements: given }: Fields) => listOf<FormPlacement>(given).filter(isRecord);

const known = {
  name: text('name'),
  description: text('description'),
  category: code('category'),
  formCode: text('formCode'),
  /** "draft" until it is first published. */
  status: code('status'),
  currentVersion: number('currentVersion'),
  updatedAt: text('updatedAt'),
  /** A request to publish it, which waits for a decision. */
  pendingApprovalId: reference('pendingApproval', 'pendingApprovalId'),
  /** The draft was edited since: it has to be sent again. */
  isApprovalOutdated: flag('pendingApproval.outdated'),
  hasUnpublishedChanges: flag('hasUnpublishedChanges'),
  /** The department that has built it for itself. */
  departmentName: text('departmentName'),
};

/** A form in the lists of its builders. */
export const customForm = recordReader(
  'form',
  {
    ...known,
    placements,
    /** "due_soon" or "overdue" once somebody has to look whether it is still right. */
    reviewState: code('reviewState'),
    reviewDueAt: text('reviewDueAt'),
    ownerName: text('ownerName'),
    ownerUserId: reference('ownerUserId', 'owner'),
    /** Nobody has filled it in for 90 days. */
    unused: flag('unused'),
  },
  'items',
);
export type CustomFormSummary = RecordBy<typeof customForm>;

export const isReviewDue = ({ reviewState }: Pick<CustomFormSummary, 'reviewState'>): boolean =>
  reviewState === 'overdue' || reviewState === 'due_soon';

const fieldsIn = (name: string) => (record: Fields) => listOf<FormField>(record[name]).filter(isRecord);

/** A form as it is edited. */
export const builtForm = recordReader('form', {
  ...known,
  draftRevision: (record: Fields) => number('draftRevision')(record) ?? 0,
  draft: (record: Fields) => normalizeDraft(record.draft),
  draftSavedAt: text('draftSavedAt'),
  draftSavedByName: text('draftSavedByName'),
  draftSavedById: reference('draftSavedById'),
  /** The questions of the version that is filled in now. */
  liveFields: fieldsIn('liveFields'),
  /** Those of every version that was ever live, with all choices that they had. */
  publishedFields: fieldsIn('publishedFields'),
  /** What the draft was when it was last published. */
  livePlacements: ({ livePlacements: given }: Fields) => listOf<FormPlacement>(given).filter(isRecord),
  /** The newer version of the template that it was copied from. */
  libraryUpdateVersion: number('libraryUpdateVersion'),
});
export type BuiltForm = RecordBy<typeof builtForm>;

export const lintOf = (answer: unknown): { issues: LintIssue[] } => ({
  issues: listOf<LintIssue>(expectRecord(answer).issues),
});

/** What came of a request to publish: live at once, or sent to somebody who decides. */
export const published = recordReader('form', {
  status: code('status'),
  version: number('version', 'currentVersion'),
  approvalId: reference('approval', 'approvalId'),
});
export type Published = RecordBy<typeof published>;

export const diffOf = (answer: unknown): FormDiff => {
  const { fields, sections, placements: places, ...diff } = expectRecord(answer);
  const lists = (part: unknown, ...names: string[]) =>
    Object.fromEntries(names.map(name => [name, listOf(inside(part)[name])]));
  return {
    ...diff,
    identical: diff.identical === true,
    fields: lists(fields, 'added', 'removed', 'changed'),
    sections: lists(sections, 'added', 'removed', 'renamed'),
    placements: lists(places, 'added', 'changed', 'removed'),
  } as unknown as FormDiff;
};

/** What the preview knows of its patient, and at which places they would see the form. */
export interface PreviewFacts {
  context?: ClinicalFormContext;
  audience: readonly { label: string; matches: boolean; reasons: readonly string[] }[];
}
export function previewFactsOf(answer: unknown): PreviewFacts {
  const { context, audience } = expectRecord(answer);
  return {
    context: isRecord(context) ? context : undefined,
    audience: listOf<PreviewFacts['audience'][number]>(audience).map(place => ({
      ...place,
      reasons: listOf(place.reasons),
    })),
  };
}

/** What the server makes of test answers. */
export interface PreviewCheck {
  issues: readonly { message: string }[];
  computed: Readonly<Record<string, unknown>>;
  bands: Readonly<Record<string, string | null>>;
}
export function previewCheckOf(answer: unknown): PreviewCheck {
  const { issues, computed, bands } = expectRecord(answer);
  return {
    issues: listOf(issues),
    computed: inside(computed),
    bands: inside(bands) as PreviewCheck['bands'],
  };
}

export const previewPatient = recordReader('patient', {
  fullName: text('fullName', 'name'),
  hospitalNumber: text('hospitalNumber', 'mrn'),
  gender: text('gender'),
  dateOfBirth: text('dateOfBirth'),
});
export type PreviewPatient = RecordBy<typeof previewPatient>;

/** A form that somebody asked to publish, as it was sent. */
const approvalRequest = recordReader('approval', {
  status: code('status'),
  /** "facility_admin" where the administrators decide it; else the Super Admin alone. */
  routedTo: code('routedTo'),
  requestedByName: text('requestedByName'),
  requestedAt: text('requestedAt'),
  decidedByName: text('decidedByName'),
  decidedAt: text('decidedAt'),
  changeNote: text('changeNote'),
  comment: text('comment'),
  /** The draft was edited since. */
  outdated: flag('outdated'),
  resultingVersion: number('resultingVersion'),
});
export type FormApprovalRequest = RecordBy<typeof approvalRequest>;

export function approvalReviewOf(answer: unknown) {
  const review = expectRecord(answer);
  return {
    approval: approvalRequest.one(expectRecord(review.approval)),
    form: customForm.one(expectRecord(review.form)),
    definition: expectRecord<ClinicalFormDefinition>(review.definition),
    diff: isRecord(review.diff) ? diffOf(review.diff) : undefined,
    lint: { issues: listOf<LintIssue>(inside(review.lint).issues) },
    draft: normalizeDraft(review.draft),
    liveFields: listOf<FormField>(review.liveFields),
    livePlacements: listOf<FormPlacement>(review.livePlacements),
  };
}
export type FormApprovalReview = ReturnType<typeof approvalReviewOf>;

/** A department that was closed, with its forms that wait for a decision. */
const windDown = recordReader('department', {
  departmentId: reference('departmentId'),
  departmentName: text('departmentName'),
  /** "deleted", or switched off. */
  why: code('why'),
  forms: many(
    recordReader('form', {
      customFormId: reference('customFormId'),
      formName: text('formName'),
      formCode: text('formCode'),
      ownedByDepartment: flag('ownedByDepartment'),
      restricted: flag('restricted'),
      action: code('action'),
      toDepartmentName: text('toDepartmentName'),
      decidedByName: text('decidedByName'),
      canMakeFacilityWide: flag('canMakeFacilityWide'),
      canLeave: flag('canLeave'),
    }),
    'forms',
  ),
});
export type DepartmentWindDown = RecordBy<typeof windDown>;
export const windDownsOf = (answer: unknown): DepartmentWindDown[] => windDown.list(answer);
