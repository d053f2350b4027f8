import { type Filled, fillPlaces, type OpenPlace } from '#servers/shared/roster/fill';
import type { Attendance, Need, Period, Person, Place, Unit } from '#servers/shared/roster/records';
import { type Away, fitsRole, isBroken, type Turn, turnOf, violationsOf } from '#servers/shared/roster/rules';
import { addDays, daysBetween, isWeekend, momentsOf, mondayOf } from '#servers/shared/roster/times';
import { type Sample, sampleId } from '../kit/sample';
import { harbour } from './facilities';
import type { Leave } from './leave';
import { departmentNamed, wards } from './places';

const time = (
  code: string,
  label: string,
  startTime: string,
  endTime: string,
  colour: string,
  sortOrder: number,
) => {
  const _id = sampleId('shift time', code);
  const isNight = endTime <= startTime;
  return {
    _id,
    id: _id,
    code,
    label,
    startTime,
    endTime,
    colour,
    sortOrder,
    isNight,
    // As those who made them had it.
    timezone: Intl.DateTimeFormat().resolvedOptions().timeZone,
    facilityId: harbour._id,
  };
};

const TIMES = [
  time('AM', 'Morning', '06:00', '14:00', '#4599F6', 1),
  time('PM', 'Afternoon', '14:00', '22:00', '#F59E0B', 2),
  time('N', 'Night', '22:00', '06:00', '#7C5CFC', 3),
  time('D', 'Day', '08:00', '16:30', '#0EA5E9', 4),
  time('D12', 'Long day', '07:00', '19:00', '#14B8A6', 5),
  time('N12', 'Long night', '19:00', '07:00', '#6366F1', 6),
];
export const shiftTimes = (): object[] => TIMES;
const timeOf = (code: string) => TIMES.find(each => each.code === code)!;

type Needed = readonly [shift: string, role: string, count: number, days?: string];
export interface SampleUnit extends Unit {
  name: string;
  needs: readonly Needed[];
  belongs: (person: Person) => boolean;
}

const wardNamed = (name: string) => wards.find(each => each.name === name)!;
const isTheatreNurse = ({ title = '' }: Person) => /theatre/i.test(title);
const isNurse = ({ role }: Person) => /nurse/i.test(role);

const ward = (name: string, ...needs: Needed[]): SampleUnit => {
  const { _id, departmentId } = wardNamed(name);
  return {
    unitId: _id,
    unitType: 'ward',
    name,
    needs,
    belongs: each => isNurse(each) && !isTheatreNurse(each) && each.departmentId === departmentId,
  };
};
const department = (name: string, ...needs: Needed[]): SampleUnit => {
  const { _id } = departmentNamed(name);
  return {
    unitId: _id,
    unitType: 'department',
    name,
    needs,
    belongs: each =>
      (each.departmentId === _id && (!isNurse(each) || name === 'Emergency')) ||
      // The cash desk stands beside the front desk.
      (name === 'Outpatients' && each.role === 'Billing Officer'),
  };
};

const UNITS: readonly SampleUnit[] = [
  ward(
    'Medical Ward',
    ['AM', 'Head Nurse', 1, 'weekday'],
    ['AM', 'Nurse', 4],
    ['PM', 'Nurse', 3],
    ['N', 'Nurse', 2],
  ),
  ward('Surgical Ward', ['AM', 'Nurse', 3], ['PM', 'Nurse', 2], ['N', 'Nurse', 2]),
  ward('Intensive Care Unit', ['D12', 'Nurse', 2], ['N12', 'Nurse', 1]),
  department('Emergency', ['AM', 'Nurse', 1], ['PM', 'Nurse', 1], ['N', 'Nurse', 1], ['D', 'Doctor', 1]),
  department('Internal Medicine', ['D', 'Doctor', 3, 'weekday'], ['D', 'Doctor', 1, 'weekend']),
  department(
    'Outpatients',
    ['D', 'Doctor', 2, 'weekday'],
    ['D', 'Receptionist', 1, 'weekday'],
    ['D', 'Billing Officer', 1, 'weekday'],
    ['D', 'Support Staff', 2, 'weekday'],
  ),
  department('Radiology', ['D', 'Radiologist', 1, 'weekday'], ['D', 'Radiographer', 1, 'weekday']),
  department('Surgery', ['D', 'Doctor', 2, 'weekday'], ['D', 'Doctor', 1, 'weekend']),
  department('Paediatrics', ['D', 'Doctor', 1]),
  department('Obstetrics & Gynaecology', ['D', 'Doctor', 1]),
];

