import { compareDrafts, placementKey } from '#areas/forms/services/draftChanges';
import { checkDraft, isError, type LintIssue } from '#areas/forms/services/draftCheck';
import { codeFrom, freeCode } from '#areas/forms/services/draftCodes';
import { draftToDefinition } from '#areas/forms/services/draftDefinition';
import { CORE_BLOCK } from '#areas/forms/services/formBlocks';
import type { ClinicalFormDefinition, FormField } from '#areas/forms/services/formDefinition';
import { normalizeDraft } from '#areas/forms/services/formDraft';
import type { FormDraft, FormPlacement } from '#areas/forms/services/formPlaces';
import { accountName, isAdmin, roleName } from '../kit/accounts';
import { refuse } from '../kit/answers';
import type { Call } from '../kit/routes';
import type { Fields, Row, Table } from '../kit/table';
import { yearsFromToday } from '../kit/wallClock';
import { standardBlocks, touchpoints } from '../sample/formsNational';
import type { OwnForm } from '../sample/formsOwn';
import type { Department } from '../sample/places';
import { blockHintsOf, formLimitsOf, standardBlocksOf } from './formGovernance';
import { LIBRARY, libraryTemplates } from './formLibrary';
import { notify } from './notifications';

/** The forms of the facility that asks, or the templates of the library. */
export const formsTable = (call: Call): Table<OwnForm> =>
  call.table<OwnForm>(call.facilityId === LIBRARY ? 'ehr:library-forms' : 'ehr:custom-forms');

/** A request to publish a form, with the draft as it was sent. */
export interface Approval extends Row {
  formId: string;
  facilityId: string;
  draft: FormDraft;
  draftRevision: number;
  status: 'pending' | 'approved' | 'rejected' | 'withdrawn';
  routedTo: 'super_admin' | 'facility_admin';
  requestedById: string;
  requestedByName: string;
  requestedAt: string;
  changeNote?: string;
  comment?: string;
  decidedByName?: string;
  decidedAt?: string;
  resultingVersion?: number;
}
export const approvalsTable = (call: Call): Table<Approval> =>
  call.table<Approval>('ehr:custom-form-approvals');

const pendingApprovalOf = (call: Call, formId: string): Approval | undefined =>
  approvalsTable(call)
    .by('formId', formId)
    .find(({ status }) => status === 'pending');

export const isSuperAdmin = ({ user }: Pick<Call, 'user'>): boolean =>
  user.roles.some(role => ['super admin', 'platform admin'].includes(roleName(role)));

/** A department's own forms are decided on by every administrator. */
export const mayDecide = (call: Call, { routedTo }: Approval): boolean =>
  isSuperAdmin(call) || (routedTo === 'facility_admin' && isAdmin(call.user));

/** Whoever approved it later would put the form live as it was. */
export function withdrawPending(call: Call, formId: string): void {
  const waiting = pendingApprovalOf(call, formId);
  if (waiting) approvalsTable(call).update(waiting._id, { status: 'withdrawn' });
}

export const MOST_OF_A_DEPARTMENT = 10;

/** Refuses one more live form where there are as many as there may be. */
export function needRoom(call: Call, { status, departmentId }: OwnForm): void {
  if (status === 'active') return;
  const active = formsTable(call)
    .by('facilityId', call.facilityId)
    .filter(form => form.status === 'active');
  const own = active.filter(form => departmentId && form.departmentId === departmentId);
  const [whose, count] =
    own.length >= MOST_OF_A_DEPARTMENT ? ['The department', own.length] : ['Your facility', active.length];
  if (own.length >= MOST_OF_A_DEPARTMENT || active.length >= formLimitsOf(call).applies.maxActiveForms)
    refuse(422, `${whose} has ${count} live forms, which is the most it may have. Retire one first.`);
}

const isBuilt = ({ code, binding }: FormField) => binding?.kind !== 'derived' && !code.startsWith('std_');
const plain = ({ binding: _, required, ...field }: FormField): FormField => ({
  ...field,
  ...(required && { required }),
});

const withoutNames = ({
  placementId: _,
  isActive: __,
  suspendedReason: ___,
  offInDepartments: ____,
  ...place
}: FormPlacement): FormPlacement => place;

/** Where departments have switched a form off, it stays off in its next version; one that is required is off nowhere. */
const offIn = (place: FormPlacement, before?: FormPlacement) =>
  place.requirement !== 'required' && place.departmentIds?.length ? before?.offInDepartments : undefined;

