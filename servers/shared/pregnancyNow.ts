import { gestationOn, type PregnancyNow, TERM_DAYS } from '#core/clinical/pregnancy';
import { addDays } from '#core/kit/dates';
import type { Call } from '../kit/routes';
import { dayThere, todayOf } from '../kit/wallClock';
import type { BirthEntry } from '../sample/births';
import type { ExposedInfantRow, HivVisitRow } from '../sample/clinicsHiv';
import type { StiVisitRow } from '../sample/clinicsSti';
import type { Encounter } from '../sample/encounters';
import type { Patient } from '../sample/patients';
import { latestPressure, type Pregnancy, pressureFlagOf } from './maternity';

/** Of a record that nobody has closed the weeks would go on. */
const LONGEST_DAYS = 44 * 7;
const VIABLE_BEFORE_TERM = 20 * 7;
/** So long after a birth its dangers go on. */
const AFTER_BIRTH = 42;
/** Twins are born within it. */
const ONE_BIRTH = 7;

const lastDayOf = ({ estimatedDeliveryDate }: Pregnancy): string =>
  addDays(estimatedDeliveryDate.slice(0, 10), LONGEST_DAYS - TERM_DAYS);

/** Nobody has closed it, and the child was born long ago or never. */
export const isForgotten = (call: Call, pregnancy: Pregnancy): boolean =>
  pregnancy.status === 'active' && lastDayOf(pregnancy) < todayOf(call);

/** A record that was forgotten, or closed years later, tells of no pregnancy after its own. */
function endedAt(pregnancy: Pregnancy): string {
  const { closedAt } = pregnancy;
  const lastDay = lastDayOf(pregnancy);
  return closedAt && closedAt < lastDay ? closedAt : lastDay;
}

export interface Birth {
  at: string;
  /** The clinic has only closed the pregnancy: the child may have been born days before. */
  isOnOrBefore: boolean;
}

/** When the child of a pregnancy was born, as well as its record tells. */
export function birthOf(pregnancy: Pregnancy): Birth | undefined {
  const { status, delivery } = pregnancy;
  if (delivery?.deliveredAt) return { at: delivery.deliveredAt, isOnOrBefore: false };
  return status === 'delivered' ? { at: endedAt(pregnancy), isOnOrBefore: true } : undefined;
}

/** A raised pressure is as dangerous in the weeks after the birth. */
export function riskAfterBirth(call: Call, pregnancy: Pregnancy): string[] {
  const birth = birthOf(pregnancy);
  const bornOn = birth && dayThere(call, birth.at);
  const latest = latestPressure(call, pregnancy);
  if (!bornOn || addDays(bornOn, AFTER_BIRTH) < todayOf(call) || !latest || latest.on < bornOn) return [];
  const flag = pressureFlagOf(latest);
  return flag ? [flag] : [];
}

/** Children whom the ART clinic follows: many were born elsewhere, and nobody else has heard of them. */
function infantsAtClinic(call: Call, patientId: string): Birth[] {
  return call
    .table<{ patientId: string }>('ehr:department-enrolments')
    .by('patientId', patientId)
    .flatMap(({ _id }) => call.table<ExposedInfantRow>('ehr:hiv-infants').by('enrolmentId', _id))
    .filter(({ voided }) => !voided)
    .map(({ dob }) => ({ at: dob, isOnOrBefore: false }));
}

/** When somebody last gave birth, by the register and by the clinics' records; nothing of an earlier one. */
export function lastBirth(call: Call, patientId: unknown): Birth | undefined {
  const id = String(patientId);
  const entries = call.table<BirthEntry>('ehr:births').by('motherId', id);
  const closed = call
    .table<Pregnancy>('ehr:pregnancies')
    .by('patientId', id)
    .filter(({ status }) => status === 'delivered');
  return [
    ...entries.flatMap(({ dateOfBirth, dateOfDelivery }): Birth[] => {
      const at = dateOfBirth ?? dateOfDelivery;
      return at ? [{ at, isOnOrBefore: false }] : [];
    }),
    ...closed.flatMap(each => birthOf(each) ?? []),
    ...infantsAtClinic(call, id),
  ]
    .sort((a, b) => (a.at < b.at ? -1 : Number(a.at > b.at)))
    .at(-1);
}

interface Running {
  since: string;
  /** Not every clinic asks for it. */
  dueOn?: string;
}

/** What the last visit to a clinic that asks for it says, as long as nothing has ended it since. */
function toldAtClinic(call: Call, patientId: string): Running | undefined {
  const last = call
    .table<{ patientId: string }>('ehr:department-enrolments')
    .by('patientId', patientId)
    .flatMap(({ _id }) => [
      ...call
        .table<HivVisitRow>('ehr:hiv-visits')
        .by('enrolmentId', _id)
        .map(({ visitDate, voided, pregnant, edd }) => ({ visitDate, voided, pregnant, edd })),
      ...call
        .table<StiVisitRow>('ehr:sti-visits')
        .by('enrolmentId', _id)
        .map(({ visitDate, voided, pregnantNow }) => ({
          visitDate,
          voided,
          pregnant: pregnantNow,
          edd: undefined,
        })),
    ])
    .filter(({ voided, pregnant }) => !voided && typeof pregnant === 'boolean')
    .sort((a, b) => a.visitDate.localeCompare(b.visitDate))
    .at(-1);
  if (last?.pregnant !== true) return undefined;
  const ended = call
    .table<Pregnancy>('ehr:pregnancies')
    .by('patientId', patientId)
    .some(each => endedAt(each) >= last.visitDate);
  if (ended || (lastBirth(call, patientId)?.at ?? '') >= last.visitDate) return undefined;
  return { since: last.visitDate, ...(last.edd ? { dueOn: String(last.edd).slice(0, 10) } : {}) };
}