/** The first theatre has a team of its own; case teams are made of those who are rostered there. */
function unitsOf(sample: Sample): readonly SampleUnit[] {
  const [theatre] = sample.rows<{ name: string }>('ehr/operating-theatres');
  if (!theatre) return UNITS;
  return [
    ...UNITS,
    {
      unitId: theatre._id,
      unitType: 'theatre',
      name: theatre.name,
      needs: [['D', 'Nurse', 4, 'weekday']],
      belongs: isTheatreNurse,
    },
  ];
}

export function needs(sample: Sample): object[] {
  return unitsOf(sample).flatMap(({ unitId, unitType, needs: needed }) =>
    needed.map(([code, roleRequired, requiredCount, dayType = 'any']): Need & { _id: string } => ({
      _id: sampleId('staffing need', `${unitId} ${code} ${roleRequired} ${dayType}`),
      unitId,
      unitType,
      shiftDefinitionId: timeOf(code)._id,
      roleRequired,
      requiredCount,
      dayType,
      facilityId: harbour._id,
    })),
  );
}

const WEEKS = 4;
/** The weeks from the one before last are live; those before are history. */
const BEGINS = { closed: -6, published: -2, next: 2 };

export function periods(sample: Sample): object[] {
  const monday = mondayOf(sample.day());
  return unitsOf(sample).flatMap(({ unitId, unitType, name }) => {
    // One unit plans its next weeks, another one waits for an administrator, and the others have not begun.
    const next = { 'Medical Ward': 'draft', 'Surgical Ward': 'review' }[name];
    const all = [
      ['closed', BEGINS.closed],
      ['published', BEGINS.published],
      [next, BEGINS.next],
    ] as const;
    return all.flatMap(([status, week]): (Period & { _id: string })[] => {
      if (!status) return [];
      const startDate = addDays(monday, week * 7);
      return [
        {
          _id: sampleId('roster period', `${unitId} ${week}`),
          unitId,
          unitType,
          startDate,
          endDate: addDays(startDate, WEEKS * 7 - 1),
          status,
          ...(week === BEGINS.next && { requestCutoffAt: sample.time(3, 23, 59) }),
          facilityId: harbour._id,
        },
      ];
    });
  });
}

const isOn = (day: string, dayType = 'any') =>
  dayType === 'any' || dayType === (isWeekend(day) ? 'weekend' : 'weekday');

type Made = Place & { _id: string; id: string };

function placesOf(unit: SampleUnit, period: Period & { _id: string }): Made[] {
  return daysBetween(period.startDate, period.endDate).flatMap(day =>
    unit.needs.flatMap(([code, roleRequired, count, dayType]) =>
      isOn(day, dayType)
        ? Array.from({ length: count }, (_, at): Made => {
            const shift = timeOf(code);
            const _id = sampleId('roster place', `${unit.unitId} ${day} ${code} ${roleRequired} ${at}`);
            return {
              _id,
              id: _id,
              rosterPeriodId: period._id,
              unitId: unit.unitId,
              unitType: unit.unitType,
              shiftDate: day,
              ...momentsOf(day, shift),
              shiftDefinitionId: shift._id,
              shiftDefinition: shift,
              roleRequired,
              status: 'open',
              explanation: { reason: 'AWAITING_ASSIGNMENT', detail: 'Nobody has been picked for it yet.' },
              facilityId: harbour._id,
            };
          })
        : [],
    ),
  );
}

interface Roster {
  places: Made[];
  attendance: (Attendance & { _id: string })[];
}
const rosters = new WeakMap<Sample, Roster>();