/** What the live version was built from. */
export function liveDraftOf(form: OwnForm): FormDraft | undefined {
  const live = form.versions.find(({ version }) => version === form.currentVersion);
  if (!live) return undefined;
  if (form.liveDraft) return form.liveDraft;
  return normalizeDraft({
    sections: live.sections.filter(({ key }) => !key.startsWith('std_') && key !== 'patient_identification'),
    fields: live.fields.filter(isBuilt).map(plain),
    placements: form.placements.map(withoutNames),
    restrictedToDepartment: Boolean(form.restrictedToDepartment),
    requestTo: form.requestTo,
  });
}

export const draftOf = (form: OwnForm): FormDraft =>
  form.draft ?? liveDraftOf(form) ?? { sections: [], fields: [], placements: [] };

/** A question with the choices and columns that it had before and has lost since. */
function withFormer(field: FormField, before: FormField | undefined): FormField {
  const { options = [], columns = [] } = field;
  const values = new Set(options.map(({ value }) => value));
  const codes = new Set(columns.map(({ code }) => code));
  const goneOptions = (before?.options ?? []).filter(({ value }) => !values.has(value));
  const goneColumns = (before?.columns ?? []).filter(({ code }) => !codes.has(code));
  const known = new Map(before?.columns?.map(column => [column.code, column]));
  const allColumns = [...columns.map(column => withFormer(column, known.get(column.code))), ...goneColumns];
  return {
    ...field,
    ...(goneOptions.length > 0 && { options: [...options, ...goneOptions] }),
    ...(allColumns.length > 0 && { columns: allColumns }),
  };
}

/** Every question that was ever published, as it was last, with all the choices and columns that it ever had. */
export function publishedFieldsOf({ versions }: Pick<OwnForm, 'versions'>): FormField[] {
  const found = new Map<string, FormField>();
  for (const { fields } of versions)
    for (const field of fields.filter(isBuilt).map(plain))
      found.set(field.code, withFormer(field, found.get(field.code)));
  return [...found.values()];
}

export const departmentsHere = (call: Call) =>
  call
    .table<Department>('ehr:departments')
    .by('facilityId', call.facilityId)
    .map(({ _id, name, state, status }) => ({
      id: _id,
      name,
      live: status !== 'inactive' && !['disabled', 'locked_off'].includes(String(state)),
    }));

export const lintDraft = (call: Call, draft: FormDraft, form?: OwnForm): LintIssue[] =>
  checkDraft(draft, {
    publishedFields: form ? publishedFieldsOf(form) : [],
    touchpoints,
    departmentIds: new Set(departmentsHere(call).flatMap(({ id, live }) => (live ? [id] : []))),
    blocks: standardBlocksOf(call),
    blockHints: blockHintsOf(call),
    maxFields: formLimitsOf(call).applies.maxFieldsPerForm,
  });

export const definitionOf = (
  form: Pick<OwnForm, 'formCode' | 'name'>,
  draft: FormDraft,
  version: number,
): ClinicalFormDefinition =>
  draftToDefinition(draft, {
    formCode: form.formCode,
    name: form.name,
    version,
    coreBlock: standardBlocks.find(({ code }) => code === CORE_BLOCK),
    blocks: standardBlocks,
  });

/** Makes a draft the live version; refused while something speaks against it. */
export function publish(call: Call, form: OwnForm, draft: FormDraft, changeNote?: string): OwnForm {
  const issues = lintDraft(call, draft, form);
  if (issues.some(isError))
    refuse(422, 'This draft has faults that must be mended first', { code: 'DRAFT_INVALID', issues });
  needRoom(call, form);
  const version = (form.currentVersion ?? 0) + 1;
  const known = new Map(form.placements.map(place => [placementKey(place), place]));
  const published = formsTable(call).update(form._id, {
    status: 'active',
    currentVersion: version,
    versions: [...form.versions, definitionOf(form, draft, version)],
    placements: draft.placements.map((place, index) => ({
      ...place,
      placementId: known.get(placementKey(place))?.placementId ?? `${form._id}-${version}-${index + 1}`,
      isActive: true,
      offInDepartments: offIn(place, known.get(placementKey(place))),
    })),
    ...(form.currentVersion && {
      formerPlacements: { ...form.formerPlacements, [form.currentVersion]: form.placements },
    }),
    draft,
    liveDraft: draft,
    // Whoever has copied the version before sees what has changed.
    ...(call.facilityId === LIBRARY && { formerLiveDraft: liveDraftOf(form) }),
    restrictedToDepartment: draft.restrictedToDepartment && draft.placements[0]?.departmentIds?.[0],
    requestTo: draft.requestTo,
    reviewDueAt: yearsFromToday(call, 1),
    changeNotes: [...(form.changeNotes ?? []), { version, changeNote, by: accountName(call.user) }],
    updatedAt: new Date().toISOString(),
  });
  const requests = call.table<Row & { status: string; requestedBy: string; departmentId: string }>(
    'ehr:custom-form-requests',
  );
  for (const { _id, status, requestedBy, departmentId } of requests.by('formId', form._id)) {
    if (status !== 'in_progress') continue;
    requests.update(_id, { status: 'published' });
    const message = 'The form that you asked for can be filled in now.';
    notify(call, requestedBy, {
      title: `“${form.name}” is live`,
      message,
      type: 'administrative',
      data: { subtype: 'form', departmentId },
    });
  }
  return published;
}

