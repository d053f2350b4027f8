import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs';
import { expect, onTestFinished, test } from 'vitest';
import { openWorld } from '#servers/kit/testWorld';
import { hilltop } from '#servers/sample/facilities';

type Row = { _id: string } & Record<string, unknown>;

test('what is shared less is less of the record too', async () => {
  const world = await openWorld({ sample: true });
  onTestFinished(async () => {
    await world.close();
  });
  const { token, facilityId } = await world.signIn('admin');
  const records = (table: string) => world.records<Row>('ehr', table);
  const sent = (await records('referrals')).find(
    each =>
      each.referredFromFacility === facilityId &&
      each.referredToFacility !== facilityId &&
      each.channel !== 'external' &&
      ['sent', 'received', 'accepted', 'arrived', 'in_care'].includes(String(each.status)),
  )!;
  await world.put('ehr', 'referrals', [{ _id: sent._id, requestedScope: { preset: 'recent' } }]);
  const { _id: referralId, patientId, referredToFacility: requestingFacilityId } = sent;
  const share = { patientId, sourceFacilityId: facilityId, requestingFacilityId, status: 'approved' };
  const open = { ...share, route: 'referral', referralId, requestedScope: { preset: 'recent' } };
  await world.put('ehr', 'data-sharing', [{ _id: 'with it', ...open }]);
  const response = await fetch(`${world.settings.apiBaseUrl}/referrals/${referralId}/history-scope`, {
    method: 'PUT',
    headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
    body: JSON.stringify({ historyScope: { preset: 'minimum' } }),
  });
  expect(response.status).toBe(200);
  const now = (await records('data-sharing')).find(each => each._id === 'with it');
  expect(now?.requestedScope).toMatchObject({ preset: 'minimum' });
});

test('an emergency that goes to another department keeps its journey and its bed; one that is declined keeps no record', async () => {
  const world = await openWorld({ sample: true });
  onTestFinished(async () => {
    await world.close();
  });
  const { token, facilityId } = await world.signIn('admin');
  const ask = async (path: string, body: object, method = 'POST') => {
    const response = await fetch(`${world.settings.apiBaseUrl}${path}`, {
      method,
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: JSON.stringify(body),
    });
    return ((await response.json()) as { data: Row }).data;
  };
  const records = (table: string) => world.records<Row>('ehr', table);
  const [coming] = (await records('referrals')).filter(
    each =>
      each.referredToFacility === facilityId &&
      each.referredFromFacility !== facilityId &&
      each.status === 'sent',
  );
  const etaAt = new Date(Date.now() + 20 * 3_600_000).toISOString();
  const given = { onTheWay: 'morphine 10 mg', etaAt };
  await world.put('ehr', 'referral-transfers', [{ _id: coming!._id, ...given }]);
  const { patientId, referredFromFacility: sourceFacilityId } = coming!;
  const share = { patientId, sourceFacilityId, requestingFacilityId: facilityId, status: 'approved' };
  await world.put('ehr', 'data-sharing', [
    { _id: 'with it', ...share, route: 'referral', referralId: coming!._id },
    { _id: 'apart', ...share, route: 'direct' },
  ]);
  const [free] = (await records('beds')).filter(each => each.status === 'available');
  await ask(`/referrals/${coming!._id}/transfer/bed`, { bedId: free!._id });
  const bed = async () => (await records('beds')).find(each => each._id === free!._id);
  expect(String((await bed())?.reservedUntil) > etaAt).toBe(true);

  const [department] = await records('departments');
  const step = { toFacilityId: facilityId, toDepartmentId: department!._id };
  await ask(`/referrals/${coming!._id}/actions`, { action: 'redirect', ...step });
  const next = (await records('referrals')).find(each => each.parentReferralId === coming!._id)!;
  expect(await bed()).toMatchObject({ status: 'reserved', reservedForReferralId: next._id });
  const travel = (await records('referral-transfers')).find(each => each._id === next._id);
  expect(travel).toMatchObject({ ...given, reservedBedId: free!._id });

  await ask(`/referrals/${next._id}/actions`, { action: 'decline', reasonCode: 'no_capacity' });
  expect((await bed())?.status).toBe('available');
  const shares = (await records('data-sharing')).filter(each => each.patientId === patientId);
  const open = shares.filter(each => each.requestingFacilityId === facilityId && each.status === 'approved');
  expect(open.map(each => each._id)).toEqual(['apart']);
});

