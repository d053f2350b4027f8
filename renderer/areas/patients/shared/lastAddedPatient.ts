import { listen } from '#core/events/windowEvents';
import { type Fields, isRecord } from '#core/kit/answers';

/** The row of a patient who was just added, with the photo that the server may not give back yet. */
export interface AddedPatient extends Fields {
  _id?: string;
  id?: string;
  name?: string;
  veltoId?: string;
  doctor?: string;
  location?: string;
  avatar?: string;
  _isLocal?: boolean;
}

const KEY = 'velto_lastAddedPatient';
export const PLACEHOLDER_AVATAR = '../assets/icons/no-avatar.svg';

let lastAdded: AddedPatient | null = null;

export function setLastAddedPatient(row: AddedPatient): void {
  if (!row._id && !row.id) return;
  lastAdded = row;
  try {
    localStorage.setItem(KEY, JSON.stringify(row));
  } catch {
    // It only saves a moment without the photo.
  }
}

export function getLastAddedPatient(): AddedPatient | null {
  if (lastAdded) return lastAdded;
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(KEY) ?? 'null');
    lastAdded = isRecord(stored) ? stored : null;
  } catch {
    lastAdded = null;
  }
  return lastAdded;
}

export function clearLastAddedPatient(): void {
  lastAdded = null;
  try {
    localStorage.removeItem(KEY);
  } catch {
    // Without storage there is nothing to forget.
  }
}

/** Gives the row of the last added patient its fresh photo, in a list that the server sent. */
export function withLastAddedAvatar<Row extends { _id?: unknown; id?: unknown; avatar?: unknown }>(
  rows: readonly Row[],
): Row[] {
  const added = getLastAddedPatient();
  if (!added?.avatar || added.avatar === PLACEHOLDER_AVATAR) return [...rows];
  const ids: unknown[] = [added._id, added.id].filter(Boolean);
  return rows.map(row =>
    ids.includes(row._id) || ids.includes(row.id) ? { ...row, avatar: added.avatar } : row,
  );
}

listen('velto:logout', clearLastAddedPatient);
