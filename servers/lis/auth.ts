import { accountsOf } from '../kit/accounts';
import { answer, refuse } from '../kit/answers';
import { routes } from '../kit/routes';
import { addSignIn, createAccount, personOf } from '../kit/signIn';
import { LABORATORY_ID } from '../sample/facilities';

export default routes(lis => {
  addSignIn(lis);
  lis.post(
    '/auth/register',
    ({ world, body }) => {
      const laboratoryId = String(body.laboratoryId || LABORATORY_ID);
      const memberships = [{ facilityId: laboratoryId, isPrimary: true, isActive: true }];
      const account = createAccount(world, { ...body, laboratoryId, server: 'lis', memberships });
      return answer({ success: true, user: personOf(world, account) }, 201);
    },
    { open: true },
  );
  lis.post('/auth/profile/avatar', ({ world, user, files }) => {
    const [file] = files;
    if (!file?.type.startsWith('image/')) refuse(400, 'Choose a picture');
    const avatar = `data:${file.type};base64,${file.bytes.toString('base64')}`;
    return personOf(world, accountsOf(world).update(user._id, { avatar }));
  });
  lis.delete('/auth/profile/avatar', ({ world, user }) =>
    personOf(world, accountsOf(world).update(user._id, { avatar: '' })),
  );
  const choices = 'notification-preferences';
  lis.get('/auth/notifications/preferences', ({ table, user }) => table(choices).get(user._id) ?? {});
  lis.patch('/auth/notifications/preferences', ({ table, user, body }) =>
    table(choices).get(user._id)
      ? table(choices).update(user._id, body)
      : table(choices).add({ ...body, _id: user._id }),
  );
});