test('an emergency that was sent a minute ago stands above follow-ups that are days late', async () => {
  const world = await openWorld();
  onTestFinished(async () => {
    await world.close();
  });
  const { token, facilityId } = await world.signIn('admin');
  const ago = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString();
  const coming = { referredToFacility: facilityId, referredFromFacility: 'hilltop', status: 'sent' };
  await world.put('ehr', 'referrals', [
    { ...coming, _id: 'new', priority: 'routine', sentAt: ago(0) },
    { ...coming, _id: 'late', priority: 'routine', sentAt: ago(60_000) },
    { ...coming, _id: 'emergency', priority: 'emergency', sentAt: ago(1) },
    { ...coming, _id: 'newer emergency', priority: 'emergency', sentAt: ago(0) },
  ]);
  const response = await fetch(`${world.settings.apiBaseUrl}/referrals/inbox`, {
    headers: { authorization: `Bearer ${token}` },
  });
  const { data } = (await response.json()) as { data: Row[] };
  expect(data.map(each => each._id)).toEqual(['emergency', 'newer emergency', 'late', 'new']);
});

test('what clinicians share more of a referral that is on its way waits for an Admin, who need not read it', async () => {
  const world = await openWorld({ sample: true });
  onTestFinished(async () => {
    await world.close();
  });
  const ask = async (as: string, path: string, method = 'GET', body?: object) => {
    const { token } = await world.signIn(as);
    const response = await fetch(world.settings.apiBaseUrl + path, {
      method,
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: body && JSON.stringify(body),
    });
    return { status: response.status, data: (await response.json()).data };
  };
  const { facilityId } = await world.signIn('doctor');
  const patients = await world.records<Row>('ehr', 'patients');
  const { _id: patientId } = patients.find(each => each.facilityId === facilityId && !each.isDeceased)!;
  const listed = { patientId, status: 'active' };
  await world.put('ehr', 'conditions', [
    { ...listed, _id: 'own', condition: 'Retroviral disease', icdCode: 'B24', facilityId },
    { ...listed, _id: 'other', condition: 'Gout', icdCode: 'M10', facilityId: hilltop._id },
  ]);
  await world.put('ehr', 'referral-settings', [{ _id: facilityId, approvalMode: 'always' }]);
  const scope = { preset: 'episode' };
  await world.put('ehr', 'referrals', [
    {
      _id: 'sent',
      patientId,
      referralNumber: 'REF-1',
      referredFromFacility: facilityId,
      referredToFacility: hilltop._id,
      requestedScope: scope,
      status: 'sent',
      sentAt: new Date().toISOString(),
      createdAt: new Date().toISOString(),
    },
  ]);
  const problems = async () => {
    const { data } = await ask('doctor2', '/referrals/sent/history');
    return data.packet.snapshot.sections.safety_summary.activeProblems.map(
      (each: Row) => each.condition,
    ) as string[];
  };
  const more = { historyScope: { ...scope, includeSensitive: ['hiv_sti'] }, sensitiveConsent: true };
  const change = (as: string) => ask(as, '/referrals/sent/history-scope', 'PUT', more);
  expect((await change('admin')).status).toBe(403);
  // Nor does naming a status go past whoever decides.
  expect((await ask('doctor', '/referrals/sent/status', 'PATCH', { status: 'accepted' })).status).toBe(422);
  expect((await ask('admin', '/referrals/sent')).data.availableActions).not.toContain('approve_share');
  expect((await change('doctor')).status).toBe(403);
  expect(await problems()).not.toContain('Retroviral disease');
  const approved = await ask('admin', '/referrals/sent/actions', 'POST', { action: 'approve_share' });
  expect([approved.status, approved.data.status]).toEqual([200, 'sent']);
  expect(await problems()).toContain('Retroviral disease');
  // What a third hospital has written is its own to share.
  expect(await problems()).not.toContain('Gout');
});

