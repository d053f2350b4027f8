import { beforeAll, beforeEach, describe, expect, test } from 'vitest';
import { getCurrentShift } from '#areas/nursing/services/shifts';
import { ROSTER_ROUTES } from '#areas/staff/services/rosterRoutes';
import { addDays, HOUR, localDay, momentsOf, mondayOf } from '#servers/shared/roster/times';
import { type Held, openWorld, type TestWorld } from '../../kit/testWorld';

const at = (route: keyof typeof ROSTER_ROUTES) => ROSTER_ROUTES[route][1];

let world: TestWorld;
const tokens: Record<string, string> = {};

async function ask(as: string, method: string, route: string, ids: string[] = [], body?: object) {
  tokens[as] ??= (await world.signIn(as)).token;
  const path = ids.reduce((sum, id) => sum.replace(/:\w+/, id), route);
  const response = await fetch(`${world.settings.apiBaseUrl}${path}`, {
    method,
    headers: { authorization: `Bearer ${tokens[as]}`, 'content-type': 'application/json' },
    body: body && JSON.stringify(body),
  });
  const answer = await response.json().catch(() => ({}));
  return { status: response.status, data: answer.data, body: answer };
}
const get = async (as: string, route: string, ids: string[] = []) => (await ask(as, 'GET', route, ids)).data;
const post = (as: string, route: string, ids: string[] = [], body: object = {}) =>
  ask(as, 'POST', route, ids, body);

const open = async () => {
  for (const name of Object.keys(tokens)) delete tokens[name];
  world = await openWorld({ sample: true });
};

