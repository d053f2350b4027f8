import { randomBytes } from 'node:crypto';
import {
  type AccountRow,
  accountsOf,
  findAccount,
  isPassword,
  isPlatformAdmin,
  sendMessage,
} from '#servers/kit/accounts';
import { answer, refuse } from '#servers/kit/answers';
import { type Call, routes } from '#servers/kit/routes';
import { createAccount } from '#servers/kit/signIn';

interface Invitation {
  code: string;
  email: string;
  firstName: string;
  lastName: string;
  /** "*" stands for all countries. */
  countries: string[];
  invitedBy: string;
  expiresAt: string;
}

const TABLE = 'platform-admin-invitations';
const ROLE = 'platform admin';
const LIFETIME_MS = 72 * 3_600_000;

const scopeOf = ({ body }: Call): string[] =>
  body.global === true ? ['*'] : Array.isArray(body.countries) ? body.countries.map(String) : [];

/** A fresh code and its letter; the former code no longer works. */
function send({ world, table }: Call, _id: string): void {
  const code = randomBytes(16).toString('hex').toUpperCase().match(/.{4}/g)!.join('-');
  const expiresAt = new Date(Date.now() + LIFETIME_MS).toISOString();
  const { email: to } = table<Invitation>(TABLE).update(_id, { code, expiresAt });
  sendMessage(world, {
    to,
    subject: 'Your invitation as a Platform Admin',
    text: `Your code is ${code}.`,
    code,
  });
}

const openInvitation = ({ table, body }: Call) => {
  const found = table<Invitation>(TABLE).by('code', String(body.code ?? ''))[0];
  if (!found || Date.parse(found.expiresAt) < Date.now()) {
    refuse(400, 'This invitation code is not valid or has expired.');
  }
  return found;
};

export default routes(ehr => {
  const open = { open: true };
  const platform = { roles: [ROLE] };

  ehr.get(
    '/platform-admins',
    ({ world, table }) => ({
      admins: accountsOf(world)
        .all()
        .filter(isPlatformAdmin)
        .map(each => ({
          id: each._id,
          firstName: each.firstName,
          lastName: each.lastName,
          email: each.email,
          scope: each.governs ?? ['*'],
          isActive: each.isActive,
          lastLoginAt: null,
        })),
      invitations: table<Invitation>(TABLE)
        .all()
        .map(({ code: _code, ...each }) => ({
          ...each,
          id: each._id,
          expired: Date.parse(each.expiresAt) < Date.now(),
        })),
    }),
    platform,
  );
  ehr.post(
    '/platform-admins/invitations',
    call => {
      const { body, user, table } = call;
      const { email, firstName, lastName } = body;
      if (!email || !firstName || !lastName) refuse(400, 'Email, first name and last name are required.');
      const { _id } = table<Invitation>(TABLE).add({
        email: String(email),
        firstName: String(firstName),
        lastName: String(lastName),
        countries: scopeOf(call),
        invitedBy: user._id,
        code: '',
        expiresAt: '',
      });
      send(call, _id);
      return answer({ success: true }, 201);
    },
    platform,
  );
  ehr.post(
    '/platform-admins/invitations/:id/resend',
    call => {
      send(call, call.table<Invitation>(TABLE).need(call.params.id)._id);
      return answer({ success: true });
    },
    platform,
  );
  ehr.delete(
    '/platform-admins/invitations/:id',
    ({ table, params }) => {
      table(TABLE).remove(table(TABLE).need(params.id)._id);
      return answer({ success: true });
    },
    platform,
  );

  ehr.post(
    '/platform-admin-invitations/validate',
    call => {
      const { firstName, email } = openInvitation(call);
      return { firstName, email, existingAccount: Boolean(findAccount(call.world, 'ehr', email)) };
    },
    open,
  );
  ehr.post(
    '/platform-admin-invitations/accept',
    call => {
      const { world, table, body } = call;
      const { _id, email, firstName, lastName, countries } = openInvitation(call);
      const rights = { twoStep: true, governs: countries };
      const known: AccountRow | undefined = findAccount(world, 'ehr', email);
      if (known) {
        if (!isPassword(body.password, known.passwordHash)) refuse(400, 'The current password is not right.');
        accountsOf(world).update(known._id, { ...rights, roles: [...known.roles, ROLE] });
      } else {
        const person = { email, firstName, lastName, password: body.password, role: ROLE };
        createAccount(world, { ...person, ...rights, server: 'ehr', memberships: [] });
      }
      table(TABLE).remove(_id);
      return { message: 'Invitation accepted. Sign in with the code that we will send you.' };
    },
    open,
  );
});
