import type { Candidate, ConsentForm } from '../services/researchRecords';
import { CONSENT_CHECKLIST } from '../services/researchRules';
import type { ConsentDraft } from '../services/researchService';

/** What a participant is asked beside the two agreements without which there is no consent. */
const USUAL_ITEMS = [
  { key: 'samples', label: 'Blood samples stored for future research' },
  { key: 'futureContact', label: 'Contact about other studies in future' },
] as const;

export const REQUIRED_ITEMS = [
  { key: 'participate', label: 'Take part in the study as described' },
  { key: 'recordAccess', label: 'Study team may read relevant parts of the medical record' },
] as const;

/** The free agreements of a form; one that it repeats is asked once. */
export const freeItems = (form: ConsentForm | undefined) => [
  ...USUAL_ITEMS,
  ...(form?.optionalItems ?? []).filter(({ key }) => USUAL_ITEMS.every(usual => usual.key !== key)),
];

export interface ConsentEntry {
  language: string;
  checks: Readonly<Record<string, boolean>>;
  /** True, false, or nothing where the participant was not asked. */
  items: Readonly<Record<string, boolean | null>>;
  method: ConsentDraft['signatureMethod'];
  isSigned: boolean;
  file: File | null;
  witness: string;
}

/** A consent can be taken once somebody was contacted, and again after a new form has come. */
export const canSign = ({ stage, withdrawn, needsNewVersion }: Candidate): boolean =>
  !withdrawn && (stage === 'contacted' || needsNewVersion);

/** What is missing before a consent can be saved; nothing when all is there. */
export function missingIn(entry: ConsentEntry, form: ConsentForm | undefined): string | undefined {
  if (!form) return 'This trial has no approved consent form yet.';
  if (!entry.language) return 'Choose the language of the form.';
  if (!CONSENT_CHECKLIST.every(({ key }) => entry.checks[key]))
    return 'Confirm every point of the checklist.';
  if (!REQUIRED_ITEMS.every(({ key }) => entry.items[key])) return 'Both required agreements need a yes.';
  if (entry.method === 'screen') return entry.isSigned ? undefined : "Capture the participant's signature";
  if (!entry.file) return 'Choose the photo or scan of the form.';
  return entry.method === 'thumbprint' && !entry.witness.trim() ? 'Name the witness.' : undefined;
}

/** The consent as it is sent; what nobody answered is left out. */
export function consentBody(entry: ConsentEntry, form: ConsentForm, documentKey: string): ConsentDraft {
  const answered = Object.entries(entry.items).filter(
    (item): item is [string, boolean] => typeof item[1] === 'boolean',
  );
  return {
    consentFormId: form._id,
    language: entry.language,
    checks: Object.fromEntries(CONSENT_CHECKLIST.map(({ key }) => [key, true as const])),
    items: Object.fromEntries(answered),
    signatureMethod: entry.method,
    documentKey,
    ...(entry.method === 'thumbprint' && { witnessName: entry.witness.trim() }),
  };
}
