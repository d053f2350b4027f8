import { isReferred, stageOf, type WorklistRow } from '../worklistRules';

/** Dangerous, and not on its way yet, or nobody has taken note of it. */
export const isPressing = (row: WorklistRow): boolean =>
  stageOf(row) === 'done' && row.result === 'critical' && (!row.isDispatched || !row.isAcknowledged);

/** What is dangerous comes first, then what is not as it should be. */
const need = (row: WorklistRow): number =>
  isPressing(row) ? 2 : Number(isToDispatch(row) && row.result === 'abnormal');

/**
 * What was taken or read, first what is dangerous and still here; of the others' examinations the server has chosen
 * those already.
 */
export const resultsIn = (rows: readonly WorklistRow[]): WorklistRow[] =>
  rows
    .filter(row => isReferred(row) || ['reporting', 'done'].includes(stageOf(row)))
    .toSorted((a, b) => need(b) - need(a));

/** A critical result that nobody of the other facility has been told of. */
export const isUntold = (row: WorklistRow): boolean =>
  isReferred(row) && stageOf(row) === 'done' && row.result === 'critical' && !row.isAcknowledged;

export const isToDispatch = (row: WorklistRow): boolean => stageOf(row) === 'done' && !row.isDispatched;

export const RESULT_TABS = [
  { value: 'waiting', label: 'To dispatch' },
  { value: 'reading', label: 'Being read' },
  { value: 'sent', label: 'Dispatched' },
  { value: 'all', label: 'All' },
] as const;
export type ResultTab = (typeof RESULT_TABS)[number]['value'];

export function fitsResultTab(row: WorklistRow, tab: ResultTab): boolean {
  if (tab === 'waiting') return isToDispatch(row) || isPressing(row);
  if (tab === 'reading') return stageOf(row) === 'reporting';
  return tab === 'all' || row.isDispatched;
}

/** The ways in which a result leaves the department. */
const RESULT_DISPATCH_CHANNELS = [
  { value: 'sms', label: 'SMS' },
  { value: 'email', label: 'Email' },
  { value: 'print', label: 'Print' },
  { value: 'direct_call', label: 'Direct Call' },
  { value: 'portal', label: 'Portal' },
] as const;
export type DispatchChannel = (typeof RESULT_DISPATCH_CHANNELS)[number]['value'];

/** Own clinicians have it in the patient's record; the server sends them nothing else. */
export const channelsFor = (row: WorklistRow) =>
  RESULT_DISPATCH_CHANNELS.filter(({ value }) => isReferred(row) || ['print', 'portal'].includes(value));

/** What each way needs to know besides. */
export const RECIPIENT: Partial<Record<DispatchChannel, string>> = {
  sms: 'Phone number',
  email: 'Email address',
  direct_call: 'Whom you told',
};