const given = (place: Made, { staffId, explanation }: Omit<Filled, 'slotId'>): Made => ({
  ...place,
  status: 'assigned',
  assignedNurseId: staffId,
  explanation,
});
const freed = (place: Made, reason: string, detail: string): Made => ({
  ...place,
  status: 'vacated',
  assignedNurseId: null,
  explanation: { reason, detail },
});

const openAgain = (place: Made): Made => ({
  ...place,
  status: 'open',
  assignedNurseId: null,
  explanation: { reason: 'NO_CANDIDATE', detail: 'Nobody was free for it when the roster was made.' },
});

/** What went otherwise than planned on these days of the medical ward: who was put there against a rule, and who left. */
function disturb(sample: Sample, places: Map<string, Made>): void {
  const unit = wardNamed('Medical Ward')._id;
  const on = (day: number, code: string) =>
    [...places.values()].filter(
      each =>
        each.unitId === unit &&
        each.shiftDate === sample.day(day) &&
        each.shiftDefinitionId === timeOf(code)._id &&
        each.assignedNurseId,
    );
  const put = (place: Made | undefined) => place && places.set(place._id, place);
  const tooSoon = (day: number, overrideReason?: string) => {
    const [late] = on(day, 'PM');
    const early = on(day + 1, 'AM').find(each => each.roleRequired === 'Nurse');
    if (!late?.assignedNurseId || !early) return;
    put({
      ...given(early, { staffId: late.assignedNurseId, explanation: { assignedBy: 'manual' } }),
      overrideReason,
    });
  };
  tooSoon(4);
  tooSoon(7, 'She asked for it: her course begins on the next day.');
  // Somebody who works at the same hour elsewhere.
  const [night] = on(5, 'N');
  const other = on(5, 'PM').at(-1);
  if (night && other?.assignedNurseId)
    put(given(night, { staffId: other.assignedNurseId, explanation: { assignedBy: 'manual' } }));
  const [sick] = on(1, 'PM').slice(1);
  const [rest] = on(2, 'N');
  if (sick) put(freed(sick, 'VACATED_BY_UNAVAILABILITY', 'Whoever had it is on sick leave.'));
  if (rest) put(freed(rest, 'POST_CALLOUT_REST', 'Whoever had it was called in during the night before.'));
  for (const [day, code] of [
    [3, 'AM'],
    [9, 'PM'],
    [9, 'N'],
  ] as const) {
    const open = on(day, code).at(-1);
    if (open) put(openAgain(open));
  }
  // What nobody was free for in the next roster, and one place whose nurse has less rest than she should.
  const draft = BEGINS.next * 7 - ((new Date(`${sample.day()}T12:00`).getDay() + 6) % 7);
  for (const [day, code, count] of [
    [1, 'PM', 1],
    [3, 'N', 1],
    [5, 'AM', 2],
    [9, 'N', 1],
    [13, 'PM', 1],
    [19, 'N', 1],
  ] as const)
    for (const place of on(draft + day, code).slice(-count)) put(openAgain(place));
  tooSoon(draft + 15);
  const cancelled = on(6, 'AM').at(-1);
  if (cancelled) put({ ...cancelled, status: 'cancelled', assignedNurseId: null });
}

/** Whoever signs in as the nurse has patients at every hour: her roster says that she works now, too. */
function putOnDuty(places: Map<string, Made>, nurseId: string): void {
  const now = Date.now();
  const all = [...places.values()];
  const running = all.filter(
    ({ shiftStart, shiftEnd }) => Date.parse(shiftStart) <= now && now < Date.parse(shiftEnd),
  );
  if (running.some(each => each.assignedNurseId === nurseId)) return;
  const place = running.find(
    each =>
      each.unitId === wardNamed('Medical Ward')._id && each.roleRequired === 'Nurse' && each.assignedNurseId,
  );
  if (!place) return;
  const give = (to: Made, staffId: string) =>
    places.set(to._id, given(to, { staffId, explanation: { assignedBy: 'manual' } }));
  // Whoever had it works her other shift of this day.
  const other = all.find(each => each.assignedNurseId === nurseId && each.shiftDate === place.shiftDate);
  if (other) give(other, place.assignedNurseId!);
  give(place, nurseId);
}

