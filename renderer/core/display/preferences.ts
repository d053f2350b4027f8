import { listen } from '#core/events/windowEvents';
import { setDayStyle } from '#core/kit/dates';

/** How the person signed in wants values written; stored values never change. */
export interface DisplayPreferences {
  heightWeight?: string;
  temperature?: string;
  bloodGlucose?: string;
  dateFormat?: string;
}

// Before anybody's choice is known, values are written as they were recorded.
let chosen: DisplayPreferences = {};
const drawn = new Set<() => void>();

export const displayPreferences = (): DisplayPreferences => chosen;

export function applyDisplayPreferences(next: DisplayPreferences): void {
  if (JSON.stringify(next) === JSON.stringify(chosen)) return;
  chosen = next;
  setDayStyle(next.dateFormat === 'numeric' ? 'numeric' : 'short');
  for (const draw of drawn) draw();
}

/** Calls `draw` when somebody chooses otherwise, until the returned function is called. */
export function watchDisplayPreferences(draw: () => void): () => void {
  drawn.add(draw);
  return () => drawn.delete(draw);
}

listen('velto:logout', () => applyDisplayPreferences({}));
