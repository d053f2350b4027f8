/*
 * Decides which requests the desk lists and which one it opens by itself, keeping the order of the
 * rows it is given.
 */
import { holdsTyped } from '#core/kit/searchText';
import type { CateringRequest } from '../services/cateringRecords';
import { isCateringRequestOpen } from '../services/cateringWords';

/**
 * 'new' is not compared with the status: it takes in whatever still counts as open. Any other
 * filter, save 'all', must equal the status exactly.
 */
const fitsFilter = ({ status }: Pick<CateringRequest, 'status'>, filter: string): boolean =>
  filter === 'all' || (filter === 'new' ? isCateringRequestOpen(status) : status === filter);

export const requestsShown = (
  rows: readonly CateringRequest[],
  filter: string,
  search: string,
): CateringRequest[] =>
  rows.filter(row => fitsFilter(row, filter) && holdsTyped(`${row.department} ${row.occasion}`, search));

/** What is opened by itself: what waits for an answer, else the first. */
export const firstToOpen = (rows: readonly CateringRequest[]): CateringRequest | undefined =>
  rows.find(({ status }) => isCateringRequestOpen(status)) ?? rows[0];
