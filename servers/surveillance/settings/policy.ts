/*
 * Serves the security policy and a list of connected services to administrators. Reading and
 * changing both find the policy through policyOf, and a change is written to the row found there.
 * The state of the services is put together from fixed values on each request, without calling any
 * of them.
 */
import { SURVEILLANCE_RIGHTS } from '#areas/surveillance/services/ministryRoles';
import { refuse } from '#servers/kit/answers';
import { sampleId } from '#servers/kit/sample';
import { policyOf } from '#servers/shared/surveillance/policy';
import { logAct, surveillance } from '#servers/shared/surveillance/routes';

const administrators = { roles: SURVEILLANCE_RIGHTS.administer };

/** What holds for everybody who signs in here, and the services that this server calls itself. */
export default surveillance((serve, server) => {
  server.sample('security-policy', () => [
    {
      _id: sampleId('security policy', 1),
      oauth2Enabled: false,
      loginAlertEnabled: true,
      require2faRoles: [],
      sessionTtlMinutes: 60,
      passwordPolicy: { minLength: 8, requireUppercase: true, requireNumber: true, expiresAfterDays: 90 },
    },
  ]);
  serve('getSecurityPolicy', call => policyOf(call), administrators);
  serve(
    'updateSecurityPolicy',
    call => {
      // An account without a level counts as one for the whole country. Administrators of a
      // smaller area can read the policy but not change it.
      if ((call.user.geoLevel ?? 'country') !== 'country')
        refuse(403, 'The policy is that of the whole country');
      // Written as a negation so that a missing value or plain text is refused too: both become
      // NaN, and NaN >= 1 is false, as is NaN < 1. The text '60' passes, 0.5 does not.
      if (!(Number(call.body.sessionTtlMinutes) >= 1)) refuse(400, 'A session lasts a minute at least');
      // Logged only once both checks have passed.
      logAct(call, 'USER_UPDATED', {
        module: 'Authentication',
        actionDescription: 'Changed the security policy',
      });
      return call.table('security-policy').update(policyOf(call)._id, call.body);
    },
    administrators,
  );

  serve(
    'getServiceConnections',
    ({ world }) => {
      // One number gives both the date and the days left, so the two agree. A negative one lies in
      // the past: -4 is a token that ran out four days ago, which fits the 401 of that service.
      const expiry = (days: number) => ({ tokenExp: world.sample.time(days, 12), daysLeft: days });
      const address = (name: string) => `https://${name}.velto.example/api/v1`;
      return {
        checkedAt: new Date().toISOString(),
        services: [
          {
            key: 'velto-ehr',
            name: 'Health records',
            baseUrl: address('records'),
            reachable: true,
            latencyMs: 84,
            tokenMasked: 'eyJh…9xQ2',
            ...expiry(214),
          },
          {
            key: 'velto-lis',
            name: 'Laboratory information service',
            baseUrl: address('laboratory'),
            reachable: true,
            latencyMs: 131,
            tokenMasked: 'eyJh…Lk07',
            ...expiry(18),
          },
          {
            key: 'pharmacy-stock',
            name: 'Pharmacy stock',
            baseUrl: address('stock'),
            reachable: false,
            error: 'The service answered 401 Unauthorized',
            tokenMasked: 'eyJh…p3Rf',
            ...expiry(-4),
          },
          {
            key: 'sms',
            name: 'Text messages',
            baseUrl: address('messages'),
            reachable: true,
            tokenMasked: 'Not configured',
          },
        ],
      };
    },
    administrators,
  );
});
