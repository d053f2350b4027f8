import { SCREEN_ACCESS_RULES } from '#core/access/screenRules';
import { type AccountRow, accountsOf, isMember, roleName } from '#servers/kit/accounts';
import { refuse } from '#servers/kit/answers';
import { type Call, routes } from '#servers/kit/routes';
import { personOf } from '#servers/kit/signIn';
import { OPERATIONS, type OperationOverrides, operationsOf } from '#servers/shared/operations';
import { ALL_PERMISSIONS, type PermissionOverrides, permissionsOf } from '#servers/shared/rights';

const isSuperAdmin = (account: AccountRow) => account.roles.map(roleName).includes('super admin');

/** A colleague whose rights the administrator may change: never their own, and only in their facility. */
function colleague(call: Call<'id'>): AccountRow {
  const account = accountsOf(call.world).need(call.params.id);
  if (!isMember(account, call.facilityId)) refuse(404, 'Staff member not found');
  if (account._id === call.user._id) refuse(403, 'Nobody can change their own rights');
  return account;
}

function store(call: Call, table: string, _id: string, fields: object) {
  const rows = call.table(table);
  return rows.get(_id) ? rows.update(_id, fields) : rows.add({ _id, ...fields });
}

const administrators = { roles: ['admin'] };

export default routes(ehr => {
  ehr.get('/access-control/my-permissions', call => ({
    userId: call.user._id,
    roles: call.user.roles,
    isSuperAdmin: isSuperAdmin(call.user),
    effectivePermissions: permissionsOf(call, call.user),
  }));
  ehr.get('/access-control/my-operations', call => ({
    userId: call.user._id,
    isSuperAdmin: isSuperAdmin(call.user),
    operations: operationsOf(call, call.user),
  }));
  ehr.get('/access-control/permissions', () => ALL_PERMISSIONS, administrators);
  ehr.get(
    '/access-control/screens',
    () => ({
      screens: Object.entries(SCREEN_ACCESS_RULES).map(([screenId, { label }]) => ({
        screenId,
        label,
        operations: OPERATIONS[screenId] ?? [],
      })),
    }),
    administrators,
  );
  ehr.get(
    '/access-control/staff',
    call => {
      const facilityId = call.query.facilityId || call.facilityId;
      return accountsOf(call.world)
        .by('server', 'ehr')
        .filter(account => account.memberships.some(each => each.facilityId === facilityId && each.isActive))
        .map(account => personOf(call.world, account));
    },
    administrators,
  );
  ehr.get(
    '/access-control/staff/:id/permissions',
    call => {
      const account = accountsOf(call.world).need(call.params.id);
      const own = call.table<PermissionOverrides>('access-permissions').get(account._id);
      return { overrides: own?.permissions ?? [], effectivePermissions: permissionsOf(call, account) };
    },
    administrators,
  );
  ehr.put(
    '/access-control/staff/:id/permissions',
    call =>
      store(call, 'access-permissions', colleague(call)._id, { permissions: call.body.permissions ?? [] }),
    administrators,
  );
  ehr.delete(
    '/access-control/staff/:id/permissions',
    call => void store(call, 'access-permissions', colleague(call)._id, { permissions: [] }),
    administrators,
  );
  ehr.get(
    '/access-control/staff/:id/operations',
    call => ({
      operations: call.table<OperationOverrides>('access-operations').get(call.params.id)?.operations ?? [],
    }),
    administrators,
  );
  ehr.put(
    '/access-control/staff/:id/operations',
    call => store(call, 'access-operations', colleague(call)._id, { operations: call.body.operations ?? [] }),
    administrators,
  );
});
