import { looksLikeId, segmentsOf } from '#core/offline/localIds';

/** Their second segment names the collection. The write side has a list of its own, which differs. */
const MODULES = [
  'bed-management',
  'invoicing',
  'dashboard',
  'pharmacy',
  'inpatient',
  'patient-vitals',
  'outpatient',
  'charting',
  'patient-medical-history',
  'laboratory',
  'medications',
  'offline-sync',
  'registry',
];
const OF_PATIENT: Record<string, string> = {
  'treatment-log': 'treatment-logs',
  'next-of-kin': 'next-of-kin',
  children: 'patient-children',
  'external-ids': 'external-ids',
};
/** Words before an identifier that say whose records are meant, not which record. */
const OWNERS = ['patient', 'doctor', 'encounter', 'visit', 'invoice', 'by-invoice', 'lookup', 'facility'];
const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;
const PATIENT_IN_PATH =
  /\/(?:patients?|patient-vitals|growth-patient-vitals)\/([0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12})(?=\/|$)/i;

function ownRule([first, second, third, fourth]: string[]): string | undefined {
  if (first === 'staff' && second === 'leave-requests') return 'leave-requests';
  if (first === 'patients' && third && Object.hasOwn(OF_PATIENT, third)) return OF_PATIENT[third];
  if (first === 'invoicing' && second === 'invoices' && fourth === 'payers') return 'invoice-payers';
  return undefined;
}

/** The local collection that the list at a read address belongs to. */
export function collectionForPath(path: string): string {
  const segments = segmentsOf(path);
  const [first, second] = segments;
  if (!first) return 'unknown';
  return ownRule(segments) ?? (second && MODULES.includes(first) ? second : first);
}

/**
 * Whether an address like "/patients/<id>/notes" holds something else than its collection: merged into it,
 * one patient's notes would take the place of the patients.
 */
export function isListOfAnotherKind(path: string): boolean {
  const segments = segmentsOf(path);
  if (ownRule(segments)) return false;
  return segments.some((segment, place) => place > 0 && place < segments.length - 1 && looksLikeId(segment));
}

/** The identifier in an address that names one record of its collection, and nothing more. */
export function recordInPath(path: string): string | undefined {
  const segments = segmentsOf(path);
  const place = MODULES.includes(segments[0] ?? '') ? 2 : 1;
  const id = segments[place];
  if (segments.length !== place + 1 || !id || OWNERS.includes(segments[place - 1] ?? '')) return undefined;
  return looksLikeId(id) ? decodeURIComponent(id) : undefined;
}

export const isUuid = (text: string): boolean => UUID.test(text);

/** The patient whose data a read asks for, where its query or path tells. */
export function patientOfRead(path: string, params: Record<string, unknown>): string | undefined {
  if (params.patientId) return String(params.patientId);
  return PATIENT_IN_PATH.exec(path.split('?')[0] ?? '')?.[1];
}

/** The identifier behind one of these words in a path, in lower case. */
export function idBehind(path: string, words: readonly string[]): string | undefined {
  const segments = segmentsOf(path.toLowerCase());
  const place = segments.findIndex((segment, at) => words.includes(segment) && at < segments.length - 1);
  return place < 0 ? undefined : decodeURIComponent(segments[place + 1] ?? '');
}