/** Those who sign in by the name of their role clock in themselves. */
const SIGN_IN = /^(nurse|headnurse|doctor|frontdesk|billing|radiologist|radiographer)@/;

/**
 * The clock of the last weeks. That of today is there from the beginning; nobody sees an hour of it before it has come.
 */
function clocks(sample: Sample, places: Map<string, Made>, people: ReadonlyMap<string, Person>) {
  const dice = sample.dice('attendance');
  const today = sample.day();
  const rows: (Attendance & { _id: string })[] = [];
  for (const place of [...places.values()]) {
    const { _id: slotId, assignedNurseId: staffId, shiftStart, shiftEnd, shiftDate } = place;
    if (!staffId || shiftDate > today) continue;
    const row = { _id: sampleId('attendance', slotId), slotId, staffId, facilityId: harbour._id };
    const after = (moment: string, minutes: number) =>
      new Date(Date.parse(moment) + minutes * 60_000).toISOString();
    const chance = dice.next();
    const [came, left] = [dice.int(-12, 3), dice.int(0, 20)];
    if (SIGN_IN.test(people.get(staffId)?.email ?? '') && shiftDate >= addDays(today, -1)) continue;
    const clockInAt = after(shiftStart, chance > 0.9 ? 25 : came);
    const worked = { ...row, clockInAt, clockOutAt: after(shiftEnd, left) };
    if (chance < 0.015) continue; // nobody has noted anything
    if (chance < 0.03) rows.push({ ...worked, clockOutAt: null });
    else if (chance < 0.05) rows.push({ ...worked, clockOutAt: after(shiftEnd, -45) });
    else if (chance < 0.06)
      rows.push({ ...row, outcome: 'excused', notes: 'Her child was in the hospital.' });
    // Of today nobody can know yet.
    else if (chance < 0.075 && shiftDate < today) {
      rows.push({ ...row, outcome: 'no_show' });
      places.set(slotId, freed(place, 'NO_SHOW', 'Nobody clocked in for it.'));
    } else if (chance < 0.095) {
      rows.push({ ...row, outcome: 'called_off', absenceType: 'sick' });
      places.set(slotId, freed(place, 'VACATED_BY_UNAVAILABILITY', 'Called off: sick.'));
    } else if (chance < 0.1) {
      rows.push({ ...row, outcome: 'freed', notes: 'Needed on another ward.' });
      places.set(slotId, freed(place, 'VACATED_BY_MANAGER', 'Taken off by a manager.'));
    } else rows.push(worked);
  }
  return rows;
}

/** Made at once: who works where depends on everybody's other shifts. */
function rosterOf(sample: Sample): Roster {
  const made = rosters.get(sample);
  if (made) return made;
  const people = sample
    .rows<Person>('ehr/staff')
    .filter(each => each.facilityId === harbour._id)
    // A large hospital has the same wards, and more people than they need.
    .slice(0, 160);
  const turns = new Map<string, Turn[]>(people.map(({ _id }) => [_id, []]));
  const away = new Map<string, Away[]>();
  for (const leave of sample.rows<Leave>('ehr/leave-requests'))
    if (leave.status.startsWith('approved'))
      away.set(leave.staffId, [...(away.get(leave.staffId) ?? []), leave]);

  const places = new Map<string, Made>();
  for (const unit of unitsOf(sample)) {
    const pool = people.filter(unit.belongs);
    for (const period of sample.rows<Period>('ehr/roster-periods')) {
      if (period.unitId !== unit.unitId) continue;
      const all = placesOf(unit, period);
      for (const place of all) places.set(place._id, place);
      const { filled } = fillPlaces(
        all.map((place): OpenPlace => ({ turn: turnOf(place), roleRequired: place.roleRequired })),
        {
          people: pool.filter(person => unit.needs.some(([, role]) => fitsRole(person, role))),
          turnsOf: id => turns.get(id) ?? [],
          awayOf: id => away.get(id) ?? [],
        },
      );
      for (const each of filled) places.set(each.slotId, given(places.get(each.slotId)!, each));
    }
  }
  disturb(sample, places);
  const ownNurse = people.find(each => each.email?.startsWith('nurse@'));
  if (ownNurse) putOnDuty(places, ownNurse._id);
  const attendance = clocks(sample, places, new Map(people.map(each => [each._id, each])));
  const roster = { places: [...places.values()], attendance };
  rosters.set(sample, roster);
  return roster;
}

