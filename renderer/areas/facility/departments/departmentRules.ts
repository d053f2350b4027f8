/*
 * Turns department records into what the administration screens show and send. Templates go to a
 * form of plain text and back to a request body; policy edits are gathered in a map from cell key
 * to value, which policyCells later takes apart into entries. The remaining functions word the
 * outcome of a reconcile run, the usage of one facility and the decision on a request. Nothing
 * here keeps state or calls a service, so callers hold the pending map and the form themselves.
 */
import type {
  DepartmentPolicy,
  DepartmentReconcileResult,
  DepartmentRequestDecision,
  DepartmentTemplate,
  FacilityDepartmentsView,
} from '#core/access/policyRecords';
import { typedList } from '#core/kit/words';
import { plural } from '../levels/levelRules';

export const REASON_MISSING = 'A reason is required (at least 3 characters).';

/** The trimmed reason of a change, or the sentence that it is missing. */
export function neededReason(typed: string, missing = REASON_MISSING): string {
  const reason = typed.trim();
  // Counted after trimming: " ab " has two characters left and throws, and the text of the error
  // is what the caller passed as missing.
  if (reason.length < 3) throw new Error(missing);
  return reason;
}

// --- templates ---

export interface TemplateForm {
  /**
   * The code is part of the form but not of templateBody, as are clinic, hospital and reason; a
   * caller that needs them has to send them itself.
   */
  code: string;
  name: string;
  category: string;
  careSetting: string;
  type: string;
  /**
   * Lists are held as one comma-separated text while they are edited; typedList splits them again
   * for sending.
   */
  dependsOnFeatures: string;
  defaultIntakeForms: string;
  specialtyModule: string;
  registrationPrefix: string;
  isSupport: boolean;
  clinic: string;
  hospital: string;
  reason: string;
}

export const NEW_TEMPLATE: TemplateForm = {
  code: '',
  name: '',
  category: '',
  careSetting: 'Outpatient',
  type: 'Clinical',
  dependsOnFeatures: '',
  defaultIntakeForms: '',
  specialtyModule: 'generic',
  registrationPrefix: '',
  isSupport: false,
  clinic: '-------',
  hospital: '-------',
  reason: '',
};

/**
 * Starts from NEW_TEMPLATE because a template supplies no clinic, hospital or reason: those three
 * keep their initial values even when an existing template is edited.
 */
export const templateForm = (template: DepartmentTemplate): TemplateForm => ({
  ...NEW_TEMPLATE,
  code: template.code,
  name: template.name,
  category: template.category,
  careSetting: template.careSetting,
  type: template.type || 'Clinical',
  dependsOnFeatures: template.dependsOnFeatures.join(', '),
  defaultIntakeForms: template.defaultIntakeForms.join(', '),
  specialtyModule: template.specialtyModule,
  registrationPrefix: template.registrationPrefix,
  isSupport: template.isSupport,
});

/** What is sent of a template; an empty prefix never is. */
export const templateBody = (form: TemplateForm) => ({
  name: form.name.trim(),
  category: form.category.trim(),
  careSetting: form.careSetting,
  type: form.type,
  dependsOnFeatures: typedList(form.dependsOnFeatures),
  defaultIntakeForms: typedList(form.defaultIntakeForms),
  specialtyModule: form.specialtyModule.trim(),
  isSupport: form.isSupport,
  ...(form.registrationPrefix.trim() && { registrationPrefix: form.registrationPrefix.trim() }),
});

// --- policy ---

/** A tier, or a level of one scheme with the tier that it counts as. */
export interface PolicyColumn {
  /**
   * The number that is looked up and sent: a level value under a scheme, a canonical tier without
   * one.
   */
  key: number;
  title: string;
  hint: string;
  tier: number;
}

interface Chosen {
  organizationType: string;
  /** Empty for the defaults of all countries. */
  scheme: string;
}

/**
 * The scheme decides which policy is asked, and key is read accordingly. At a level an empty
 * string can come back, meaning that no override is set there.
 */
