import type { ClinicalFormDefinition } from '#areas/forms/services/formDefinition';
import type { FormPlacement } from '#areas/forms/services/formPlaces';
import { refuse } from '../kit/answers';
import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import { dayThere } from '../kit/wallClock';
import type { OwnForm } from '../sample/formsOwn';
import { whyNotFor } from './formAudience';
import { formFacts } from './forms';

export interface Entry extends Row {
  patientId: string;
  formCode: string;
  formName: string;
  version: number;
  touchpoint?: string;
  encounterId?: string;
  encounterType?: string;
  departmentId?: string;
  data: Fields;
  submittedAt: string;
  submittedByName: string;
  submittedById: string;
  /** The version that this one corrects. */
  replaces?: string;
  /** Who filled it first, where somebody else has corrected it. */
  filledById?: string;
  current: boolean;
  status: 'recorded' | 'entered_in_error';
  isSigned: boolean;
  signedAt?: string;
  facilityId: string;
}

export const TOUCHPOINTS: Readonly<Record<string, string>> = {
  'ipd.admission': 'Admission',
  'ipd.ward_round': 'Ward round',
  'ipd.nursing': 'Nursing',
  'ipd.discharge': 'Discharge',
  'ed.triage': 'ED triage',
  'ed.assessment': 'ED assessment',
  'department.workspace': 'Department workspace',
};

export const entries = (call: Call) => call.table<Entry>('custom-form-entries');
export const forms = (call: Call) =>
  call
    .table<OwnForm>('custom-forms')
    .by('facilityId', call.facilityId)
    .filter(form => form.status === 'active');

export const versionOf = (form: OwnForm, version: unknown = form.currentVersion): ClinicalFormDefinition =>
  form.versions.find(each => each.version === Number(version)) ?? refuse(404, 'There is no such version');

/** Its name changes with the next version, not while somebody types another one into the draft. */
export const liveNameOf = (form: OwnForm): string => versionOf(form).formName;

/** Offered at all, and to this patient: not where its department has switched it off or was closed. */
export function isOffered(
  place: FormPlacement,
  { patient, stay }: ReturnType<typeof formFacts>,
  departmentId = '',
) {
  const { isActive, suspendedReason, offInDepartments = [], departmentIds = [] } = place;
  return (
    isActive !== false &&
    !suspendedReason &&
    !offInDepartments.includes(departmentId) &&
    (departmentIds.length === 0 || departmentIds.includes(departmentId)) &&
    whyNotFor(place, { ...patient, encounterType: stay?.type }).length === 0
  );
}

/** The entry that stands in the way of another one. */
export function entryInTheWay(
  call: Call,
  counted: readonly Entry[],
  frequency: unknown,
  encounterId: unknown,
  at?: string,
): Entry | undefined {
  if (frequency === 'once_per_patient') return counted[0];
  if (frequency === 'once_per_encounter') return counted.find(entry => entry.encounterId === encounterId);
  const day = dayThere(call, at);
  return frequency === 'once_per_day'
    ? counted.find(entry => dayThere(call, entry.submittedAt) === day)
    : undefined;
}

/** The newest first, without what was corrected or withdrawn. */
export const countedEntries = (call: Call, patientId: string, formCode: string): Entry[] =>
  entries(call)
    .by('patientId', patientId)
    .filter(entry => entry.formCode === formCode && entry.current && entry.status !== 'entered_in_error')
    .sort((a, b) => b.submittedAt.localeCompare(a.submittedAt));

/** What is about to end: a stay, a visit, or an enrolment in a department. */
interface Closing {
  patientId?: string;
  encounterId?: string;
  encounterType?: string;
  departmentId?: string;
}

/** What a discharge looks for, or the end of an enrolment: forms filled once a day are left out. */
export function missingForms(
  call: Call,
  { patientId = '', encounterId, encounterType = 'IPD', departmentId }: Closing,
) {
  const places = encounterType === 'ENROLMENT' ? 'department.' : `${encounterType.toLowerCase()}.`;
  const facts = formFacts(call, patientId, encounterId);
  const where = departmentId ?? facts.stay?.departmentId;
  const missing = forms(call).flatMap(form => {
    const counted = countedEntries(call, patientId, form.formCode);
    // What is filled once per patient can't be filled again at this stay.
    const isFilled = ({ frequency }: FormPlacement) =>
      counted.some(entry => entry.encounterId === encounterId) ||
      entryInTheWay(call, counted, frequency, encounterId) !== undefined;
    const place = form.placements.find(
      each =>
        isOffered(each, facts, where) &&
        // Of a woman whom nobody has asked it is offered, and keeps nobody here.
        (!each.audience?.pregnant || facts.isPregnant) &&
        each.requirement === 'required' &&
        each.frequency !== 'once_per_day' &&
        each.touchpoint.startsWith(places) &&
        each.touchpoint in TOUCHPOINTS &&
        !isFilled(each),
    );
    return place
      ? [
          {
            formCode: form.formCode,
            name: liveNameOf(form),
            touchpoint: place.touchpoint,
            touchpointLabel: TOUCHPOINTS[place.touchpoint],
            workspaceTab: place.workspaceTab,
          },
        ]
      : [];
  });
  // A department may be stricter than its facility, or less strict.
  const own = call.table('department-settings').get(where)?.enforceRequiredForms;
  const everywhere = call.table('custom-form-settings').get(call.facilityId)?.enforceRequiredForms;
  return { missing, enforced: (own ?? everywhere) === true };
}

/** A department may let nothing end before its forms are filled. */
export function needForms(call: Call, closing: Closing): void {
  const { missing, enforced } = missingForms(call, closing);
  if (enforced && missing.length > 0)
    refuse(409, `Fill the required forms first: ${missing.map(({ name }) => name).join(', ')}`, {
      code: 'FORMS_MISSING',
    });
}
