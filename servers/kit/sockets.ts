/*
 * Answers socket.io connections on namespaces that carry a world's name, and hands each accepted
 * socket, as a Guest, to the greeting registered for its channel. A connection passes three gates:
 * its world must exist, its token must lead to a session, and mayHear must agree. The session
 * found at the second gate travels on in socket.data. A namespace enters the map of open ones when
 * a socket connects to it, and both announcing and cutting connections work from that map.
 */
import type { Server as HttpServer } from 'node:http';
import { type Namespace, Server, type Socket } from 'socket.io';
import { type AccountRow, findSession, isSignedIn, type Session } from './accounts';
import { announceTo, isOwnOrigin, tableOf, type Worlds } from './http';
import type { Guest, Speaker, Who } from './routes';
import type { Row } from './table';
import type { ServerName, World } from './world';

interface Found {
  account: AccountRow;
  session: Session;
}
interface Greeting {
  greet: (guest: Guest) => void;
  who: Who;
}

/**
 * `to` gives back the same object, so a chain such as to(room).emit(event) ends quietly when no
 * namespace is open.
 */
const silent: Speaker = { to: () => silent, emit: () => {} };
const sayNothing: Greeting = { greet: () => {}, who: 'everybody' };

/** The live channels of all worlds: `/<world>/<server>/<channel>`, each world deaf to the others. */
export class Sockets {
  private greetings = new Map<string, Greeting>();
  private open = new Map<string, Namespace>();
  private server?: Server;

  greet(server: ServerName, namespace: string, greet: Greeting['greet'], who: Who = 'everybody'): void {
    // Joined without a separator, so the namespace must bring its own slash: 'ehr' and '/chat'
    // give 'ehr/chat', the key that placeOf rebuilds. A second greeting under the same key
    // replaces the first.
    this.greetings.set(`${server}${namespace}`, { greet, who });
  }

  attach(http: HttpServer, worlds: Worlds): void {
    this.server = new Server(http, {
      cors: { origin: (origin, done) => done(null, isOwnOrigin(origin)), credentials: true },
      serveClient: false,
    });
    this.server
      .of((name, _auth, next) => {
        next(null, this.placeOf(worlds, name).world !== undefined);
      })
      .use((socket, next) => {
        const { world, server } = this.placeOf(worlds, socket.nsp.name);
        const found = world && findSession(world, String(socket.handshake.auth.token ?? ''));
        // Without a word, as when the line is dead: the client goes on trying by itself.
        if (world?.faultFor(server, 'OPTIONS', socket.nsp.name)) socket.conn.close(true);
        else if (!found) next(new Error('Unauthorized'));
        else {
          socket.data = found;
          next();
        }
      })
      .on('connection', (socket: Socket) => {
        const { world, server, greeting } = this.placeOf(worlds, socket.nsp.name);
        if (!world) return void socket.disconnect();
        // Before the first connection there is no entry, and speaker answers with `silent`.
        this.open.set(socket.nsp.name, socket.nsp);
        const guest = this.guestOf(worlds, world, server, socket);
        // The guest is built first because mayHear judges it; a refused socket loses the rooms it
        // got in guestOf when it disconnects.
        if (worlds.mayHear(guest, greeting.who)) greeting.greet(guest);
        else socket.disconnect();
      });
  }

  speaker(world: World, server: ServerName, namespace: string): Speaker {
    return this.open.get(`/${world.name}/${server}${namespace}`) ?? silent;
  }

  /** Cuts the connections of a world, or of one of its servers. */
  disconnect(world: World, server?: ServerName): void {
    // This closes the connection beneath the socket, so other channels that share it go down too.
    for (const { conn } of this.guestsOf(world, server)) conn.close(true);
  }

  /** Nobody goes on listening with a sign-in that has ended. */
  hangUp(world: World): void {
    for (const { conn, data } of this.guestsOf(world))
      if (!isSignedIn(world, (data as Found).session.signIn)) conn.close(true);
  }

  private guestsOf(world: World, server?: ServerName): Socket[] {
    // The slash at the end keeps '/w1/' from also matching '/w10/ehr/chat'.
    const start = `/${world.name}/${server ? `${server}/` : ''}`;
    const names = [...this.open.keys()].filter(name => name.startsWith(start));
    // The sockets are copied into an array, so callers can close them while they loop.
    return names.flatMap(name => [...this.open.get(name)!.sockets.values()]);
  }

  async close(): Promise<void> {
    await this.server?.close();
  }

  private placeOf(worlds: Worlds, name: string) {
    // '/w1/ehr/a/b' starts with a slash, so its first part is empty and skipped; the world is
    // 'w1', the server 'ehr' and the greeting's key 'ehr/a/b'.
    const [, worldName = '', server = '', ...rest] = name.split('/');
    // Channels that only announce need no words of their own: whoever is signed in may listen.
    const greeting = this.greetings.get(`${server}/${rest.join('/')}`) ?? sayNothing;
    return { world: worlds.find(worldName), server: server as ServerName, greeting };
  }

  private guestOf(worlds: Worlds, world: World, server: ServerName, socket: Socket): Guest {
    const { account, session } = socket.data as Found;
    const { facilityId } = session;
    socket.join([`user:${account._id}`, `facility:${facilityId}`]);
    return {
      world,
      server,
      user: account,
      session,
      facilityId,
      hospitals: [facilityId],
      headers: { host: socket.handshake.headers.host ?? '' },
      table: <T extends object = Row>(name: string) => tableOf<T>(world, server, name),
      live: namespace => worlds.speaker(world, server, namespace),
      announce: (namespace, ...news) =>
        announceTo(worlds.speaker(world, server, namespace), facilityId, ...news),
      // A listener that fails must not take the server down with it.
      on: (event, listener) =>
        void socket.on(event, async (...data: unknown[]) => {
          try {
            await listener(...(data as never[]));
          } catch (error) {
            const message = error instanceof Error ? error.message : String(error);
            // When the client asked for an acknowledgement, socket.io passes its callback as the
            // last argument. The error event below goes out either way, named 'chat:error' for
            // '/w1/ehr/chat'.
            const reply = data.at(-1);
            if (typeof reply === 'function') reply({ success: false, message });
            socket.emit(`${socket.nsp.name.split('/').at(-1)}:error`, { message });
          }
        }),
      emit: (event, ...data) => void socket.emit(event, ...data),
      join: room => void socket.join(room),
      leave: room => void socket.leave(room),
      // Leaves out this socket itself, whereas `live` speaks to the whole namespace.
      to: room => socket.to(room) as unknown as Speaker,
      onLeave: listener => void socket.on('disconnect', listener),
    };
  }
}
