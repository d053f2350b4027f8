/*
 * Produces the returns about ward stays, beds and deaths. Admissions, discharges and deaths are
 * three separate selections for the same period, so a stay may add to one of them and not to the
 * others. The ward tables join these by ward name, with stays that moved credited to the first
 * ward on arrival and the last on leaving. The state of the wards at the end of the period is
 * worked out separately from the moves and the counted beds.
 */
import { ageOf } from '#core/kit/dates';
import type { Call } from '../../kit/routes';
import type { Fields } from '../../kit/table';
import type { Encounter } from '../../sample/encounters';
import type { Ward } from '../../sample/places';
import { dischargesIn } from '../census';
import { occupancyOf, wardDays } from '../reports/beds';
import { countsOf, groupsOf, mean, type ReportDays } from '../reports/days';
import { deathsIn, NO_WARD, wardDeathsIn } from '../reports/deaths';
import { admissionsAndDischarges, type Visit, visitsIn } from '../reports/visits';
import { movesOf, wardsOfStay } from '../wardsOfStay';
import { byAge, bySex, ranked, sexOf, topDiagnoses } from './people';
import { peopleOf } from './visitReturns';

const DAY = 86_400_000;
/**
 * Gives fractions of a day: 36 hours are 1.5. An end before the start counts as 0. Only for stays
 * that have ended, as otherwise the result is not a number.
 */
const daysOf = ({ startedAt, endedAt = '' }: Visit) =>
  Math.max(0, Date.parse(endedAt) - Date.parse(startedAt)) / DAY;

/**
 * Goes by the day on which a stay ended, whenever it began.
 */
const leftIn = (call: Call, { isIn }: ReportDays): Visit[] =>
  dischargesIn(call, '').filter(stay => stay.type === 'IPD' && isIn(stay.endedAt));

/** Through which door somebody came into a ward. */
function sourceOf(call: Call, stay: Visit): string {
  // An emergency visit counts if it began together with the stay or less than 48 hours before it.
  // After a visit on Monday at 10:00, an admission on Wednesday at 09:59 still came through that
  // door, one at 10:00 did not.
  const fromEmergency = call
    .table<Encounter>('ehr:encounters')
    .by('patientId', stay.patientId)
    .some(
      each =>
        each.type === 'ED' &&
        each.startedAt <= stay.startedAt &&
        Date.parse(stay.startedAt) - Date.parse(each.startedAt) < 2 * DAY,
    );
  return fromEmergency ? 'Emergency department' : 'Clinic or home';
}

/**
 * Relies on the wording of sourceOf: if its label no longer began with "Emergency", stays that
 * came that way would turn into planned ones.
 */
const kindOf = (call: Call, stay: Visit) =>
  stay.admissionType === 'emergency' || sourceOf(call, stay).startsWith('Emergency')
    ? 'Emergency'
    : 'Planned';

/**
 * With || an empty ward name also falls under NO_WARD, so that no stay drops out of the ward
 * tables.
 */
const firstWard = (stay: Visit) => wardsOfStay(stay)[0].ward || NO_WARD;
const lastWard = (stay: Visit) => wardsOfStay(stay).at(-1)!.ward || NO_WARD;

/** Whoever moves was admitted to their first ward, and leaves from the last one. */
function wardRows(call: Call, days: ReportDays) {
  const came = groupsOf(visitsIn(call, days, 'IPD'), firstWard);
  const left = groupsOf(leftIn(call, days), lastWard);
  const died = groupsOf(wardDeathsIn(call, days), ({ ward }) => ward);
  // Joins the names from all three groups, so a ward with nothing but a death still gets its row.
  const wards = [...new Set([...came.keys(), ...left.keys(), ...died.keys()])].sort();
  // The average covers stays that left from this ward, each with its full length. Somebody with 4
  // days in one ward and 2 in the next adds 6 days to the second and nothing to the first.
  return wards.map(ward => ({
    ward,
    admissions: came.get(ward)?.length ?? 0,
    discharges: left.get(ward)?.length ?? 0,
    deaths: died.get(ward)?.length ?? 0,
    avgLos: mean((left.get(ward) ?? []).map(daysOf), 1),
  }));
}

/**
 * Uses the same three selections as wardRows, which lets the ward rows add up to these totals.
 */
const totalsOf = (call: Call, days: ReportDays) => ({
  totalAdmissions: visitsIn(call, days, 'IPD').length,
  totalDischarges: leftIn(call, days).length,
  totalDeaths: wardDeathsIn(call, days).length,
});

export function admissionsMonth(call: Call, days: ReportDays): Fields {
  const stays = visitsIn(call, days, 'IPD');
  return {
    ...totalsOf(call, days),
    admissionsByWard: wardRows(call, days),
    admissionsByType: ranked(stays, stay => kindOf(call, stay), 'type'),
    admissionsBySource: ranked(stays, stay => sourceOf(call, stay), 'source'),
  };
}

/**
 * Ages are those at the start of the stay. The average length comes from admissionsAndDischarges
 * and not from the ward rows.
 */
export function inpatientMonth(call: Call, days: ReportDays): Fields {
  const stays = visitsIn(call, days, 'IPD');
  return {
    ...totalsOf(call, days),
    avgLos: admissionsAndDischarges(call, days).avgLos,
    byAgeGender: byAge(peopleOf(call, stays)),
    topDiagnoses: topDiagnoses(stays),
    byAdmissionType: ranked(stays, stay => kindOf(call, stay), 'type'),
  };
}

/** How full the wards were when the time was over. */
const wardsAtEnd = (call: Call, days: ReportDays) => wardDays(call, { ...days, from: days.to });

