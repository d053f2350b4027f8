/*
 * Puts a request's status and version numbers into the words of its review.
 */
import type { FormApprovalReview } from '../services/formBuilding';

/** "would become version 4", "first version", "published as version 3" */
export function versionText({
  approval: { status, resultingVersion },
  form: { currentVersion },
}: Pick<FormApprovalReview, 'approval' | 'form'>): string {
  // With version 3 current this gives "would become version 4".
  if (status === 'pending')
    return currentVersion ? `would become version ${currentVersion + 1}` : 'first version';
  // The form's current version stands in where the request holds no resulting one.
  if (status === 'approved') return `published as version ${resultingVersion ?? currentVersion}`;
  return 'not published';
}

/**
 * Rejected and withdrawn have no entry and read "AS REQUESTED".
 */
const FLAGS: Readonly<Record<string, string>> = { pending: 'AS IT WOULD GO LIVE', approved: 'AS PUBLISHED' };
export const flagText = (status: string): string => FLAGS[status] ?? 'AS REQUESTED';
