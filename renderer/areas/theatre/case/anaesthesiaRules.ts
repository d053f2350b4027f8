import type { PatientWarning } from '#core/clinical/patientWarnings';
import { resultAgainst } from '#core/clinical/resultDangers';
import { formatClock } from '#core/display/dates';
import { momentAt, wallTimeOf } from '#core/display/facilityTime';
import { parseMoment } from '#core/kit/dates';
import { twoDigits } from '#core/kit/words';
import type { StripRow } from '#ui/clinical/DoseStrip';
import type { TheatreBooking } from '../services/theatreBooking';
import type { AnaesthesiaAgent, AnaesthesiaRecord } from '../services/theatreRecords';

export const NO_AGENT: AnaesthesiaAgent = { drug: '', dose: '', route: '', time: '' };

export interface AnaesthesiaForm {
  technique: string | null;
  asaGrade: string | null;
  agents: AnaesthesiaAgent[];
  preOpAssessment: string;
  notes: string;
  /** What is being typed beside the list: it counts, added or not. */
  line: AnaesthesiaAgent;
}

export const formOf = (record: AnaesthesiaRecord | null): AnaesthesiaForm => ({
  technique: record?.technique || null,
  asaGrade: record?.asaGrade || null,
  agents: record?.agents.filter(({ drug }) => drug) ?? [],
  preOpAssessment: record?.preOpAssessment ?? '',
  notes: record?.notes ?? '',
  line: NO_AGENT,
});

/** All agents, with the one that somebody typed and did not add. */
export const agentsOf = ({ agents, line }: AnaesthesiaForm): AnaesthesiaAgent[] =>
  line.drug.trim() ? [...agents, line] : agents;

/** "2.5 what? Add the unit": a number alone may be milligrams or micrograms. */
export const doseProblem = (dose: string): string | undefined =>
  /^[\s\d.,]+$/.test(dose) && /\d/.test(dose) ? `${dose.trim()} what? Add the unit` : undefined;

/**
 * What a dangerous result says against an agent. Breath and circulation are in the anaesthetist's own hands: what was measured at the
 * bed speaks against none.
 */
export const resultAgainstAgent = (drug: string, warnings: readonly PatientWarning[]): string | undefined =>
  resultAgainst(
    drug,
    warnings.filter(({ kind }) => kind !== 'reading'),
  );

/** A dose of nothing would not be kept: it is asked about before the record is saved. */
export const lineProblem = ({ drug, dose, route }: AnaesthesiaAgent): string | undefined =>
  !drug.trim() && (dose.trim() || route.trim()) ? 'Which agent?' : undefined;

const minutesIn = (time: string): number | undefined => {
  const [, hours, minutes] = /^(\d\d):(\d\d)/.exec(time) ?? [];
  return hours && minutes ? Number(hours) * 60 + Number(minutes) : undefined;
};

/** Agents hold the hour of the hospital's clock, as wards read it, whatever this computer is set to. */
const hourOf = (moment: string | number | Date | undefined, zone?: string) =>
  wallTimeOf(moment, zone)?.time ?? '';

/** "09:05 AM" of minutes from midnight, also past the next one. */
export const clockOfMinutes = (minutes: number): string => {
  const inDay = ((minutes % 1440) + 1440) % 1440;
  return formatClock(`${twoDigits(Math.floor(inDay / 60))}:${twoDigits(inDay % 60)}`);
};

const MINUTE = 60_000;
const DAY = 1440 * MINUTE;
const BEFORE_MS = 240 * MINUTE;

/**
 * What is asked beside the time of a dose: "11:10 AM? It is 11:08 PM". The field has 24 hours and the chart 12, so that
 * an evening easily becomes the next morning. It stops nobody. Before the patient came to theatre a premedication is given:
 * in the record (`isKept`) nothing is wrong with that.
 */
export function timeProblem(
  { drug, time }: AnaesthesiaAgent,
  booking: TheatreBooking,
  now: Date,
  { isKept = false, zone }: { isKept?: boolean; zone?: string } = {},
): string | undefined {
  if (!drug.trim()) return undefined;
  const clock = (moment: number | Date) => formatClock(hourOf(moment, zone));
  if (minutesIn(time) === undefined) return `When? It is ${clock(now)}`;
  const [came, ended] = [
    booking.inTheatreTime || booking.anaesthesiaStartTime || booking.actualStartTime,
    booking.actualEndTime,
  ].map(moment => parseMoment(moment)?.getTime());
  const until = ended ? Math.min(now.getTime(), ended + 60 * MINUTE) : now.getTime() + 5 * MINUTE;
  const onThatDay = Date.parse(momentAt(wallTimeOf(until, zone)?.day ?? '', time.slice(0, 5), zone));
  const at = onThatDay > until ? onThatDay - DAY : onThatDay;
  const earliest = came === undefined ? until - BEFORE_MS : came - (isKept ? BEFORE_MS : 15 * MINUTE);
  if (at >= earliest) return undefined;
  const isShortlyBefore = came !== undefined && came - at < 360 * MINUTE;
  const because = ended
    ? `The operation ended at ${clock(ended)}`
    : isShortlyBefore
      ? `The patient came at ${clock(came)}`
      : `It is ${clock(now)}`;
  return `${formatClock(time)}? ${because}`;
}

/** The agents by name and route, and what the timeline says beside them, also past midnight. */
export function stripOf(
  agents: readonly AnaesthesiaAgent[],
  booking: TheatreBooking,
  now?: Date,
  zone?: string,
) {
  const minutesOf = (moment: string | Date | undefined) => minutesIn(hourOf(moment, zone));
  const begun =
    minutesOf(booking.anaesthesiaStartTime || booking.actualStartTime || booking.scheduledStart) ?? 0;
  const earliest = begun - 240;
  const sinceStart = (minutes: number | undefined) =>
    minutes === undefined ? undefined : earliest + ((((minutes - earliest) % 1440) + 1440) % 1440);
  const rows = new Map<
    string,
    StripRow & { doses: { id: string; at: number | undefined; text: string }[] }
  >();
  for (const [index, { drug, dose, route, time }] of agents.entries()) {
    const key = `${drug.trim().toLowerCase()} ${route.trim().toLowerCase()}`;
    const row = rows.get(key) ?? { name: drug, detail: route, doses: [] };
    row.doses.push({ id: String(index), at: sinceStart(minutesIn(time)), text: dose });
    rows.set(key, row);
  }
  const events = [
    { label: 'Anaesthesia start', time: minutesOf(booking.anaesthesiaStartTime) },
    { label: 'Knife to skin', time: minutesOf(booking.incisionTime) },
    { label: 'Now', time: minutesOf(now), isNow: true },
  ].flatMap(({ label, time, isNow }) => {
    const at = sinceStart(time);
    return at === undefined ? [] : [{ at, label, isNow }];
  });
  return { rows: [...rows.values()], events };
}