export interface NewOwnForm {
  name: string;
  category?: string;
  description?: string;
  draft?: FormDraft;
  departmentId?: string;
  libraryTemplateId?: string;
  libraryVersion?: number;
}

export function createForm(call: Call, { draft, ...fields }: NewOwnForm): OwnForm {
  const taken = new Set(
    formsTable(call)
      .all()
      .map(({ formCode }) => formCode),
  );
  const lower = new Set([...taken].map(code => code.toLowerCase()));
  const formCode = freeCode(`cf_${codeFrom(fields.name)}`.slice(0, 40), lower).toUpperCase();
  return formsTable(call).add({
    category: 'general',
    ...fields,
    formCode,
    status: 'draft',
    versions: [],
    placements: [],
    draft: draft ?? { sections: [], fields: [], placements: [] },
    draftRevision: 1,
    ...savedBy(call),
    facilityId: call.facilityId,
    updatedAt: new Date().toISOString(),
  });
}

export const savedBy = ({ user }: Call) => ({
  draftSavedAt: new Date().toISOString(),
  draftSavedByName: accountName(user),
  draftSavedById: user._id,
});

const departmentName = (call: Call, id: string | undefined) =>
  id ? call.table<Department>('ehr:departments').get(id)?.name : undefined;

function reviewState({ status, reviewDueAt }: OwnForm): string | undefined {
  if (status !== 'active' || !reviewDueAt) return undefined;
  const days = (Date.parse(reviewDueAt) - Date.now()) / 86_400_000;
  if (days < 0) return 'overdue';
  return days < 30 ? 'due_soon' : undefined;
}

/** Whoever fills it in reads the name of the live version. */
const isRenamed = ({ name, versions, currentVersion }: OwnForm): boolean =>
  versions.some(({ version, formName }) => version === currentVersion && formName !== name);

/** A form as the lists of its builders show it. */
export function shownForm(call: Call, form: OwnForm): Fields {
  const live = liveDraftOf(form);
  const pending = pendingApprovalOf(call, form._id);
  const quarter = new Date(Date.now() - 90 * 86_400_000).toISOString();
  const entries = call.table<Row & { submittedAt: string }>('ehr:custom-form-entries');
  const isUsed = () =>
    entries.by('formCode', form.formCode).some(({ submittedAt = '' }) => submittedAt > quarter);
  return {
    _id: form._id,
    id: form._id,
    name: form.name,
    description: form.description,
    category: form.category,
    formCode: form.formCode,
    status: form.status,
    currentVersion: form.currentVersion || undefined,
    placements: form.status === 'draft' ? draftOf(form).placements : form.placements,
    updatedAt: form.draftSavedAt ?? form.updatedAt,
    pendingApproval: pending && {
      id: pending._id,
      outdated: pending.draftRevision !== (form.draftRevision ?? 1),
    },
    hasUnpublishedChanges: Boolean(
      live && (isRenamed(form) || (form.draft && !compareDrafts(live, form.draft).identical)),
    ),
    departmentName: departmentName(call, form.departmentId),
    reviewState: reviewState(form),
    reviewDueAt: form.reviewDueAt,
    ownerUserId: form.ownerUserId,
    ownerName: form.ownerName,
    unused: form.status === 'active' && form.updatedAt < quarter && !isUsed(),
  };
}

/** A form as its editor needs it. */
export function openedForm(call: Call, form: OwnForm): Fields {
  const live = liveDraftOf(form);
  const template = libraryTemplates(call).find(({ _id }) => _id === form.libraryTemplateId);
  const isOlder = template && template.version > (form.libraryVersion ?? 1);
  return {
    ...shownForm(call, form),
    draft: draftOf(form),
    draftRevision: form.draftRevision ?? 1,
    draftSavedAt: form.draftSavedAt ?? form.updatedAt,
    draftSavedByName: form.draftSavedByName,
    draftSavedById: form.draftSavedById,
    liveFields: live?.fields ?? [],
    livePlacements: live?.placements ?? [],
    publishedFields: publishedFieldsOf(form),
    libraryUpdateVersion: isOlder ? template.version : undefined,
  };
}
