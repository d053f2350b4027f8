import { ENROLMENT_RECORD_TABS } from '#areas/departments/vocabulary';
import { vocabulary } from '#ui/badges/vocabulary';
import { FORM_REQUIREMENTS, FORM_TOUCHPOINTS } from './services/formPlaces';

/** How an entry stands. */
export const entryStatus = vocabulary({
  signed: ['Signed', 'good'],
  unsigned: ['Not signed', 'warning'],
  corrected: ['Corrected', 'neutral'],
  entered_in_error: ['Entered in error', 'neutral'],
});

interface EntryLike {
  status?: string;
  current?: boolean;
  isSigned?: boolean;
}

/** The code of `entryStatus` for an entry. */
export function entryState({ status, current, isSigned }: EntryLike): string {
  if (status === 'entered_in_error') return status;
  if (current === false) return 'corrected';
  return isSigned ? 'signed' : 'unsigned';
}

export const touchpointLabel = (code: unknown): string =>
  typeof code === 'string' && Object.hasOwn(FORM_TOUCHPOINTS, code)
    ? FORM_TOUCHPOINTS[code]!
    : String(code ?? '');

export const requirementLabel = (code: unknown): string =>
  FORM_REQUIREMENTS.requirement[code as keyof typeof FORM_REQUIREMENTS.requirement] ?? 'Optional';

/** How a form of the facility's own stands. */
export const FORM_STATUS_LABELS = vocabulary({
  draft: ['Draft', 'neutral'],
  active: ['Active'],
  retired: ['Retired', 'neutral'],
});

/** How a department's request for a form stands. */
export const FORM_REQUEST_STATUSES = vocabulary({
  submitted: ['Waiting', 'warning'],
  in_progress: ['Being built', 'info'],
  published: ['Live', 'good'],
  declined: ['Declined'],
  withdrawn: ['Withdrawn', 'neutral'],
});

export const FORM_REQUEST_URGENCIES = vocabulary({
  routine: ['Routine', 'neutral'],
  soon: ['Soon', 'warning'],
  urgent: ['Urgent'],
});

/** What follows the name of a place in the department workspace, where it is another tab than the specialty's. */
export function workspaceTabSuffix({
  touchpoint,
  workspaceTab,
}: {
  touchpoint?: string;
  workspaceTab?: string;
}): string {
  const isNamed = touchpoint === 'department.workspace' && workspaceTab && workspaceTab !== 'specialty';
  return isNamed ? ` · ${ENROLMENT_RECORD_TABS.label(workspaceTab)}` : '';
}