export const rosterShifts = (sample: Sample): object[] => rosterOf(sample).places;
export const attendance = (sample: Sample): object[] => rosterOf(sample).attendance;

/** Swaps in each of their states; two wait for a manager, and one of them breaks a rule. */
export function swaps(sample: Sample): object[] {
  const people = new Map(sample.rows<Person>('ehr/staff').map(each => [each._id, each]));
  const unit = wardNamed('Medical Ward')._id;
  const coming = rosterOf(sample)
    .places.filter(each => each.unitId === unit && each.roleRequired === 'Nurse' && each.assignedNurseId)
    .filter(each => each.shiftDate > sample.day(1) && each.shiftDate < sample.day(12));
  const own = [...people.values()].find(each => each.email?.startsWith('nurse@'));
  const isOwn = (place: Made) => place.assignedNurseId === own?._id;
  const turns = new Map<string, Turn[]>();
  for (const each of rosterOf(sample).places) {
    const id = each.assignedNurseId;
    if (id) turns.set(id, [...(turns.get(id) ?? []), turnOf(each)]);
  }
  /** What would speak against somebody's taking over a place: "", "hard" or "blocking". */
  const against = (place: Made, id: string): string | undefined => {
    const person = people.get(id);
    const checked = { turns: turns.get(id) ?? [], away: [] };
    if (!person) return undefined;
    const found = violationsOf(turnOf(place), 'Nurse', { person, ...checked }).filter(isBroken);
    return found.some(({ severity }) => severity === 'blocking') ? 'blocking' : (found[0]?.severity ?? '');
  };
  const others = coming.filter(each => !isOwn(each));
  const pair = (mine: Made | undefined, rule: '' | 'hard', wanted = others) =>
    mine && {
      mine,
      theirs: wanted.find(
        ({ assignedNurseId: id }) => id && id !== mine.assignedNurseId && against(mine, id) === rule,
      ),
    };
  const mine = coming.filter(isOwn);
  const rows = [
    [pair(others[3], ''), 'pending_approval', 'My sister gets married.'],
    [pair(others[14], 'hard'), 'pending_approval', 'A course in town.'],
    [pair(mine[1], ''), 'pending_counterparty', 'My son has a school day.'],
    [
      pair(
        others.find(each => own && against(each, own._id) === ''),
        '',
        mine,
      ),
      'pending_counterparty',
      'I have to see the dentist.',
    ],
    [pair(mine[2], ''), 'approved', ''],
  ] as const;
  return rows.flatMap(([found, status, reason], at) => {
    if (!found?.theirs) return [];
    const _id = sampleId('shift swap', at);
    return [
      {
        _id,
        id: _id,
        requesterId: found.mine.assignedNurseId,
        requesterSlotId: found.mine._id,
        counterpartyId: found.theirs.assignedNurseId,
        status,
        reason,
        facilityId: harbour._id,
        createdAt: sample.time(-1, 9 + at),
      },
    ];
  });
}

/** Who is rung at night: from the evening of a day until the next morning. */
export function onCall(sample: Sample): object[] {
  const doctors = sample
    .rows<Person>('ehr/staff')
    .filter(each => /doctor|physician/i.test(each.role) && each.facilityId === harbour._id);
  const roles = ['Surgeon', 'Physician', ''];
  // Whoever signs in to try things out reads that they are on call, and is the last to be rung.
  const named = [/^surgeon$/i, /^physician$/i, /^physician, internal/i];
  return [-2, -1, 0, 1, 2, 3, 4, 5, 6].flatMap(day =>
    [1, 2, 3].flatMap(tier => {
      const able = doctors.filter(each => named[tier - 1]!.test(each.title ?? ''));
      const person = able[(day + 2 + tier) % Math.max(1, able.length)];
      if (!person) return [];
      const _id = sampleId('on call', `${day} ${tier}`);
      const wasCalled = day === -2 && tier === 1;
      return [
        {
          _id,
          id: _id,
          onCallDate: sample.day(day),
          tier,
          staffId: person._id,
          role: roles[tier - 1],
          status: wasCalled ? 'called_out' : 'scheduled',
          ...(wasCalled && {
            calledAt: sample.time(-1, 1, 10),
            releasedAt: sample.time(-1, 4, 40),
            hoursWorked: 3.5,
          }),
          facilityId: harbour._id,
        },
      ];
    }),
  );
}

