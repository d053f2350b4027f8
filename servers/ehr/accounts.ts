import { findAccount, isPassword, openSession } from '../kit/accounts';
import { refuse } from '../kit/answers';
import { routes } from '../kit/routes';
import { laboratoryAccounts, sampleStaffAccounts } from '../sample/people';

export default routes(ehr => {
  ehr.sample('accounts', () => [...sampleStaffAccounts(), ...laboratoryAccounts()], true);
  ehr.get('/auth/me', ({ user }) => user);
  ehr.post(
    '/auth/login',
    ({ world, body }) => {
      const account = findAccount(world, 'ehr', body.email ?? body.username);
      if (!account || !isPassword(body.password, account.passwordHash)) refuse(401, 'Invalid credentials');
      return { accessToken: openSession(world, account).token, user: account };
    },
    { open: true },
  );
});
