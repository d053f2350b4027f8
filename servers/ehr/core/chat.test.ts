import { io, type Socket } from 'socket.io-client';
import { afterEach, expect, test, vi } from 'vitest';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';

const open: Socket[] = [];
afterEach(() => {
  for (const socket of open.splice(0)) socket.disconnect();
});

async function person(world: TestWorld, as: string) {
  const { token, user } = await world.signIn(as);
  const heard: { event: string; data: Record<string, unknown> }[] = [];
  const address = world.settings.apiBaseUrl;
  const socket = io(address.replace('/api/v1', '/chat'), {
    auth: { token },
    forceNew: true,
    reconnectionDelay: 20,
    reconnectionDelayMax: 50,
  });
  open.push(socket);
  socket.onAny((event, data) => heard.push({ event, data }));
  const ask = async (method: string, path: string, body?: object) => {
    const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' };
    const answer = await fetch(address + path, { method, headers, body: JSON.stringify(body) });
    return { status: answer.status, ...(await answer.json()) };
  };
  await vi.waitFor(() => expect(heard.some(each => each.event === 'chat:connected')).toBe(true));
  const hears = (event: string) => heard.filter(each => each.event === event).map(each => each.data);
  return { id: user.id, socket, ask, hears };
}

test('a message reaches the people of its room at once, and nobody else', async () => {
  const [world, otherWorld] = [await openWorld(), await openWorld()];
  const doctor = await person(world, 'doctor');
  const nurse = await person(world, 'nurse');
  const frontdesk = await person(world, 'frontdesk');
  const elsewhere = await person(otherWorld, 'nurse');
  const { data: room } = await doctor.ask('POST', '/chat/rooms', { participants: [{ userId: nurse.id }] });

  doctor.socket.emit('chat:send', { roomId: room.id, content: 'Bed 4, please' });
  await vi.waitFor(() =>
    expect(nurse.hears('chat:new-message')).toMatchObject([{ content: 'Bed 4, please' }]),
  );
  const unread = async () => (await nurse.ask('GET', '/chat/rooms')).data[0].unreadCount;
  expect(await unread()).toBe(1);
  await nurse.ask('POST', `/chat/rooms/${room.id}/read`);
  expect(await unread()).toBe(0);

  frontdesk.socket.emit('chat:send', { roomId: room.id, content: 'Let me in' });
  await vi.waitFor(() => expect(frontdesk.hears('chat:error')).toHaveLength(1));
  expect((await frontdesk.ask('GET', `/chat/rooms/${room.id}/messages`)).status).toBe(403);
  expect([frontdesk, elsewhere].flatMap(each => each.hears('chat:new-message'))).toEqual([]);

  // An answer to a message of another room quotes nothing of it.
  const { data: own } = await frontdesk.ask('POST', '/chat/rooms', { participants: [{ userId: nurse.id }] });
  const [{ _id: parentMessageId } = {}] = await world.records('ehr', 'chat-messages');
  const said = await frontdesk.ask('POST', `/chat/rooms/${own.id}/messages`, {
    content: 'Hm',
    parentMessageId,
  });
  expect(JSON.stringify(said)).not.toContain('Bed 4');
  expect(await world.records('ehr', 'chat-messages')).toHaveLength(2);

  // A pharmacist works in another house.
  const pharmacist = await person(world, 'pharmacist');
  const invited = { participants: [{ userId: nurse.id }] };
  const { data: between } = await pharmacist.ask('POST', '/chat/rooms', invited);
  expect((await nurse.ask('GET', `/chat/rooms/${between.id}/messages`)).status).toBe(200);
  const { facilityId } = between;
  await world.put('ehr', 'notifications', [{ _id: 'n1', recipientUserId: nurse.id, facilityId }]);
  expect((await nurse.ask('PATCH', '/notifications/n1/read')).status).toBe(200);
  expect((await doctor.ask('PATCH', '/notifications/n1/read')).status).toBe(403);
});

test('older messages come page by page, each once', async () => {
  const world = await openWorld();
  const doctor = await person(world, 'doctor');
  const { id: other } = await person(world, 'nurse');
  const { data: room } = await doctor.ask('POST', '/chat/rooms', { participants: [{ userId: other }] });
  const path = `/chat/rooms/${room.id}/messages`;
  for (let n = 1; n <= 5; n++) await doctor.ask('POST', path, { content: String(n) });
  const texts: string[] = [];
  for (let cursor = ''; ; ) {
    const { data } = await doctor.ask('GET', `${path}?limit=2&cursor=${cursor}`);
    texts.unshift(...data.messages.map((each: { content: string }) => each.content));
    if (!data.hasMore) break;
    cursor = data.nextCursor;
  }
  expect(texts).toEqual(['1', '2', '3', '4', '5']);
});

test('a live channel wants a valid token, and comes back after its server was down', async () => {
  const world = await openWorld();
  const address = world.settings.apiBaseUrl.replace('/api/v1', '/chat');
  const stranger = io(address, { auth: { token: 'made up' }, forceNew: true, reconnection: false });
  open.push(stranger);
  const refusal = await new Promise<Error>(refused => stranger.on('connect_error', refused));
  expect(refusal.message).toBe('Unauthorized');

  const { socket } = await person(world, 'doctor');
  await world.fail({ server: 'ehr', mode: 'down' });
  await vi.waitFor(() => expect(socket.connected).toBe(false));
  const tried = new Promise(again => socket.io.once('reconnect_attempt', again));
  await tried;
  expect(socket.connected).toBe(false);
  await world.heal();
  await vi.waitFor(() => expect(socket.connected).toBe(true), 10_000);
});

test('a live channel ends with the sign-in that opened it, and with no other', async () => {
  const world = await openWorld();
  const [here, elsewhere] = [await person(world, 'doctor'), await person(world, 'doctor')];
  const refusal = new Promise<Error>(refused => here.socket.once('connect_error', refused));
  expect((await here.ask('POST', '/auth/logout')).status).toBe(200);
  expect((await refusal).message).toBe('Unauthorized');
  expect(here.socket.connected).toBe(false);
  expect(elsewhere.socket.connected).toBe(true);
});

test('who is in which bed is told only to those who may read it', async () => {
  const world = await openWorld();
  const listen = async (as: string) => {
    const { token } = await world.signIn(as);
    const socket = io(world.settings.apiBaseUrl.replace('/api/v1', '/bed-management'), {
      auth: { token },
      forceNew: true,
    });
    open.push(socket);
    return new Promise(heard => {
      socket.once('disconnect', heard);
      socket.once('bed:assigned', heard);
    });
  };
  const [nurse, workshop] = [listen('nurse'), listen('maintenance')];
  expect(await workshop).toBe('io server disconnect');
  const tell = setInterval(() => world.announce('/bed-management', 'bed:assigned', { bedId: 'b1' }), 50);
  expect(await nurse).toMatchObject({ bedId: 'b1' });
  clearInterval(tell);
});
