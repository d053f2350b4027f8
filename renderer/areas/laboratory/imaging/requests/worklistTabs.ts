/*
 * Lists the tabs of the worklist and decides which rows belong under each.
 */
import { isOpen, type Stage, stageOf, type WorklistRow } from '../worklistRules';

export type WorklistTab = Exclude<Stage, 'closed'> | 'open' | 'all';

export const WORKLIST_TABS: readonly { value: WorklistTab; label: string }[] = [
  { value: 'open', label: 'Open' },
  { value: 'waiting', label: 'To schedule' },
  { value: 'scheduled', label: 'Scheduled' },
  { value: 'reporting', label: 'To report' },
  { value: 'done', label: 'Reported' },
  { value: 'all', label: 'All' },
];

/**
 * 'all' and 'open' are no stages, so they are settled before the tab is compared with the row's
 * stage.
 */
export const fitsTab = (row: WorklistRow, tab: WorklistTab): boolean =>
  tab === 'all' || (tab === 'open' ? isOpen(row) : stageOf(row) === tab);
