import { MONTHS } from '#core/kit/dates';
import type { Dhis2Mapping } from '../services/codeSetsService';

export interface ReportMonth {
  /** "November 2026" */
  name: string;
  /** Its last days are still to come, or all of them. */
  state: 'over' | 'running' | 'to come';
}

/** The month that "202611" means, beside the facility's own day. */
export function reportMonth(period: string, today: string): ReportMonth | undefined {
  const [, year, month] = /^(\d{4})(0[1-9]|1[0-2])$/.exec(period.trim()) ?? [];
  if (!year || !month) return undefined;
  const now = today.slice(0, 7).replace('-', '');
  const state = period.trim() < now ? 'over' : period.trim() === now ? 'running' : 'to come';
  return { name: `${MONTHS[Number(month) - 1]} ${year}`, state };
}

/** A mapping as it was typed, or nothing while its code or its data element is missing. */
export function typedMapping({ icdCode, dataElementUid, categoryOptionComboUid }: Required<Dhis2Mapping>) {
  const [code, element, combo] = [icdCode, dataElementUid, categoryOptionComboUid].map(text => text.trim());
  if (!code || !element) return undefined;
  return { icdCode: code, dataElementUid: element, ...(combo && { categoryOptionComboUid: combo }) };
}

/** The figures of patients leave over an encrypted line only. */
export const addressProblem = (address: string): string | undefined =>
  address.trim() && !/^https:\/\/\S+$/i.test(address.trim())
    ? 'The address must begin with https://'
    : undefined;
