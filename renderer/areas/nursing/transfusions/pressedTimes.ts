import { keptItem } from '#core/cache/keptItem';
import { asText, isRecord } from '#core/kit/answers';

/** When somebody here pressed "Start" or "Complete" while the server could not be reached. */
export interface PressedTimes {
  start?: string;
  complete?: string;
}

const KEPT_MS = 48 * 3_600_000;

const pressed = keptItem('velto_transfusion_times', stored =>
  isRecord(stored) ? (stored as Record<string, PressedTimes>) : {},
);

const isRecent = ({ start, complete }: PressedTimes) =>
  Date.now() - Date.parse(asText(complete ?? start)) < KEPT_MS;

export function notePressed(id: string, step: keyof PressedTimes, at: string): void {
  const known = pressed.read();
  const recent = Object.entries(known).filter(([, times]) => isRecent(times));
  pressed.write({ ...Object.fromEntries(recent), [id]: { ...known[id], [step]: at } });
}

export const pressedAt = (id: string): PressedTimes => pressed.read()[id] ?? {};
