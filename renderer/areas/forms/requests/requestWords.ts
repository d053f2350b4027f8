import { formatDateTime } from '#core/kit/dates';
import type { FormRequest } from '../services/formRequestsService';
import { workspaceTabSuffix } from '../vocabulary';

/** What a department may wait for, in the dialog that asks. */
export const URGENCY_CHOICES = [
  { value: 'routine', label: 'Routine' },
  { value: 'soon', label: 'Soon (this month)' },
  { value: 'urgent', label: 'Urgent' },
];

export const formatRequestTime = (at: string): string => (at ? formatDateTime(at) : '—');

/** Where the form should appear, with its tab; empty where the builders choose. */
export const requestedPlace = ({ touchpoint, touchpointLabel, workspaceTab }: FormRequest): string =>
  touchpoint && `${touchpointLabel || touchpoint}${workspaceTabSuffix({ touchpoint, workspaceTab })}`;
