import { asText } from '#core/kit/answers';
import { capital } from '#core/kit/words';
import { vocabulary } from '#ui/badges/vocabulary';

export const immunizationStatus = vocabulary({
  completed: ['Completed'],
  not_done: ['Not Done', 'neutral'],
  refused: ['Refused'],
  contraindicated: ['Contraindicated', 'critical'],
});

const IMAGING_COLORS: Record<string, string> = {
  reported: 'good',
  dispatched: 'good',
  cancelled: 'critical',
  completed: 'info',
  in_progress: 'info',
};
const LAB_COLORS: Record<string, string> = { completed: 'good', pending: 'warning' };

export const keyOf = (status: unknown): string => asText(status).trim().toLowerCase().replaceAll('-', '_');

export const firstRaised = (text: unknown): string => capital(asText(text));

export const imagingColor = (status: unknown): string => IMAGING_COLORS[keyOf(status)] ?? 'warning';
export const labColor = (status: unknown): string => LAB_COLORS[keyOf(status)] ?? 'info';
