import type { FastifyInstance, FastifyRequest } from 'fastify';
import { accountsOf, findAccount, openSession, outboxOf, roleName, sessionsOf } from './accounts';
import { refuse } from './answers';
import type { Size } from './sample';
import { personOf } from './signIn';
import type { Sockets } from './sockets';
import type { Fields } from './table';
import type { Fault, ServerName, World } from './world';

export interface Control {
  open(size: Size): World;
  find(name: string): World | undefined;
  close(name: string): void;
  /** Server files that could not be taken in, with the reason. */
  problems: readonly string[];
}

interface Announced {
  server?: ServerName;
  namespace: string;
  event: string;
  data?: Fields;
}

const rolesOn = (world: World, server: ServerName): string[] => [
  ...new Set(
    accountsOf(world)
      .by('server', server)
      .flatMap(({ roles }) => roles.map(roleName)),
  ),
];

/** The routes through which tests open worlds, look into them and make them fail. */
export function addControl(app: FastifyInstance, control: Control, sockets: Sockets): void {
  const worldOf = (request: FastifyRequest): World =>
    control.find((request.params as { name: string }).name) ?? refuse(404, 'There is no such world');
  const base = '/_control/worlds/:name';

  app.get('/_control/problems', () => control.problems);
  app.post('/_control/worlds', request => {
    const { sample } = (request.body ?? {}) as { sample?: boolean | Size };
    const world = control.open(sample === true ? 'small' : sample || 'none');
    return { name: world.name };
  });
  app.delete(base, request => {
    // Whoever opened it and the kit may both clear up.
    const world = control.find((request.params as { name: string }).name);
    if (world) {
      sockets.disconnect(world);
      control.close(world.name);
    }
    return {};
  });
  const fail = (request: FastifyRequest) => {
    const fault = request.body as Fault;
    worldOf(request).fail(fault);
    if (fault.mode === 'down') sockets.disconnect(worldOf(request), fault.server);
    return {};
  };
  app.post(`${base}/faults`, fail);
  app.put(`${base}/faults`, request => {
    worldOf(request).heal();
    return fail(request);
  });
  app.delete(`${base}/faults`, request => {
    worldOf(request).heal();
    return {};
  });
  app.get(`${base}/requests`, request => {
    const { server } = request.query as { server?: string };
    return worldOf(request).requests.filter(each => !server || each.server === server);
  });
  app.get(`${base}/messages`, request => outboxOf(worldOf(request)).all());
  app.get(`${base}/records/:server/*`, request => tableOf(request).all());
  app.post(`${base}/records/:server/*`, request =>
    (request.body as Fields[]).map(fields =>
      tableOf(request).get(fields._id)
        ? tableOf(request).update(fields._id, fields)
        : tableOf(request).add(fields),
    ),
  );
  app.post(`${base}/announce`, request => {
    const { server = 'ehr', namespace, event, data } = request.body as Announced;
    sockets.speaker(worldOf(request), server, namespace).emit(event, data);
    return {};
  });
  app.delete(`${base}/sessions`, request => {
    const sessions = sessionsOf(worldOf(request));
    for (const session of sessions.by('kind', 'access')) sessions.remove(session._id);
    return {};
  });
  app.post(`${base}/sign-in`, request => {
    const world = worldOf(request);
    const { as, server = 'ehr' } = request.body as { as: string; server?: ServerName };
    const account =
      findAccount(world, server, as) ??
      accountsOf(world)
        .by('server', server)
        .find(each => each.roles.some(role => roleName(role) === roleName(as))) ??
      refuse(404, `Nobody signs in as ${as} on ${server}; there are ${rolesOn(world, server).join(', ')}`);
    const user = personOf(world, account);
    return { ...openSession(world, account), user, facilityId: user.facilityId ?? '' };
  });

  function tableOf(request: FastifyRequest) {
    const { server, '*': name } = request.params as { server: ServerName; '*': string };
    return worldOf(request).table(server, name);
  }
}
