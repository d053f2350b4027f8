import { getUserDisplayName } from '#core/display/names';
import { listen } from '#core/events/windowEvents';
import { isRecord } from '#core/kit/answers';
import type { StoredSessionUser } from '#core/session/sessionStore';
import type { DispenseRecord } from '../services/dispensingCalls';
import type { HandedOut } from '../services/handedOut';
import { pharmacyService } from '../services/pharmacyService';
import type { PrescriptionLine } from '../services/prescriptionRows';

/** Sent, and never answered. Sent again under its key it takes effect once at most. */
export interface Unclear {
  rxId: string;
  patient: string;
  line: PrescriptionLine;
  quantity: number;
  record: DispenseRecord;
  key: string;
  /** By the servers' clock. */
  at: number;
}

const KEY = 'pharmacy_unclear_dispensings';

function stored(): [string, Unclear][] {
  try {
    const entries: unknown = JSON.parse(sessionStorage.getItem(KEY) ?? '{}');
    return isRecord(entries) ? (Object.entries(entries) as [string, Unclear][]) : [];
  } catch {
    return [];
  }
}

const known = new Map(stored());
function keep(): void {
  try {
    if (known.size > 0) sessionStorage.setItem(KEY, JSON.stringify(Object.fromEntries(known)));
    else sessionStorage.removeItem(KEY);
  } catch {
    // Without room for it, it lasts as long as the page.
  }
}

/** By order. Also for whoever leaves the screen, or loads the page anew, before anybody knows. */
export const unclearDispensings = {
  all: (): [string, Unclear][] => [...known],
  get: (orderId: string) => known.get(orderId),
  add: (orderId: string, sent: Unclear) => {
    known.set(orderId, sent);
    keep();
  },
  remove: (orderId: string) => {
    if (known.delete(orderId)) keep();
  },
};

listen('velto:logout', () => {
  known.clear();
  keep();
});

/** The servers' clock is known to the second. */
const PRECISION_MS = 5_000;

/** What was handed out of the order since then: by this very attempt, or by a colleague meanwhile. */
export async function findDispensed(
  { record, quantity, at }: Unclear,
  user: StoredSessionUser,
): Promise<{ own?: HandedOut; other?: HandedOut }> {
  const { rows } = await pharmacyService.getAllDispensingHistory({ page: 1, limit: 100 });
  const since = rows.filter(
    each => each.orderId === record.orderId && Date.parse(each.dispensedAt) >= at - PRECISION_MS,
  );
  const isOwn = ({ dispensedById, dispensedBy }: HandedOut) =>
    dispensedById ? dispensedById === record.dispensedBy : dispensedBy === getUserDisplayName(user);
  return {
    own: since.find(each => isOwn(each) && each.quantity === quantity),
    other: since.find(each => !isOwn(each)),
  };
}