describe('the way of a roster', () => {
  beforeAll(open);
  let period: string;
  let unit: Held;
  const slots = (): Promise<Held[]> => get('headnurse', at('periodSlots'), [period]);

  test('its places come from the needs of the unit, and nobody sees them before it is published', async () => {
    unit = (await world.records('ehr', 'wards')).find(each => each.name === 'Intensive Care Unit')!;
    const startDate = addDays(mondayOf(localDay(Date.now())), 14);
    const dates = { unitId: unit._id, unitType: 'ward', startDate, endDate: addDays(startDate, 27) };
    expect((await post('nurse', at('addPeriod'), [], dates)).status).toBe(403);
    const made = await post('headnurse', at('addPeriod'), [], dates);
    period = made.data._id;
    expect((await post('headnurse', at('addPeriod'), [], dates)).status).toBe(409);
    const { data } = await post('headnurse', at('generate'), [period]);
    expect(data.slotsCreated).toBe(28 * 3);
    expect((await post('headnurse', at('generate'), [period])).data).toMatchObject({
      slotsCreated: 0,
      slotsKept: 84,
    });
    const [place] = (await slots()).filter(each => each.assignedNurseId);
    const seen = await get(
      'headnurse',
      `${at('slots')}?unitId=${unit._id}&from=${startDate}&to=${startDate}`,
    );
    expect(place).toBeDefined();
    expect(seen).toEqual([]);
  });

  test('a rule is only broken with a reason, and a person is never in two places', async () => {
    const all = await slots();
    const late = all.find(each => each.assignedNurseId && (each.shiftDefinition as Held).code === 'N12')!;
    const next = all.find(
      each =>
        (each.shiftDefinition as Held).code === 'D12' &&
        each.shiftDate === addDays(String(late.shiftDate), 1) &&
        each.assignedNurseId !== late.assignedNurseId,
    )!;
    const body = { nurseId: late.assignedNurseId };
    const refused = await post('headnurse', at('assign'), [next._id], body);
    expect(refused.body).toMatchObject({ code: 'ROSTER_RULE_VIOLATION' });
    const accepted = { ...body, override: true, reason: 'Nobody else can ventilate' };
    expect((await post('headnurse', at('assign'), [next._id], accepted)).status).toBe(200);
    const twin = all.find(
      each =>
        each.shiftStart === next.shiftStart &&
        each._id !== next._id &&
        each.shiftDefinitionId === next.shiftDefinitionId,
    )!;
    expect((await post('headnurse', at('assign'), [twin._id], accepted)).body).toMatchObject({
      code: 'NOT_POSSIBLE',
    });
    const issues: Held[] = await get('headnurse', at('periodViolations'), [period]);
    expect(issues.find(each => each.slotId === next._id)).toMatchObject({
      wasOverridden: true,
      overrideReason: 'Nobody else can ventilate',
    });
  });

  test('only an administrator publishes, knowing the gaps; beds are covered in every ward shift of a long day', async () => {
    const [gap] = (await slots()).filter(each => each.assignedNurseId);
    await post('headnurse', at('vacate'), [gap!._id], { reason: 'Asked to swap' });
    const gaps = (await slots()).filter(each => !each.assignedNurseId).length;
    expect((await post('headnurse', at('publish'), [period], { allowGaps: true })).status).toBe(403);
    const refused = await post('admin', at('publish'), [period], { allowGaps: false });
    expect(refused.body).toMatchObject({ gaps });
    expect(refused.body.shortfall.length).toBeGreaterThan(0);
    const { data } = await post('admin', at('publish'), [period], { allowGaps: true });
    expect(data).toMatchObject({ gaps, assignedSlots: 84 - gaps });

    const day = (await slots()).find(
      each => each.assignedNurseId && (each.shiftDefinition as Held).code === 'D12',
    )!;
    const cover = async () =>
      (await world.records('ehr', 'nurse-ward-assignments'))
        .filter(
          each =>
            each.nurseId === day.assignedNurseId &&
            each.shiftDate === day.shiftDate &&
            each.wardId === unit._id &&
            !each.endedAt,
        )
        .map(each => [each.shiftType, each.bedIds]);
    const [bed] = (await world.records('ehr', 'beds')).filter(each => each.wardId === unit._id);
    expect(await cover()).toEqual([
      ['morning', []],
      ['afternoon', []],
    ]);
    // The ward gives out beds by its own shifts; at 14:00 they still have her.
    const given = { wardId: unit._id, shiftDate: day.shiftDate, shiftType: 'morning', bedIds: [bed!._id] };
    await ask('headnurse', 'POST', '/nurse-ward-assignments', [], { nurseId: day.assignedNurseId, ...given });
    const all = [
      ['morning', []],
      ['afternoon', [bed!._id]],
      ['morning', [bed!._id]],
    ];
    expect(await cover()).toEqual(all);
    expect((await post('headnurse', at('changePeriodStatus'), [period], { status: 'draft' })).status).toBe(
      400,
    );
    await post('headnurse', at('changePeriodStatus'), [period], { status: 'draft', reason: 'New needs' });
    expect(await cover()).toEqual([]);
    const told = (await world.records('ehr', 'notifications')).find(
      ({ title }) => title === 'Your shifts may change',
    );
    expect(told?.message).toContain('New needs');
    await post('admin', at('publish'), [period], { allowGaps: true });
    expect(await cover()).toEqual([
      ['morning', [bed!._id]],
      ['afternoon', [bed!._id]],
    ]);
  });
});

