import { routes } from '#servers/kit/routes';

/** What people did, as their screens tell it; who did it is known here. */
export default routes(ehr => {
  ehr.resource('/activity-log', { only: ['list', 'read'] });
  ehr.post(
    '/activity-log',
    ({ table, body, user, facilityId }) =>
      table('activity-log').add({
        ...body,
        facilityId,
        userId: user._id,
        user: { id: user._id, name: `${String(user.firstName)} ${String(user.lastName)}` },
      }),
    { laboratory: true },
  );
});