test('new results go on to whoever took a patient over as long as the sender’s hospital has it, and no longer', async () => {
  const world = await openWorld({ sample: true });
  onTestFinished(async () => {
    await world.close();
  });
  const { facilityId } = await world.signIn('doctor');
  const { token } = await world.signIn('doctor2');
  const patients = await world.records<Row>('ehr', 'patients');
  const { _id: patientId } = patients.find(each => each.facilityId === facilityId && !each.isDeceased)!;
  const ago = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString();
  await world.put('ehr', 'referral-settings', [{ _id: facilityId, liveShareDaysAfterClose: 10 }]);
  const ended = { week: 7, month: 30 };
  const referral = {
    patientId,
    referredFromFacility: facilityId,
    referredToFacility: hilltop._id,
    requestedScope: { preset: 'episode', liveUpdates: true },
    status: 'completed',
    sentAt: ago(40),
    createdAt: ago(40),
  };
  const rows = Object.entries(ended);
  await world.put(
    'ehr',
    'referrals',
    rows.map(([_id]) => ({ ...referral, _id, referralNumber: _id })),
  );
  await world.put(
    'ehr',
    'referral-events',
    rows.map(([referralId, days]) => ({
      _id: `end of ${referralId}`,
      referralId,
      action: 'complete',
      toStatus: 'completed',
      createdAt: ago(days),
    })),
  );
  const live = async (id: string) => {
    const response = await fetch(`${world.settings.apiBaseUrl}/referrals/${id}/history`, {
      headers: { authorization: `Bearer ${token}` },
    });
    return (await response.json()).data.liveShare;
  };
  expect([await live('week'), await live('month')]).toEqual([{ active: true }, { active: false }]);
});

test('the other side hears what was decided about its request, and that nobody comes', async () => {
  const world = await openWorld({ sample: true });
  onTestFinished(async () => {
    await world.close();
  });
  const { token, facilityId } = await world.signIn('admin');
  const ask = (path: string, method: string, body: object) =>
    fetch(`${world.settings.apiBaseUrl}${path}`, {
      method,
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: JSON.stringify(body),
    });
  const sent = (await world.records<Row>('ehr', 'referrals')).find(
    each => each.referredFromFacility === facilityId && each.referredToFacility === hilltop._id,
  )!;
  const known = { status: 'accepted', channel: 'platform', assignedToUserId: 'their doctor' };
  await world.put('ehr', 'referrals', [{ _id: sent._id, ...known }]);
  const asked = { patientId: sent.patientId, sourceFacilityId: facilityId, route: 'direct' };
  const by = { requestingFacilityId: hilltop._id, requestedById: 'their clerk', status: 'requested' };
  const forwarded = { sourceFacilityId: hilltop._id, requestingFacilityId: 'a third', stage: 'at_via' };
  await world.put('ehr', 'data-sharing', [
    { _id: 'asked', ...asked, ...by },
    { _id: 'to pass on', ...asked, ...by, ...forwarded, viaFacilityId: facilityId },
  ]);
  await ask('/data-sharing/requests/to pass on/relay', 'PATCH', { note: 'Please' });
  await ask(`/referrals/${sent._id}/actions`, 'POST', { action: 'cancel', notes: 'Went home' });
  await ask('/data-sharing/requests/asked/deny', 'PATCH', { reason: 'No consent' });
  const told = async (userId: string) =>
    (await world.records<Row>('ehr', 'notifications'))
      .filter(each => each.recipientUserId === userId)
      .map(each => each.title);
  expect(await told('their doctor')).toEqual(['A referral was cancelled']);
  expect(await told('their clerk')).toEqual(['Your records request was declined']);
  const theirs = (await world.records<Row>('ehr', 'accounts')).find(each => each.username === 'admin2')!;
  expect(await told(theirs._id)).toContain('Records request');

  // Whoever looked after it has left: those who run the place hear of it. Places outside have nobody to tell.
  const accounts = await world.records<Row>('ehr', 'accounts');
  const doctor = accounts.find(each => each.username === 'doctor2')!;
  await world.put('ehr', 'accounts', [{ ...doctor, _id: 'left', isActive: false }]);
  const again = { ...sent, ...known, referredToDepartmentId: undefined, referredToClinicianId: undefined };
  await world.put('ehr', 'referrals', [
    { ...again, _id: 'left alone', assignedToUserId: 'left' },
    { ...again, _id: 'outside', status: 'sent', channel: 'external', referredToFacility: undefined },
  ]);
  await ask('/referrals/outside/actions', 'POST', { action: 'cancel', notes: 'Went home' });
  const ours = accounts.find(each => each.username === 'superadmin')!;
  expect(await told(ours._id)).not.toContain('A referral was cancelled');
  await ask('/referrals/left alone/actions', 'POST', { action: 'cancel', notes: 'Went home' });
  expect(await told(theirs._id)).toContain('A referral was cancelled');
});