/** In which ward each of those lay who were there when the time was over. */
const wardsThen = (stays: readonly Visit[], { to, dayOf }: ReportDays): string[] =>
  stays
    .filter(({ startedAt, endedAt }) => dayOf(startedAt) <= to && (!endedAt || dayOf(endedAt) > to))
    .map(stay => wardsOfStay(stay).findLast(({ since }) => dayOf(since) <= to)?.ward || NO_WARD);

/**
 * Puts the movements of the period and the census at its end side by side for each ward.
 */
export function wardTally(call: Call, days: ReportDays): Fields {
  // Takes in stays from before the period too, since their patients may move during it or still be
  // there at its end.
  const all = call
    .table<Encounter>('ehr:encounters')
    .by('facilityId', call.facilityId)
    .filter(({ type }) => type === 'IPD');
  const moves = all.flatMap(movesOf).filter(({ at }) => days.isIn(at));
  // One move counts twice here, out of one ward and into another, but once in totalTransfers.
  const [movedIn, movedOut] = [
    countsOf(moves, ({ to }) => to || NO_WARD),
    countsOf(moves, ({ from }) => from || NO_WARD),
  ];
  // Beds that nobody has counted are not empty.
  const counted = wardsAtEnd(call, days);
  // Places each stay by its last move up to the final day. Somebody in ward A since the 1st and in
  // B from the 20th counts for A if the period ends on the 15th.
  const census = countsOf(wardsThen(all, days), ward => ward);
  const known = new Map(wardRows(call, days).map(row => [row.ward, row]));
  // Keeps emergency wards from getting a row merely for having beds; they still get one through
  // stays or moves. A ward that is not in the table passes as one for stays.
  const isForStays = ({ wardId }: { wardId: string }) =>
    call.table<Ward>('ehr:wards').get(wardId)?.type !== 'emergency';
  // Wards with beds but no movement are added, so that they show zeros instead of being absent.
  const wards = new Set([
    ...[known, movedIn, movedOut, census].flatMap(each => [...each.keys()]),
    ...counted.filter(isForStays).map(({ ward }) => ward),
  ]);
  const stays = visitsIn(call, days, 'IPD');
  return {
    ...totalsOf(call, days),
    totalTransfers: moves.length,
    dailyTally: [...wards].sort().map(ward => {
      // A ward known only from moves, census or beds has no row in known, hence the zeros.
      const { admissions = 0, discharges = 0, deaths = 0 } = known.get(ward) ?? {};
      return {
        ward,
        admissions,
        discharges,
        deaths,
        transfersIn: movedIn.get(ward) ?? 0,
        transfersOut: movedOut.get(ward) ?? 0,
        census: counted.length > 0 ? (census.get(ward) ?? 0) : undefined,
      };
    }),
    bySource: ranked(stays, stay => sourceOf(call, stay), 'source'),
    byDisposition: [
      { disposition: 'Went home or elsewhere', count: leftIn(call, days).length },
      { disposition: 'Died', count: wardDeathsIn(call, days).length },
    ],
  };
}

export function hospitalMonth(call: Call, days: ReportDays): Fields {
  const wards = wardsAtEnd(call, days);
  // Beds that nobody has counted are not none.
  const sum = (name: 'occupied' | 'total') =>
    wards.length > 0 ? wards.reduce((all, row) => all + row[name], 0) : undefined;
  const { admissions, discharges, avgLos } = admissionsAndDischarges(call, days);
  const visits = visitsIn(call, days);
  // Takes stays that touch the period at either end: one from 28 January to 3 February counts in
  // both months.
  const treated = call
    .table<Encounter>('ehr:encounters')
    .by('facilityId', call.facilityId)
    .filter(
      each =>
        each.type === 'IPD' &&
        days.dayOf(each.startedAt) <= days.to &&
        (!each.endedAt || days.dayOf(each.endedAt) >= days.from),
    );
  // ipdTotal counts patients, each once, whereas opdTotal and edTotal count visits, so the three
  // are not to be added up as people.
  return {
    totalBeds: sum('total'),
    occupiedBeds: sum('occupied'),
    occupancyPercent: occupancyOf(wards),
    ipdTotal: new Set(treated.map(({ patientId }) => patientId)).size,
    opdTotal: visits.filter(({ type }) => type === 'OPD').length,
    edTotal: visits.filter(({ type }) => type === 'ED').length,
    admissions,
    discharges,
    avgLos,
    deaths: deathsIn(call, days).length,
  };
}

export function deathsMonth(call: Call, days: ReportDays): Fields {
  // Reshapes each death into what bySex and byAge need, with the age on the day of death. The
  // personal record and the time of death are taken out here and do not reach the result.
  const deaths = deathsIn(call, days).map(({ id, person, diedAt, ...death }) => ({
    patientId: id,
    sex: sexOf(person.gender),
    ...death,
    years: ageOf(person.dateOfBirth as string, new Date(diedAt)),
  }));
  // Grouped by the wording of the cause; the code shown below is that of the first death in the
  // group.
  const causes = groupsOf(deaths, ({ cause }) => cause);
  return {
    totalDeaths: deaths.length,
    ...bySex(deaths),
    byWard: [...groupsOf(deaths, ({ ward }) => ward)].map(([ward, own]) => ({
      ward,
      count: own.length,
      ...bySex(own),
    })),
    byAgeGroup: byAge(deaths),
    topCauses: [...causes]
      .map(([cause, own]) => ({ cause, icdCode: own[0]!.icdCode, count: own.length }))
      .sort((a, b) => b.count - a.count),
  };
}