describe('the day of a nurse', () => {
  beforeEach(open);

  /** A place of a live ward roster, around now. */
  async function shiftOf(email: string, fields: object = {}) {
    const [periods, staff] = await Promise.all(
      ['roster-periods', 'staff'].map(table => world.records('ehr', table)),
    );
    const period = periods!.find(each => each.status === 'published' && each.unitType === 'ward')!;
    const person = staff!.find(each => each.email === email);
    const from = Date.now() - HOUR;
    const [row] = await world.put('ehr', 'roster-shifts', [
      {
        _id: `shift of ${email} ${JSON.stringify(fields).length}`,
        rosterPeriodId: period._id,
        unitId: period.unitId,
        unitType: 'ward',
        shiftDate: localDay(from),
        shiftStart: new Date(from).toISOString(),
        shiftEnd: new Date(from + 8 * HOUR).toISOString(),
        shiftDefinitionId: 'x',
        shiftDefinition: { code: 'X', label: 'Test' },
        roleRequired: 'Nurse',
        status: 'assigned',
        assignedNurseId: person?._id,
        facilityId: period.facilityId,
        ...fields,
      },
    ]);
    return row!;
  }
  /** Nobody else's shift of these hours is in the way. */
  async function alone(...emails: string[]) {
    const people = (await world.records('ehr', 'staff')).filter(each => emails.includes(String(each.email)));
    const places = await world.records('ehr', 'roster-shifts');
    const own = places.filter(each => people.some(person => person._id === each.assignedNurseId));
    await world.put(
      'ehr',
      'roster-shifts',
      own.map(({ _id }) => ({ _id, assignedNurseId: null })),
    );
    return people;
  }

  test('she clocks in, and leaves only after a handover or with a reason', async () => {
    await alone('nurse@velto.example');
    const shift = await shiftOf('nurse@velto.example');
    expect((await post('headnurse', at('clockIn'), [shift._id])).status).toBe(409);
    expect((await post('nurse', at('clockIn'), [shift._id])).status).toBe(200);
    expect((await post('nurse', at('clockOut'), [shift._id])).body).toMatchObject({
      code: 'HANDOVER_REQUIRED',
    });
    const said = { override: true, reason: 'At the bedside' };
    const nurse = shift.assignedNurseId;
    const cover = { nurseId: nurse, wardId: shift.unitId, bedIds: ['b1'], ...getCurrentShift() };
    // Another half hour of the ward's shift needs nobody else.
    const isEnding = getCurrentShift(new Date(Date.now() + HOUR / 2)).shiftType !== cover.shiftType;
    await world.put('ehr', 'nurse-ward-assignments', [{ _id: 'cover', ...cover }]);
    const day = localDay(String(shift.shiftStart));
    // Ill in the middle of it, she has her beds until she goes, and whoever has to find another nurse knows it.
    await post('headnurse', '/staff/:id/leave', [String(nurse)], { startDate: day, endDate: day });
    expect((await world.records('ehr', 'notifications')).map(({ title }) => title)).toContain(
      'Somebody on leave has beds now',
    );
    expect((await post('nurse', at('clockOut'), [shift._id], said)).status).toBe(200);
    const [left] = (await world.records('ehr', 'nurse-ward-assignments')).filter(
      ({ _id }) => _id === 'cover',
    );
    expect(left!.endedAt !== undefined).toBe(!isEnding);
    const rows: Held[] = await get('headnurse', `${at('attendance')}?from=${day}&to=${day}`);
    expect(rows.find(each => each.slotId === shift._id)).toMatchObject({
      state: 'left_early',
      handoverOverrideReason: 'At the bedside',
    });
  });

  test('nobody loses a shift while the whole hospital is silent', async () => {
    const clocks = await world.records('ehr', 'roster-attendance');
    await world.put(
      'ehr',
      'roster-attendance',
      clocks.map(({ _id }) => ({ _id, clockInAt: null, outcome: null })),
    );
    const shift = await shiftOf('nurse@velto.example');
    expect((await post('headnurse', at('noShowCheck'))).data).toEqual({ flagged: 0 });
    // One colleague had clocked in before the line broke.
    const clockInAt = new Date(Date.parse(String(shift.shiftStart)) - HOUR / 6).toISOString();
    const early = {
      _id: 'early',
      slotId: 'early',
      staffId: 'early',
      clockInAt,
      facilityId: shift.facilityId,
    };
    await world.put('ehr', 'roster-attendance', [early]);
    await post('headnurse', at('noShowCheck'));
    expect((await get('headnurse', at('slot'), [shift._id])).status).toBe('assigned');
    const other = await shiftOf('headnurse@velto.example');
    await post('headnurse', at('clockIn'), [other._id]);
    expect((await post('headnurse', at('noShowCheck'))).data.flagged).toBeGreaterThan(0);
    expect((await get('headnurse', at('slot'), [shift._id])).status).toBe('vacated');
    // She was there all the time: her shift is hers again.
    const times = { reason: 'The line was down', clockInAt: shift.shiftStart };
    expect((await post('headnurse', at('recordTimes'), [shift._id], times)).data).toEqual({ restored: true });
    expect((await get('headnurse', at('slot'), [shift._id])).assignedStaffName).toBe('Anna Wari');
  });

  test('whoever stepped in last night is entered in the morning, with a reason; what was worked stays', async () => {
    const [nurse, head] = await alone('nurse@velto.example', 'headnurse@velto.example');
    const ended = Date.now() - HOUR;
    const [shiftStart, shiftEnd] = [ended - 8 * HOUR, ended].map(time => new Date(time).toISOString());
    const hours = { shiftDate: localDay(ended - 8 * HOUR), shiftStart, shiftEnd };
    const { _id } = await shiftOf('nobody', { ...hours, status: 'vacated' });
    const body = { nurseId: nurse!._id };
    expect((await post('headnurse', at('offer'), [_id])).body).toMatchObject({ code: 'SHIFT_OVER' });
    expect((await post('headnurse', at('assign'), [_id], body)).body).toMatchObject({
      code: 'REASON_MISSING',
    });
    const told = async () => (await world.records('ehr', 'notifications')).length;
    const before = await told();
    const entered = await post('headnurse', at('assign'), [_id], { ...body, reason: 'Came when rung' });
    expect(entered.data).toMatchObject({ assignedNurseId: nurse!._id, status: 'assigned' });
    expect(await told()).toBe(before + 1);
    const other = { nurseId: head!._id, reason: 'Came too' };
    expect((await post('headnurse', at('assign'), [_id], other)).body).toMatchObject({ code: 'SHIFT_OVER' });
    const times = { reason: 'As she says', clockInAt: shiftStart, clockOutAt: shiftEnd };
    expect((await post('headnurse', at('recordTimes'), [_id], times)).status).toBe(200);
    const history: Held[] = await get('headnurse', at('attendanceHistory'), [_id]);
    expect(history.find(each => each.reason === 'Came when rung')?.text).toMatch(/^Entered afterwards/);
  });

  test('whoever is at work keeps the shift when its roster is taken back, and a closed draft was never live', async () => {
    await alone('nurse@velto.example');
    const shift = await shiftOf('nurse@velto.example');
    const period = String(shift.rosterPeriodId);
    const day = String(shift.shiftDate);
    const mine = async () =>
      (await get('nurse', `${at('mine')}?from=${day}&to=${day}`)).map(({ _id }: Held) => _id);
    await post('headnurse', at('changePeriodStatus'), [period], { status: 'draft', reason: 'New needs' });
    expect(await mine()).toEqual([shift._id]);
    const offered: Held[] = await get('nurse', at('myOffers'));
    expect(offered.filter(each => (each.unitName as string) === 'Medical Ward')).toEqual([]);
    await world.put('ehr', 'roster-periods', [{ _id: period, status: 'draft', liveUntil: null }]);
    await post('headnurse', at('changePeriodStatus'), [period], { status: 'closed' });
    expect(await mine()).toEqual([]);
  });

  test('whoever was called in is not asked to work before they have rested; beds on another ward are told', async () => {
    const [nurse] = await alone('nurse@velto.example');
    const soon = Date.now() + 5 * HOUR;
    const given = await world.records('ehr', 'nurse-ward-assignments');
    const shift = getCurrentShift(new Date(soon + 4 * HOUR));
    const beds = { nurseId: nurse!.userId, wardId: 'another', bedIds: ['b1', 'b2'] };
    await world.put('ehr', 'nurse-ward-assignments', [
      ...given.map(({ _id }) => ({ _id, endedAt: 'before' })),
      { _id: 'beds', ...beds, ...shift },
    ]);
    const [shiftStart, shiftEnd] = [soon, soon + 8 * HOUR].map(time => new Date(time).toISOString());
    const hours = { shiftDate: localDay(soon), shiftStart, shiftEnd };
    const { _id: slotId, facilityId } = await shiftOf('nurse@velto.example', hours);
    const entry = { _id: 'entry', staffId: nurse!._id, onCallDate: localDay(Date.now()), tier: 1 };
    await world.put('ehr', 'roster-on-call', [{ ...entry, status: 'scheduled', facilityId }]);
    const days = `?from=${entry.onCallDate}&to=${entry.onCallDate}`;
    expect(await get('nurse', at('myOnCall') + days)).toMatchObject([{ _id: 'entry' }]);
    expect(await get('headnurse', at('myOnCall') + days)).toEqual([]);
    const away = `startDate=${entry.onCallDate}&endDate=${entry.onCallDate}`;
    const impact = await get('headnurse', `${at('leaveImpact')}?staffId=${nurse!._id}&${away}`);
    expect(impact).toMatchObject({ worstSeverity: 'critical' });
    expect(impact.shifts).toContainEqual(
      expect.objectContaining({ shiftLabel: 'On call', assignedAfter: 0 }),
    );
    expect((await post('headnurse', at('callout'), ['entry'])).data.vacatedSlot).toBeTruthy();
    const people: Held[] = await get('headnurse', at('candidates'), [slotId]);
    expect(people.find(each => each.nurseId === nurse!._id)).toMatchObject({
      eligible: false,
      violations: [
        { code: 'MIN_REST' },
        { code: 'HAS_BEDS', message: 'Covers 2 beds of another ward then.' },
      ],
    });
  });

  test('a shift that is called off goes to the first who takes it', async () => {
    const tomorrow = addDays(localDay(Date.now()), 1);
    const hours = { shiftDate: tomorrow, ...momentsOf(tomorrow, { startTime: '06:00', endTime: '14:00' }) };
    const [, second] = (await world.records('ehr', 'staff')).filter(each => each.role === 'Nurse');
    await alone('nurse@velto.example', String(second!.email));
    const shift = await shiftOf('nurse@velto.example', hours);
    const reason = 'Can come from noon';
    const sick = { type: 'sick', startDate: tomorrow, endDate: tomorrow, wholeDay: true, reason };
    const reported = await post('nurse', at('reportAbsence'), [], sick);
    expect(reported.data.resolution).toEqual({ slotsVacated: 1 });
    const told = await world.records('ehr', 'notifications');
    expect(told.some(({ message }) => String(message).includes(reason))).toBe(true);
    await post('headnurse', at('offer'), [shift._id]);
    const offers: Held[] = await get(String(second!.email), at('myOffers'));
    const mine = offers.find(each => each.slotId === shift._id)!;
    expect((await post(String(second!.email), at('acceptOffer'), [mine._id])).status).toBe(200);
    expect((await post(String(second!.email), at('acceptOffer'), [mine._id])).status).toBe(409);
    expect((await get('headnurse', at('slot'), [shift._id])).assignedNurseId).toBe(second!._id);
  });

  test('the week of somebody has no shift of a draft', async () => {
    await alone('nurse@velto.example');
    const leaves = await world.records('ehr', 'leave-requests');
    await world.put(
      'ehr',
      'leave-requests',
      leaves.map(({ _id }) => ({ _id, status: 'rejected' })),
    );
    const today = localDay(Date.now());
    const shift = await shiftOf('nurse@velto.example', { shiftDate: today });
    const day = new Date(`${today}T12:00:00`).toLocaleDateString('en-US', { weekday: 'long' }).toLowerCase();
    const labels = async () => {
      const [row] = await get('headnurse', `/staff/roster/weekly?staffId=${shift.assignedNurseId}`);
      return (row.week[day]?.blocks ?? []).map(({ label }: Held) => label);
    };
    expect(await labels()).toEqual(['Test']);
    await world.put('ehr', 'roster-periods', [{ _id: shift.rosterPeriodId as string, status: 'draft' }]);
    expect(await labels()).toEqual([]);
  });

  test('whoever wants no news of rosters hears all the same that they are on call today', async () => {
    const { user } = await world.signIn('nurse');
    const today = localDay(Date.now());
    await world.put('ehr', 'roster-on-call', []);
    await ask('nurse', 'PATCH', '/settings/notification-matrix', [], {
      categories: { administrative: { inApp: false } },
    });
    const [nurse] = await alone('nurse@velto.example');
    for (const onCallDate of [today, addDays(today, 9)])
      await post('headnurse', at('addOnCall'), [], { onCallDate, tier: 4, staffId: nurse!._id });
    const isOnCall = ({ title }: Held) => title === 'You are on call';
    const made = (await world.records('ehr', 'notifications')).filter(
      each => each.recipientUserId === user.id,
    );
    expect(made.filter(isOnCall)).toHaveLength(2);
    expect((await get('nurse', '/notifications?limit=100')).filter(isOnCall)).toHaveLength(1);
  });

  test('whoever wants no news of rosters hears all the same that no extra nurse comes', async () => {
    const shift = await shiftOf('nurse@velto.example', { shiftDate: localDay(Date.now()) });
    const { unitId, shiftDate, shiftDefinitionId } = shift;
    await ask('headnurse', 'PATCH', '/settings/notification-matrix', [], {
      categories: { administrative: { inApp: false } },
    });
    const asked = { unitId, shiftDate, shiftDefinitionId, extraCount: 1, reason: 'Two on ventilators' };
    const { data } = await post('headnurse', at('askUplift'), [], asked);
    await post('admin', at('decideUplift'), [data._id], { approve: false });
    expect((await get('headnurse', '/notifications?limit=1'))[0].message).toMatch(/not granted/);
  });

  test('whoever is ill is rung by nobody and in no theatre, and a receptionist takes no shift of a nurse', async () => {
    const tomorrow = addDays(localDay(Date.now()), 1);
    const hours = { shiftDate: tomorrow, ...momentsOf(tomorrow, { startTime: '06:00', endTime: '14:00' }) };
    const [nurse] = await alone('nurse@velto.example');
    const shift = await shiftOf('nurse@velto.example', hours);
    const later = addDays(tomorrow, 1);
    for (const onCallDate of [tomorrow, later])
      await post('headnurse', at('addOnCall'), [], { onCallDate, tier: 3, staffId: nurse!._id });
    const times = [tomorrow, later].map(day => new Date(`${day}T09:00:00`).toISOString());
    const { facilityId } = shift;
    const bookings = times.map((scheduledStart, _id) => ({ _id: `op ${_id}`, scheduledStart, facilityId }));
    await world.put('ehr', 'theatre-bookings', bookings);
    const team = bookings.map(({ _id }) => ({ bookingId: _id, staffId: nurse!._id, role: 'scrub' }));
    await world.put('ehr', 'theatre-case-staff', team);
    const sick = { type: 'sick', startDate: tomorrow, endDate: tomorrow, wholeDay: true };
    await post('nurse', at('reportAbsence'), [], sick);
    const teams = (await world.records('ehr', 'theatre-case-staff')).filter(
      each => each.staffId === nurse!._id && String(each.bookingId).startsWith('op '),
    );
    expect(teams.map(each => each.bookingId)).toEqual(['op 1']);
    const statusOn = async (day: string) =>
      (await get('headnurse', `${at('onCall')}?date=${day}`)).find(
        (each: Held) => each.staffId === nurse!._id,
      )?.status;
    expect([await statusOn(tomorrow), await statusOn(later)]).toEqual(['stood_down', 'scheduled']);

    await post('headnurse', at('offer'), [shift._id]);
    const offer = (await world.records('ehr', 'roster-offers')).find(
      each => each.slotId === shift._id && each.status === 'open',
    )!;
    expect((await post('frontdesk', at('acceptOffer'), [offer._id])).body).toMatchObject({
      code: 'ROLE_MISMATCH',
    });
  });

  test('leave that is recorded for somebody who had asked for it is there once', async () => {
    const [nurse] = await alone('nurse@velto.example');
    const year = Number(localDay(Date.now()).slice(0, 4)) + 1;
    const days = { startDate: `${year}-05-03`, endDate: `${year}-05-05` };
    expect((await post('nurse', '/staff/leave-requests', [], { ...days, reason: '' })).status).toBe(200);
    const record = () =>
      post('headnurse', '/staff/:id/leave', [nurse!._id], { ...days, leaveType: 'annual', reason: 'Annual' });
    expect((await record()).data).toMatchObject({ status: 'approved' });
    expect((await record()).body).toMatchObject({ code: 'LEAVE_OVERLAP' });
    const there = (await world.records('ehr', 'leave-requests')).filter(
      each => each.staffId === nurse!._id && each.startDate === days.startDate,
    );
    expect(there).toMatchObject([{ status: 'approved', leaveType: 'annual' }]);
    const told = {
      recipientUserId: nurse!.userId,
      title: 'Leave granted',
      message: expect.stringMatching(/3.*5 May/),
    };
    expect(await world.records('ehr', 'notifications')).toContainEqual(expect.objectContaining(told));
  });

  test('whoever asks for leave after the deadline of their roster reads so, and so does whoever decides', async () => {
    const day = localDay(Date.now());
    const isNext = (each: Held) => each.status === 'draft' && String(each.startDate) > day;
    const { _id, startDate } = (await world.records('ehr', 'roster-periods')).find(isNext)!;
    const days = { startDate, endDate: startDate };
    const check = () =>
      get('nurse', `${at('leaveCheck')}?code=study&startDate=${startDate}&endDate=${startDate}`);
    const isWarned = async () =>
      (await check()).warnings.some((text: string) => /asked for until/.test(text));
    expect(await isWarned()).toBe(false);
    const requestCutoffAt = new Date(Date.now() - HOUR).toISOString();
    await world.put('ehr', 'roster-periods', [{ _id, requestCutoffAt }]);
    expect(await isWarned()).toBe(true);
    await post('nurse', '/staff/leave-requests', [], { ...days, reason: 'Study Leave' });
    const asked: Held[] = await get('headnurse', '/staff/leave-requests?status=pending');
    expect(asked.find(each => each.startDate === startDate && each.cutoffMissed)).toBeTruthy();
  });

  test('leave over New Year counts in each year with its own days, and next year has its own', async () => {
    const [nurse] = await alone('nurse@velto.example');
    const year = Number(localDay(Date.now()).slice(0, 4));
    const leave = { staffId: nurse!._id, leaveType: 'study', status: 'approved' };
    await world.put('ehr', 'leave-requests', [
      { ...leave, startDate: `${year - 1}-12-30`, endDate: `${year}-01-02` },
      { ...leave, startDate: `${year}-08-01`, endDate: `${year}-08-03` },
    ]);
    const balances: Held[] = await get('nurse', at('myLeaveBalances'));
    expect(balances.find(({ _id }) => _id === 'study')).toMatchObject({ taken: 5, available: 0 });
    const check = (start: string, end: string) =>
      get('nurse', `${at('leaveCheck')}?code=study&startDate=${start}&endDate=${end}`);
    expect(await check(`${year + 1}-06-01`, `${year + 1}-06-05`)).toMatchObject({ ok: true });
    expect(await check(`${year}-12-31`, `${year + 1}-01-01`)).toMatchObject({ ok: false });
  });
});

test('the sample hospital has something in each list', async () => {
  await open();
  const day = localDay(Date.now());
  const week = `?from=${addDays(day, -28)}&to=${day}`;
  const lists = await Promise.all(
    [
      `${at('uncovered')}?withinDays=28`,
      at('swapsToApprove'),
      at('exceptions'),
      `${at('onCall')}?date=${day}`,
      at('expiringCompetencies'),
      `${at('fairness')}${week}`,
    ].map(route => get('headnurse', route)),
  );
  expect(lists.map((list: Held[]) => list.length > 0)).toEqual(lists.map(() => true));
  const rows: Held[] = await get('headnurse', `${at('attendance')}${week}`);
  const states = new Set(rows.map(({ state }) => state));
  for (const state of [
    'completed',
    'left_early',
    'no_show',
    'called_off',
    'freed',
    'excused',
    'unfilled',
    'no_record',
  ])
    expect(states).toContain(state);
  expect((await get('nurse', `${at('mine')}${week}`)).length).toBeGreaterThan(5);
  expect((await ask('nurse', 'GET', `${at('uncovered')}?withinDays=28`)).status).toBe(200);
  expect((await ask('nurse', 'GET', at('swapsToApprove'))).status).toBe(403);
});