/** Four on, four off, and every second weekend. */
export function lines(sample: Sample): object[] {
  const { _id: unitId } = wardNamed('Medical Ward');
  const cell = (week: number, dayOfWeek: number, code: string) => ({
    week,
    dayOfWeek,
    shiftDefinitionId: timeOf(code)._id,
  });
  const _id = sampleId('roster line', 'A');
  return [
    {
      _id,
      id: _id,
      name: 'Medical Ward — Line A',
      cycleWeeks: 2,
      pattern: [
        ...[0, 1, 2, 3].map(day => cell(0, day, 'AM')),
        ...[1, 2, 3, 4, 5].map(day => cell(1, day, 'PM')),
      ],
      unitId,
      unitType: 'ward',
      facilityId: harbour._id,
      createdAt: sample.time(-60),
    },
  ];
}

export function lineMembers(sample: Sample): object[] {
  const [line] = sample.rows('ehr/roster-templates');
  const nurses = sample
    .rows<Person>('ehr/staff')
    .filter(UNITS[0]!.belongs)
    .filter(({ role }) => role === 'Nurse');
  if (!line) return [];
  return nurses.slice(3, 5).map((person, at) => {
    const _id = sampleId('line member', at);
    return {
      _id,
      id: _id,
      templateId: line._id,
      staffId: person._id,
      anchorDate: addDays(mondayOf(sample.day()), (BEGINS.next + at) * 7),
      facilityId: harbour._id,
    };
  });
}

/** Open shifts that are offered: one to whoever is first, one for a manager to choose. */
export function openOffers(sample: Sample): object[] {
  const periods = sample.rows<Period & { _id: string }>('ehr/roster-periods');
  const live = periods.filter(({ status }) => status === 'published').map(({ _id }) => _id);
  const open = rosterOf(sample)
    .places.filter(each => !each.assignedNurseId && each.status !== 'cancelled')
    .filter(each => live.includes(each.rosterPeriodId))
    .filter(each => each.shiftDate > sample.day(1) && each.shiftDate < sample.day(13))
    .slice(0, 4);
  return open.map((place, at) => {
    const _id = sampleId('open shift', at);
    const mode = at % 2 ? 'admin_pick' : 'first';
    return { _id, id: _id, slotId: place._id, mode, status: 'open', acceptedBy: [], facilityId: harbour._id };
  });
}

const CERTIFICATES = [
  ['bls', 'BLS', true],
  ['acls', 'ACLS', true],
  ['icu_certified', 'ICU Certified', false],
  ['ot_scrub_trained', 'OT / Scrub Trained', false],
] as const;

export const competencies = (): object[] =>
  CERTIFICATES.map(([code, label, requiresRenewal]) => {
    const _id = sampleId('competency', code);
    return { _id, id: _id, code, label, requiresRenewal };
  });

/** Most can resuscitate; the certificates of a few run out. */
export function heldCompetencies(sample: Sample): object[] {
  return sample
    .rows<Person>('ehr/staff')
    .filter(isNurse)
    .slice(0, 40)
    .map((person, at) => {
      const _id = sampleId('held competency', at);
      const expiresAt = sample.day(at === 3 ? -6 : at === 7 ? 9 : at === 11 ? 30 : 120 + at * 9);
      const competencyId = sampleId('competency', 'bls');
      return { _id, id: _id, staffId: person._id, competencyId, certifiedAt: sample.day(-300), expiresAt };
    });
}