test('whoever has to act on a referral hears of it, and opens it from the notice', async () => {
  const world = await openWorld({ sample: true });
  onTestFinished(async () => {
    await world.close();
  });
  const ask = async (as: string, path: string, body: object, method = 'POST') => {
    const { token } = await world.signIn(as);
    const response = await fetch(world.settings.apiBaseUrl + path, {
      method,
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: JSON.stringify(body),
    });
    return ((await response.json()) as { data: Row }).data;
  };
  const { facilityId } = await world.signIn('doctor');
  const records = (table: string) => world.records<Row>('ehr', table);
  const { _id: patientId } = (await records('patients')).find(
    each => each.facilityId === facilityId && !each.isDeceased,
  )!;
  const idOf = async (username: string) =>
    (await records('accounts')).find(each => each.username === username)!._id;
  const told = async (username: string, { _id }: Row) => {
    const recipientUserId = await idOf(username);
    return (await records('notifications'))
      .filter(each => each.recipientUserId === recipientUserId)
      .filter(each => (each.data as Row | undefined)?.referralId === _id)
      .map(each => each.title);
  };
  const refer = (more: object) =>
    ask('doctor', '/referrals', {
      patientId,
      reasonForReferral: 'Stroke',
      referralDate: new Date().toISOString(),
      referralToFacility: hilltop._id,
      patientConsent: { history: true },
      ...more,
    });
  const emergency = await refer({ priority: 'emergency' });
  expect(await told('admin2', emergency)).toEqual(['An emergency is referred to you']);
  await ask('admin2', `/referrals/${emergency._id}/delegate`, { doctorId: await idOf('doctor2') }, 'PATCH');
  expect(await told('doctor2', emergency)).toEqual(['You look after a referral']);

  await world.put('ehr', 'referral-settings', [{ _id: facilityId, approvalMode: 'always' }]);
  const waiting = await refer({
    historyScope: { preset: 'episode' },
    referredToClinicianId: await idOf('doctor2'),
  });
  expect(await told('superadmin', waiting)).toEqual(['A referral waits for your approval']);
  expect(await told('doctor2', waiting)).toEqual([]);
  await ask('superadmin', `/referrals/${waiting._id}/actions`, { action: 'approve_share' });
  expect(await told('doctor2', waiting)).toEqual(['A patient is referred to you']);

  const abroad = await refer({ externalFacility: { name: 'Brisbane', isOverseas: true } });
  expect(await told('superadmin', abroad)).toEqual(['Treatment abroad to decide']);
  await ask('superadmin', `/referrals/${abroad._id}/overseas/decide`, { decision: 'approve' });
  expect(await told('doctor', abroad)).toEqual(['Treatment abroad approved']);
});

