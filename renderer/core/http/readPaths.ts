import { looksLikeId, MODULES, segmentsOf } from '#core/offline/localIds';

const OF_PATIENT: Record<string, string> = {
  'treatment-log': 'treatment-logs',
  'next-of-kin': 'next-of-kin',
  children: 'patient-children',
  'external-ids': 'external-ids',
};
/** Words before an identifier that say whose records are meant, not which record. */
const OWNERS = [
  'patient',
  'patients',
  'doctor',
  'encounter',
  'encounters',
  'visit',
  'invoice',
  'by-invoice',
  'lookup',
  'facility',
];
/** Words behind a collection that name no other one. */
const VIEWS = ['all', 'search'];
const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;
const PATIENT_IN_PATH =
  /\/(?:patients?|patient-vitals|growth-patient-vitals)\/([0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12})(?=\/|$)/i;

function ownRule([first, second, third, fourth]: string[]): string | undefined {
  if (first === 'staff' && second === 'leave-requests') return 'leave-requests';
  if (first === 'patients' && third && Object.hasOwn(OF_PATIENT, third)) return OF_PATIENT[third];
  if (first === 'invoicing' && second === 'invoices' && fourth === 'payers') return 'invoice-payers';
  return undefined;
}

/** How many words at the beginning of an address say what its records are. */
const lengthOfName = ([first = '']: readonly string[]) => (MODULES.includes(first) ? 2 : 1);

/** The local collection that the list at a read address belongs to. */
export function collectionForPath(path: string): string {
  const segments = segmentsOf(path);
  const [first, second] = segments;
  if (!first) return 'unknown';
  return ownRule(segments) ?? (second && MODULES.includes(first) ? second : first);
}

/**
 * Whether an address tells what its records are: "/appointments", "/appointments/<id>" and
 * "/appointments/patient/<id>" do. Behind "/operating-theatres/..." may stand anything: who reads or writes there
 * gives it a name.
 */
export function namesItsRecords(path: string): boolean {
  const segments = segmentsOf(path);
  if (segments.length === 0) return false;
  if (ownRule(segments)) return true;
  const [word = '', ...more] = segments.slice(lengthOfName(segments));
  if (more.length === 0) return word === '' || VIEWS.includes(word) || looksLikeId(word);
  return more.length === 1 && OWNERS.includes(word);
}

/** The identifier in an address that names one record, and nothing of it. */
export function recordInPath(path: string): string | undefined {
  const segments = segmentsOf(path);
  const id = segments.at(-1);
  const word = segments.at(-2);
  // "/patients/<id>" is a patient, "/appointments/patients/<id>" a list of theirs.
  const isOwner = OWNERS.includes(word ?? '') && segments.length - 2 >= lengthOfName(segments);
  return id && word && !isOwner && looksLikeId(id) ? decodeURIComponent(id) : undefined;
}

export const isUuid = (text: string): boolean => UUID.test(text);

/** The patient whose data a read asks for, where its query or path tells. */
export function patientOfRead(path: string, params: Record<string, unknown>): string | undefined {
  if (params.patientId) return String(params.patientId);
  return PATIENT_IN_PATH.exec(path.split('?')[0] ?? '')?.[1];
}

/** The identifiers in a path besides that of the record itself: whose it is, or where it is what. */
export const othersInPath = (path: string, id: string): string[] =>
  segmentsOf(path)
    .filter(looksLikeId)
    .map(decodeURIComponent)
    .filter(other => other !== id);

/** The identifiers in a path of the records that others belong to. */
export function ownersInPath(path: string): string[] {
  const own = recordInPath(path);
  const ids = segmentsOf(path).filter(looksLikeId).map(decodeURIComponent);
  return own === undefined ? ids : ids.slice(0, -1);
}
