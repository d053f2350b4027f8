import { formatDateTime, timeNow } from '#core/kit/dates';
import type { PharmacyPrescriptionRow } from '../services/prescriptionRows';

/** "18 min", "1 h 30 m", "2 d 3 h": how long somebody has waited. */
export function durationText(minutes: number | undefined): string {
  if (minutes === undefined || !Number.isFinite(minutes)) return '';
  const whole = Math.round(minutes);
  if (whole < 90) return `${whole} min`;
  const hours = Math.floor(whole / 60);
  const rest = whole % 60;
  if (hours < 24) return rest ? `${hours} h ${rest} m` : `${hours} h`;
  const left = hours % 24;
  return left ? `${Math.floor(hours / 24)} d ${left} h` : `${Math.floor(hours / 24)} d`;
}

/** "just now", "5 min ago", "3 hr ago", "2d ago"; empty for what has no time. */
export function agoText(moment: string, now = timeNow().getTime()): string {
  const seconds = Math.max(0, Math.floor((now - Date.parse(moment)) / 1000));
  if (Number.isNaN(seconds)) return '';
  if (seconds < 60) return 'just now';
  if (seconds < 3600) return `${Math.floor(seconds / 60)} min ago`;
  if (seconds < 86_400) return `${Math.floor(seconds / 3600)} hr ago`;
  return `${Math.floor(seconds / 86_400)}d ago`;
}

/** Minutes since it was sent: what the server counts, else what the clock says. */
export const waitedMinutes = (
  row: PharmacyPrescriptionRow,
  now = timeNow().getTime(),
): number | undefined => {
  const minutes = row.tatMinutes ?? (now - Date.parse(row.createdAtRaw)) / 60_000;
  return Number.isFinite(minutes) ? Math.max(0, minutes) : undefined;
};

export function turnaroundHint(row: PharmacyPrescriptionRow): string {
  const minutes = waitedMinutes(row);
  if (minutes === undefined) return 'Not reported for this period';
  if (row.isOverdue) return `Overdue${row.slaDueAt ? ` — was due ${formatDateTime(row.slaDueAt)}` : ''}`;
  return `${Math.round(minutes)} minutes since the prescription was sent`;
}

/** "500 mg, three times a day": how the first medicine is taken; nothing where nobody said how much. */
export function dosageText({ lines: [first] }: PharmacyPrescriptionRow): string {
  const { dose, frequency } = first?.facts ?? {};
  return dose ? [dose, frequency].filter(Boolean).join(', ') : '';
}

/** The other medicines of a prescription behind the first. */
export const othersText = ({ lines }: PharmacyPrescriptionRow): string =>
  lines
    .slice(1)
    .map(line => line.name)
    .join(', ');
