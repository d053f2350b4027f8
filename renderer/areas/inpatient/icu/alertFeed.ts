import { listen } from '#core/events/windowEvents';
import { asText, type Fields, firstOf, idOf } from '#core/kit/answers';
import { parseMoment, timeNow } from '#core/kit/dates';
import type { IcuAdmission } from '../services/icuAdmissionsService';
import { forgetAll, sayAlert, takeBack } from './alertToasts';

/** A value that calls for somebody at once. */
export interface CriticalVitalsAlert extends Fields {
  id?: string;
  _id?: string;
  admissionId?: string;
  admissionNumber?: string;
  patientName?: string;
  bedNumber?: string;
  message?: string;
  reason?: string;
  createdAt?: string;
  source: 'socket' | 'poll';
  /** In milliseconds. */
  _receivedAt: number;
}

const MOST = 50;

/** So long after the first word the same reading is news again: it was corrected, and is critical anew. */
const ECHO_MS = 10_000;

let alerts: readonly CriticalVitalsAlert[] = [];
/** When each was last told of, and in which words. */
const seen = new Map<string, { at: number; text?: string }>();
const listeners = new Set<() => void>();

const tell = () => {
  for (const listener of listeners) listener();
};

/** One reading may come by both ways, with an identifier of the alert or of the reading. */
function isNew(keys: readonly string[], forMs = Number.POSITIVE_INFINITY, text?: string): boolean {
  const at = Date.now();
  const known = keys.some(key => {
    const last = seen.get(key);
    return last && at - last.at < forMs && (!text || !last.text || last.text === text);
  });
  for (const key of keys) seen.set(key, { at, text });
  return !known;
}

const keysOf = (alert: Fields) => {
  const place = [alert.admissionId, alert.createdAt].map(asText);
  return [idOf(alert), place.every(Boolean) ? place.join('-') : ''].filter(Boolean);
};

const whoIs = ({ bedNumber, patientName, admissionNumber }: Fields) =>
  [asText(bedNumber), asText(firstOf(patientName, admissionNumber)) || 'a patient']
    .filter(Boolean)
    .join(' · ');

/** What was measured says more than that it is critical. */
const textOf = ({ message, reason }: Fields) => asText(firstOf(reason, message));

const keysOfReading = ({ latestVitals: reading = {}, ...stay }: IcuAdmission) =>
  [idOf(reading), `${idOf(stay)}-${asText(reading.recordedAt)}`].filter(Boolean);

/** What was told of a reading that is not critical any more was a slip of the keys: it may be told anew, and is taken back. */
function unsay(stay: IcuAdmission): void {
  const told = keysOfReading(stay).filter(key => seen.delete(key));
  const { admissionNumber, bedNumber, patient } = stay;
  if (told.length > 0) takeBack(idOf(stay), whoIs({ admissionNumber, bedNumber, patientName: patient.name }));
}

function add(alert: CriticalVitalsAlert): void {
  alerts = [alert, ...alerts].slice(0, MOST);
  sayAlert({
    admissionId: asText(alert.admissionId),
    who: whoIs(alert),
    text: textOf(alert) || 'requires immediate attention',
    at: asText(alert.createdAt),
  });
  tell();
}

/** The alerts of this page: all screens share them, so that each is said once. */
export const alertFeed = {
  getAlerts: () => alerts,
  subscribe: (listener: () => void) => {
    listeners.add(listener);
    return () => void listeners.delete(listener);
  },
  hear: (alert: Fields): void => {
    if (isNew(keysOf(alert), ECHO_MS, textOf(alert)))
      add({ ...alert, source: 'socket', _receivedAt: Date.now() });
  },
  /** What the list of stays says; nothing is said of what is older than `since`, a moment in milliseconds. */
  look: (stays: readonly IcuAdmission[], since = 0): void => {
    for (const stay of stays) {
      const reading = stay.latestVitals;
      if (!reading) continue;
      if (!reading.isCriticalAlert) {
        unsay(stay);
        continue;
      }
      const createdAt = asText(reading.recordedAt) || timeNow().toISOString();
      const at =
        parseMoment(asText(firstOf(reading.createdAt, reading.recordedAt)))?.getTime() ?? timeNow().getTime();
      if (!isNew(keysOfReading(stay)) || at < since) continue;
      add({
        admissionId: idOf(stay),
        admissionNumber: stay.admissionNumber,
        patientName: stay.patient.name || undefined,
        bedNumber: stay.bedNumber,
        message: 'Critical vitals detected',
        reason: asText(firstOf(reading.criticalReason, reading.alertReason)),
        createdAt,
        source: 'poll',
        _receivedAt: Date.now(),
      });
    }
  },
  /** Whether what was said still holds; it says nothing new, which is the live channel's business. */
  recheck: (stays: readonly IcuAdmission[]): void => {
    for (const stay of stays) if (stay.latestVitals && !stay.latestVitals.isCriticalAlert) unsay(stay);
  },
  forget: (): void => {
    alerts = [];
    forgetAll();
    seen.clear();
    tell();
  },
};

// The next person on this computer gets their own.
listen('velto:logout', alertFeed.forget);