test('an appointment given on a referral stands in the hospital’s own list, and both follow each other', async () => {
  const world = await openWorld({ sample: true });
  onTestFinished(async () => {
    await world.close();
  });
  const ask = async (as: string, path: string, body: object = {}, method = 'POST') => {
    const { token } = await world.signIn(as);
    const response = await fetch(world.settings.apiBaseUrl + path, {
      method,
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: JSON.stringify(body),
    });
    return ((await response.json()) as { data: Row }).data;
  };
  const { facilityId, user } = await world.signIn('doctor');
  const records = (table: string) => world.records<Row>('ehr', table);
  const { _id: patientId } = (await records('patients')).find(
    each => each.facilityId === hilltop._id && !each.isDeceased,
  )!;
  const now = new Date().toISOString();
  const coming = { referredFromFacility: hilltop._id, referredToFacility: facilityId, status: 'sent' };
  const known = {
    patientId,
    referralNumber: 'REF-1',
    reasonForReferral: 'Murmur',
    sentAt: now,
    createdAt: now,
  };
  await world.put('ehr', 'referrals', [{ _id: 'heart', ...coming, ...known }]);
  await world.put('ehr', 'roster-settings', [{ _id: facilityId, timezone: 'Pacific/Marquesas' }]);
  const referral = async () => (await records('referrals')).find(each => each._id === 'heart');
  const booked = async () => (await records('appointments')).filter(each => each.referralId === 'heart');
  const act = (body: object) => ask('doctor', '/referrals/heart/actions', body);

  await act({ action: 'accept' });
  expect(await referral()).toMatchObject({ assignedToUserId: user.id });
  // A night on which nobody else is booked.
  const at = (days: number) =>
    new Date(new Date(Date.now() + days * 86_400_000).setHours(1, 10, 0, 0)).toISOString();
  await act({ action: 'schedule', scheduledAt: at(3) });
  await act({ action: 'schedule', scheduledAt: at(4) });
  const [appointment, ...more] = await booked();
  expect(more).toEqual([]);
  expect(appointment).toMatchObject({ patientId, facilityId, providerId: user.id, startTime: at(4) });

  const desk = (step: string, body?: object, method = 'PATCH') =>
    ask('frontdesk', `/appointments/${appointment!._id}/${step}`, body, method);
  await desk('reschedule', { newDate: at(5), reason: 'The heart doctor is away' }, 'POST');
  const told = (await records('referral-events')).filter(each => each.referralId === 'heart').at(-1);
  expect(told).toMatchObject({ action: 'schedule', notes: 'The heart doctor is away' });
  expect(await referral()).toMatchObject({
    status: 'scheduled',
    scheduledAt: at(5),
    // Whoever sent them may live by another clock, and whoever booked it sit at a computer with a third one.
    scheduledZone: 'Pacific/Marquesas',
  });
  await world.put('ehr', 'referrals', [{ _id: 'heart', scheduledZone: 'Pacific/Port_Moresby' }]);
  const { token } = await world.signIn('doctor2');
  const letter = await fetch(
    `${world.settings.apiBaseUrl}/referrals/heart/documents/letter.pdf?copy=patient`,
    {
      headers: { authorization: `Bearer ${token}` },
    },
  );
  const paper = await getDocument({ data: new Uint8Array(await letter.arrayBuffer()), verbosity: 0 }).promise;
  const { items } = await (await paper.getPage(1)).getTextContent();
  const lines = items.map(item => ('str' in item ? item.str : ''));
  expect(lines[lines.indexOf('Appointment') + 2]).toMatch(/\d{4}, 11:10$/);
  await desk('check-in');
  expect(await referral()).toMatchObject({ status: 'arrived' });
  await desk('requeue');
  expect(await referral()).toMatchObject({ status: 'scheduled' });
  // A list that is older than the appointment still offers to pass it on.
  const other = (await records('staff')).find(
    each => each.role === 'Doctor' && each.facilityId === facilityId && each.userId !== user.id,
  )!;
  await ask('doctor', '/referrals/heart/delegate', { doctorId: other.userId }, 'PATCH');
  expect(await referral()).toMatchObject({ status: 'scheduled', assignedToUserId: other.userId });
  expect((await booked())[0]).toMatchObject({ providerId: other.userId });
  await ask('doctor2', '/referrals/heart/actions', { action: 'cancel', notes: 'Feels well' });
  expect((await booked()).map(each => each.status)).toEqual(['cancelled']);

  // Asked for by name, and gone since: the desk books all the same, and whoever gets the patient gets the referral.
  const left = { ...other, _id: 'left', userId: 'left', isActive: false };
  await world.put('ehr', 'staff', [left]);
  const change = { status: 'accepted', referredToClinicianId: 'left', assignedToUserId: null };
  await world.put('ehr', 'referrals', [{ _id: 'heart', ...change }]);
  await act({ action: 'schedule', scheduledAt: at(6) });
  const open = (await booked()).find(each => each.status === 'scheduled')!;
  await ask('frontdesk', `/appointments/${open._id}/assign`, { providerId: user.id }, 'PATCH');
  expect(await referral()).toMatchObject({ status: 'scheduled', assignedToUserId: user.id });
});

test('whose death was recorded by mistake waits for a new appointment, in the referral as at the desk', async () => {
  const world = await openWorld({ sample: true });
  onTestFinished(async () => {
    await world.close();
  });
  const { token, facilityId } = await world.signIn('doctor');
  const patients = await world.records<Row>('ehr', 'patients');
  const { _id: patientId } = patients.find(each => each.facilityId === facilityId && !each.isDeceased)!;
  const scheduledDate = new Date(Date.now() + 3 * 86_400_000).toISOString();
  const coming = { referredFromFacility: hilltop._id, referredToFacility: facilityId, patientId };
  await world.put('ehr', 'referrals', [
    { ...coming, _id: 'heart', status: 'scheduled', scheduledAt: scheduledDate },
  ]);
  const booked = { referralId: 'heart', patientId, facilityId, status: 'scheduled' };
  await world.put('ehr', 'appointments', [
    { ...booked, _id: 'visit', scheduledDate, startTime: scheduledDate },
  ]);
  for (const isDeceased of [true, false]) {
    const response = await fetch(`${world.settings.apiBaseUrl}/patients/${patientId}`, {
      method: 'PATCH',
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: JSON.stringify({ isDeceased }),
    });
    expect(response.status).toBe(200);
  }
  const found = async (table: string, id: string) =>
    (await world.records<Row>('ehr', table)).find(each => each._id === id);
  expect(await found('appointments', 'visit')).toMatchObject({ status: 'cancelled' });
  const referral = await found('referrals', 'heart');
  expect([referral?.status, referral?.scheduledAt]).toEqual(['accepted', undefined]);
});
