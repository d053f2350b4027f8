import { asText } from '#core/kit/answers';

/** How far a request for another department's opinion has come: label, colour, and whether it is still open. */
export const CONSULTATION_STATUSES = {
  pending: { label: 'Pending', color: '#FEBA00', dot: true },
  under_review: { label: 'Under Review', color: '#2563EB', dot: true },
  accepted: { label: 'Accepted', color: '#00AA28', dot: false },
  declined: { label: 'Declined', color: '#DC2626', dot: false },
  transferred: { label: 'Transferred', color: '#7C3AED', dot: false },
  completed: { label: 'Completed', color: '#059669', dot: false },
  cancelled: { label: 'Cancelled', color: '#9CA3AF', dot: false },
} as const;

export const CONSULTATION_URGENCIES = {
  emergency: { label: 'Emergency', color: '#FD0000' },
  urgent: { label: 'Urgent', color: '#FEBA00' },
  routine: { label: 'Routine', color: '#6B7280' },
} as const;

/** What a consultation is asked for, in the order in which it is offered. */
export const CONSULTATION_OBJECTIVES = [
  { value: 'opinion', label: 'Opinion and provisional diagnosis' },
  { value: 'condition_report', label: 'Report on condition' },
  { value: 'treatment_suggestion', label: 'Further treatment suggested' },
] as const;
export const objectivesInWords = (codes: readonly string[] = []): string =>
  codes.map(code => CONSULTATION_OBJECTIVES.find(({ value }) => value === code)?.label ?? code).join(', ');

export const CONSULTATION_FORM_STATUSES = {
  not_started: { label: 'Not Started', mark: '○', color: '#9CA3AF' },
  in_progress: { label: 'In Progress', mark: '◐', color: '#2563EB' },
  completed: { label: 'Completed', mark: '●', color: '#00AA28' },
  signed: { label: 'Signed', mark: '✓', color: '#059669' },
} as const;

const codeIn =
  <Codes extends object, Code extends keyof Codes>(codes: Codes, otherwise: Code) =>
  (code: unknown): keyof Codes => {
    const text = asText(code).toLowerCase();
    return Object.hasOwn(codes, text) ? (text as keyof Codes) : otherwise;
  };

/** A status that is missing or unknown reads as the first one. */
export const consultationStatusOf = codeIn(CONSULTATION_STATUSES, 'pending');
export const consultationUrgencyOf = codeIn(CONSULTATION_URGENCIES, 'routine');
export const consultationFormStatusOf = codeIn(CONSULTATION_FORM_STATUSES, 'not_started');
