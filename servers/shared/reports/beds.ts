/*
 * Works out how full the wards were over a span of days. wardDays brings three sources into rows
 * of one shape: the kept nightly counts, counts worked out from the stays for later nights without
 * one, and the beds as they are now for today. The occupancy functions group these rows by day,
 * ward or weekday, and occupancyOf turns their sums into a share.
 */
import { startOfDay } from '../../kit/query';
import type { Call } from '../../kit/routes';
import { zoneOf } from '../../kit/wallClock';
import type { BedNight } from '../../sample/bedNights';
import type { Bed } from '../../sample/beds';
import type { Encounter } from '../../sample/encounters';
import { countBeds } from '../beds';
import { wardAt } from '../wardsOfStay';
import { countsOf, eachDay, groupsOf, type ReportDays, share } from './days';

type WardDay = Pick<BedNight, 'day' | 'wardId' | 'ward' | 'occupied' | 'total'>;

export const bedsHere = (call: Call) => call.table<Bed>('ehr:beds').by('facilityId', call.facilityId);

/** The wards as the bed board counts them now. */
function wardsNow(call: Call, today: string): WardDay[] {
  const wards = groupsOf(bedsHere(call), ({ wardId }) => wardId);
  return [...wards].map(([wardId, beds]) => {
    const { occupiedBeds: occupied, totalBeds: total } = countBeds(call, beds);
    return { day: today, wardId, ward: beds[0]!.wardName, occupied, total };
  });
}

/** Who lay in a bed at a moment, and in which ward. */
const wardsThen = (stays: readonly Encounter[], moment: string): string[] =>
  stays
    .filter(({ startedAt, endedAt }) => startedAt < moment && (endedAt ?? '~') >= moment)
    .map(stay => wardAt(stay, moment));

/** How full the wards were on the nights of which no count was kept, as the stays of then tell it. */
function nightsByStays(call: Call, days: readonly string[]): WardDay[] {
  if (days.length === 0) return [];
  const stays = call
    .table<Encounter>('ehr:encounters')
    .by('facilityId', call.facilityId)
    .filter(({ bedId, formerBeds }) => bedId || formerBeds);
  // Wards and bed totals are those of now, also for past nights; only the occupied beds are worked
  // out for each day. The empty day is replaced below.
  const wards = wardsNow(call, '');
  return days.flatMap(day => {
    const present = countsOf(wardsThen(stays, startOfDay(day, zoneOf(call), 1)), ward => ward);
    return wards.map(({ wardId, ward, total }) => {
      return { day, wardId, ward, total, occupied: present.get(ward) ?? 0 };
    });
  });
}

/** Each ward on each day: the midnights that are over, and today as it stands. */
export function wardDays(call: Call, { from, to, today }: ReportDays): WardDay[] {
  const kept = call.table<BedNight>('ehr:bed-nights').by('facilityId', call.facilityId);
  const last = kept.reduce((latest, { day }) => (day > latest ? day : latest), '');
  // Fills only nights after the last kept count: with counts up to the 3rd and today the 6th, the
  // 4th and 5th come from the stays. Without any kept count, last is empty and nothing is filled.
  const since = eachDay({ from, to }).filter(day => last && day > last && day < today);
  const nights = [
    ...kept.filter(({ day }) => day >= from && day <= to && day < today),
    ...nightsByStays(call, since),
  ];
  return to === today ? [...nights, ...wardsNow(call, today)] : nights;
}

/**
 * Adds up before dividing, so large wards weigh more: 2 of 2 and 3 of 8 beds make 5 of 10, not the
 * mean of both shares.
 */
export const occupancyOf = (rows: readonly Pick<WardDay, 'occupied' | 'total'>[]): number | null =>
  share(
    rows.reduce((sum, { occupied }) => sum + occupied, 0),
    rows.reduce((sum, { total }) => sum + total, 0),
  );

/** Occupied beds a day. */
export function occupancyByDay(call: Call, days: ReportDays) {
  const byDay = groupsOf(wardDays(call, days), ({ day }) => day);
  return eachDay(days).flatMap(date => {
    // A day without rows is left out instead of shown with no beds occupied.
    const rows = byDay.get(date);
    if (!rows) return [];
    const sum = (name: 'occupied' | 'total') => rows.reduce((all, row) => all + row[name], 0);
    return [{ date, percent: occupancyOf(rows), occupied: sum('occupied'), total: sum('total') }];
  });
}

/** The wards over the whole time, the fullest first. */
export function occupancyByWard(call: Call, days: ReportDays) {
  const wards = groupsOf(wardDays(call, days), ({ wardId }) => wardId);
  return [...wards]
    .map(([wardId, rows]) => {
      const { ward: name, total: totalBeds } = rows.at(-1)!;
      // Divides by the rows of this ward, not by the days asked for. The average is rounded below,
      // 20.5 to 21, while the percentage comes from the unrounded sums.
      const average = rows.reduce((sum, row) => sum + row.occupied, 0) / rows.length;
      return {
        wardId,
        name,
        totalBeds,
        occupiedBeds: Math.round(average),
        avgOccupancyPercent: occupancyOf(rows),
      };
    })
    .sort((a, b) => (b.avgOccupancyPercent ?? 0) - (a.avgOccupancyPercent ?? 0));
}

const WEEK = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday'];

/** How full each ward is on which day of the week. */
export function occupancyByWeekday(call: Call, days: ReportDays) {
  const wards = groupsOf(wardDays(call, days), ({ wardId }) => wardId);
  return [...wards].map(([wardId, rows]) => {
    // Noon in UTC keeps the weekday of the written date, wherever the server runs. WEEK begins
    // with Sunday because getUTCDay gives 0 for it.
    const weekdays = groupsOf(rows, ({ day }) => WEEK[new Date(`${day}T12:00:00Z`).getUTCDay()]!);
    return {
      wardId,
      name: rows[0]!.ward,
      ...Object.fromEntries([...weekdays].map(([weekday, own]) => [weekday, occupancyOf(own)])),
    };
  });
}