/** As it is chosen at the registration, and as people write it. */
const IN_LABOUR = /^(in )?labour\b/i;

/** Who comes in labour has often seen no clinic. As long as no birth is recorded, she is in danger either way. */
function cameInLabour(call: Call, patientId: string, today: string): Running | undefined {
  if (/^m/i.test(call.table<Patient>('ehr:patients').get(patientId)?.gender ?? '')) return undefined;
  // An admission keeps the reason of the visit before it: what has ended since the first of them counts.
  const [visit] = call
    .table<Encounter>('ehr:encounters')
    .by('patientId', patientId)
    .filter(({ type, reasonForVisit }) => type !== 'OPD' && IN_LABOUR.test(reasonForVisit))
    .filter(({ startedAt }) => addDays(dayThere(call, startedAt), AFTER_BIRTH) >= today)
    .sort((a, b) => a.startedAt.localeCompare(b.startedAt));
  if (!visit) return undefined;
  const ended = call
    .table<Pregnancy>('ehr:pregnancies')
    .by('patientId', patientId)
    .some(({ status, closedAt }) => status !== 'active' && (closedAt ?? '') >= visit.startedAt);
  // A child that is born on the way has its birth entered afterwards.
  const bornFrom = addDays(dayThere(call, visit.startedAt), -1);
  if (ended || (lastBirth(call, patientId)?.at ?? '') >= bornFrom) return undefined;
  return { since: visit.startedAt };
}

function running(call: Call, patientId: string, today: string): Running | undefined {
  const registered = call
    .table<Pregnancy>('ehr:pregnancies')
    .by('patientId', patientId)
    .findLast(({ status }) => status === 'active');
  const dueOn = registered?.estimatedDeliveryDate.slice(0, 10);
  // No child that lives is born before.
  const viableFrom = dueOn && addDays(dueOn, -VIABLE_BEFORE_TERM);
  const isBorn = viableFrom && infantsAtClinic(call, patientId).some(({ at }) => at >= viableFrom);
  if (registered && dueOn && !isBorn && lastDayOf(registered) >= today)
    return { since: addDays(dueOn, -TERM_DAYS), dueOn };
  const told = toldAtClinic(call, patientId);
  const began = told?.dueOn ? addDays(told.dueOn, -TERM_DAYS) : told?.since;
  return began && addDays(began, LONGEST_DAYS) >= today ? told : cameInLabour(call, patientId, today);
}

/** Whoever comes to her bed next must not ask for a baby that died, nor take one that lives for dead. */
function lostChildren(call: Call, motherId: string, bornAt: string): PregnancyNow['lost'] {
  const entries = call
    .table<BirthEntry>('ehr:births')
    .by('motherId', motherId)
    .filter(({ dateOfBirth, dateOfDelivery }) => {
      const at = dateOfBirth ?? dateOfDelivery;
      return at !== undefined && dayThere(call, at) >= addDays(bornAt, -ONE_BIRTH);
    });
  const died = entries.filter(
    ({ recordType, childPatientId }) =>
      recordType === 'stillbirth' || call.table<Patient>('ehr:patients').get(childPatientId)?.isDeceased,
  ).length;
  // The other twin may have no entry yet.
  const born = Math.max(entries.length, ...entries.map(each => Number(each.numberOfBirths ?? 1)));
  return died > 0 ? { died, born } : undefined;
}

/**
 * Whether somebody is pregnant, or gave birth less than six weeks ago; nothing where nobody knows of it. Everybody who
 * treats her asks here, whichever clinic has found it.
 */
export function pregnancyNow(call: Call, patientId: unknown): PregnancyNow | undefined {
  const id = String(patientId);
  if (call.table<{ isDeceased?: boolean }>('ehr:patients').get(id)?.isDeceased) return undefined;
  const today = todayOf(call);
  const now = running(call, id, today);
  if (now) {
    const gestation = now.dueOn ? gestationOn(now.dueOn, today) : undefined;
    return { weeks: gestation?.weeks, days: gestation?.days, dueOn: now.dueOn };
  }
  const birth = lastBirth(call, id);
  const bornAt = birth && dayThere(call, birth.at);
  if (!bornAt || addDays(bornAt, AFTER_BIRTH) < today) return undefined;
  const lost = lostChildren(call, id, bornAt);
  return { bornAt, ...(birth.isOnOrBefore && { isOnOrBefore: true }), ...(lost && { lost }) };
}

export const isPregnant = (call: Call, patientId: unknown): boolean => {
  const pregnancy = pregnancyNow(call, patientId);
  return pregnancy !== undefined && !pregnancy.bornAt;
};

/** Whether somebody is or was pregnant since a day, and what tells it. */
export function pregnantSince(
  call: Call,
  patientId: unknown,
  since: string,
): { at: string; isNow: boolean } | undefined {
  const now = pregnancyNow(call, patientId);
  if (now && !now.bornAt) return { at: new Date().toISOString(), isNow: true };
  const ended = call
    .table<Pregnancy>('ehr:pregnancies')
    .by('patientId', String(patientId))
    .flatMap(each => (each.closedAt ? endedAt(each) : []));
  const at = [...ended, lastBirth(call, patientId)?.at ?? ''].sort().at(-1);
  return at && at >= since ? { at, isNow: false } : undefined;
}
