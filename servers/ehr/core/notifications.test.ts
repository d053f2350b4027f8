import { expect, onTestFinished, test } from 'vitest';
import { openWorld } from '#servers/kit/testWorld';

test('nobody is told what they have switched off, but for what is urgent or waits for them', async () => {
  const world = await openWorld({ sample: true });
  onTestFinished(async () => {
    await world.close();
  });
  const ask = async (as: string, method: string, path: string, body?: object) => {
    const { token } = await world.signIn(as);
    const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' };
    const answer = await fetch(world.settings.apiBaseUrl + path, {
      method,
      headers,
      body: body && JSON.stringify(body),
    });
    return ((await answer.json()) as { data: { title: string }[] }).data;
  };
  const { user } = await world.signIn('doctor');
  const off = { inApp: false, push: false, sms: false, email: false };
  await ask('doctor', 'PATCH', '/settings/notification-matrix', { categories: { appointmentChanges: off } });
  const told = [
    { title: 'Moved', type: 'appointment' },
    { title: 'Moved to now', type: 'appointment', priority: 'urgent' },
    { title: 'A task', type: 'task' },
  ];
  for (const each of told)
    await ask('frontdesk', 'POST', '/notifications', { ...each, recipientUserId: user.id });
  const titles = (await ask('doctor', 'GET', '/notifications?limit=100')).map(each => each.title);
  expect(titles.filter(title => told.some(each => each.title === title)).sort()).toEqual([
    'A task',
    'Moved to now',
  ]);

  await ask('frontdesk', 'PATCH', '/settings/notification-matrix', {
    categories: { appointmentChanges: off },
  });
  const [booked] = await world.records('ehr', 'appointments');
  await ask('doctor', 'PATCH', `/appointments/${booked!._id}/suggest-follow-up`, { reason: 'Review' });
  const forDesk = (await ask('frontdesk', 'GET', '/notifications?limit=100')).map(each => each.title);
  expect(forDesk).toContain('Follow-up suggested');
});

test('whoever keeps the blood is asked whether it is still needed, also with a bell that is switched off', async () => {
  const world = await openWorld({ sample: true });
  onTestFinished(async () => {
    await world.close();
  });
  const { user } = await world.signIn('scientist', 'lis');
  await world.put('lis', 'notification-preferences', [{ _id: user.id, inApp: { enabled: false } }]);
  const { token, facilityId } = await world.signIn('doctor');
  const [patient] = await world.records('ehr', 'patients');
  const patientId = patient!._id;
  await world.put('ehr', 'blood-bank/transfusion-requests', [
    { _id: 'asked', patientId, facilityId, status: 'pending' },
  ]);
  await fetch(`${world.settings.apiBaseUrl}/patients/${patientId}`, {
    method: 'PATCH',
    headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
    body: JSON.stringify({ bloodGroup: patient!.bloodGroup === 'O+' ? 'A+' : 'O+' }),
  });
  const own = (await world.records('lis', 'notifications')).filter(
    each => each.recipientUserId === user.id && !each.isSwitchedOff,
  );
  expect(own.map(each => each.title)).toContain('Is this blood still needed?');
});

test('who was suspended, or works elsewhere by now, is told nothing that administrators have to decide', async () => {
  const world = await openWorld({ sample: true });
  onTestFinished(async () => {
    await world.close();
  });
  const { token, facilityId, user } = await world.signIn('admin');
  const accounts = await world.records('ehr', 'accounts');
  const admin = accounts.find(each => each._id === user.id)!;
  const place = { facilityId, isPrimary: true };
  await world.put('ehr', 'accounts', [
    { ...admin, _id: 'suspended', isActive: false },
    { ...admin, _id: 'left', memberships: [{ ...place, isActive: false }] },
    { ...admin, _id: 'here', memberships: [{ ...place, isActive: true }] },
  ]);
  await fetch(`${world.settings.apiBaseUrl}/notifications/send-to-role`, {
    method: 'POST',
    headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
    body: JSON.stringify({ role: 'admin', title: 'Who decides?' }),
  });
  const told = (await world.records('ehr', 'notifications')).filter(each => each.title === 'Who decides?');
  const ids = told.map(each => each.recipientUserId);
  expect(['suspended', 'left', 'here'].filter(id => ids.includes(id))).toEqual(['here']);
});