export const savedCell = (
  policy: DepartmentPolicy,
  { scheme }: Chosen,
  template: string,
  { key }: PolicyColumn,
) => (scheme ? policy.atLevel(scheme, template, key) : policy.atTier(template, key));

/** Changes by template and column; one that is set back to what is saved is none. */
export function withCell(
  pending: ReadonlyMap<string, string>,
  cell: string,
  { value, saved }: { value: string; saved: string },
): ReadonlyMap<string, string> {
  // A copy is changed and the given map stays as it was, so a holder that compares references
  // notices the change.
  const next = new Map(pending);
  // With "optional" saved, choosing "" stores "" as a change, and choosing "optional" again
  // deletes it. The size of the map is therefore the number of real changes.
  if (value === saved) next.delete(cell);
  else next.set(cell, value);
  return next;
}

/**
 * policyCells relies on this form: the column is a number and has no space, so the last space is
 * always the separator, whatever the template code contains.
 */
export const cellKey = (template: string, column: number): string => `${template} ${column}`;

export const policyCells = (pending: ReadonlyMap<string, string>, { organizationType, scheme }: Chosen) =>
  [...pending].map(([cell, value]) => {
    // "SPORTS MED 3" is cut at its last space into "SPORTS MED" and 3; cutting at the first would
    // give "SPORTS" and NaN.
    const at = cell.lastIndexOf(' ');
    const [templateCode, number] = [cell.slice(0, at), Number(cell.slice(at + 1))];
    // At a level an empty value becomes null, which takes the override away. A tier has nothing
    // beneath it to follow, so its value is sent as it stands.
    return scheme
      ? { templateCode, levelValue: number, organizationType, availability: value || null }
      : { templateCode, canonicalTier: number, organizationType, availability: value };
  });

// --- reconcile ---

export function reconcileLine(result: DepartmentReconcileResult): string {
  const { facilities, created, linked, stateChanges, conflicts, failures } = result;
  // Conflicts and failures are mentioned only above zero; otherwise their part is false and is
  // filtered out before joining. The counts of created, linked and changed are told even when they
  // are 0.
  return [
    `${facilities} ${plural(facilities, 'facility', 'facilities')}: ${created} to create, ${linked} to link, `,
    `${stateChanges} state ${plural(stateChanges, 'change')}`,
    conflicts > 0 && `, ${conflicts} conflict(s)`,
    failures > 0 && `, ${failures} failure(s)`,
    '.',
  ]
    .filter(Boolean)
    .join('');
}

// --- one facility ---

/** "4 clinical departments running of 6 allowed (raised by a Platform Admin)." */
export function runningLine({ usedDepartments: used, allowed, ownLimit }: FacilityDepartmentsView): string {
  // Compared with undefined and not by truthiness, so a facility with 0 departments running still
  // gets its count.
  const count =
    used === undefined ? 'Clinical departments' : `${used} clinical ${plural(used, 'department')}`;
  const of = allowed === undefined ? '' : ` of ${allowed} allowed`;
  // That an ownLimit is present at all is what adds the remark; its value is not compared with
  // allowed.
  return `${count} running${of}${ownLimit === undefined ? '' : ' (raised by a Platform Admin)'}.`;
}

// --- requests ---

/** An approval that switches nothing on yet says what is missing. */
export function decisionText(isApproved: boolean, decision: DepartmentRequestDecision): string {
  if (!isApproved) return 'Request rejected.';
  const { kind, switchedOn, blockedBy, limitReached } = decision;
  // The remaining cases speak of a department, so an approved request of another kind stops at the
  // short sentence.
  if (kind !== 'department') return 'Request approved.';
  if (switchedOn) return 'Request approved. The department is now switched on.';
  // Missing features are told before the limit: if both hold, only the features are named, since
  // this returns first.
  if (blockedBy.length > 0)
    return `Request approved. It still needs ${blockedBy.join(', ')} — approve again with “also grant the features”, or grant them under Requests → Feature requests.`;
  return limitReached
    ? 'Request approved. The clinic is at its department limit, so it stays off until the facility makes room.'
    : 'Request approved.';
}
