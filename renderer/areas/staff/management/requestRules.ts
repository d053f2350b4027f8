/*
 * Sorts, counts and words the requests departments make about staff. `isRemoval` and `isOpen`
 * decide what still needs an answer, and `requestFigures` counts with them; the remaining
 * functions build titles, initials and the searched list.
 */
import type { StaffRequest } from '#areas/departments/services/workspace/people';
import { nameInitials } from '#core/display/names';
import { holdsTyped } from '#core/kit/searchText';

export const STAFF_REQUEST_FILTERS = ['pending', 'approved', 'rejected', 'all'] as const;
export type StaffRequestFilter = (typeof STAFF_REQUEST_FILTERS)[number];

/** A removal is done when it is told of: it waits for nobody. */
export const isRemoval = ({ type }: StaffRequest): boolean => type === 'removal';
/**
 * Status alone is not enough: a removal marked 'pending' is not open.
 */
export const isOpen = (request: StaffRequest): boolean => request.status === 'pending' && !isRemoval(request);

/**
 * With two pending requests, one of them a removal, and one approved, this gives pending 1,
 * approved 1, all 3 and removals 1.
 */
export function requestFigures(requests: readonly StaffRequest[]) {
  const having = (status: string) => requests.filter(each => each.status === status).length;
  return {
    pending: requests.filter(isOpen).length,
    approved: having('approved'),
    rejected: having('rejected'),
    all: requests.length,
    removals: requests.filter(isRemoval).length,
  };
}

/**
 * An empty role reads "Add staff", and without a target name the dash goes too.
 */
export const requestTitle = (request: StaffRequest): string =>
  isRemoval(request)
    ? `Removed from ${request.departmentName}`
    : [`Add ${request.role || 'staff'}`, request.targetName].filter(Boolean).join(' — ');

export const requestInitials = ({ targetName, role, departmentName }: StaffRequest): string =>
  nameInitials(targetName || role || departmentName);

/**
 * Filter and search must both fit.
 */
export const shownRequests = (
  requests: readonly StaffRequest[],
  filter: StaffRequestFilter,
  search: string,
): StaffRequest[] =>
  requests.filter(
    each =>
      (filter === 'all' || each.status === filter) &&
      holdsTyped(
        [each.departmentName, each.role, each.targetName, each.requestedByName, each.reason].join(' '),
        search,
      ),
  );
