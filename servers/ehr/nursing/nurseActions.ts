import { type Call, routes } from '#servers/kit/routes';

interface Chosen {
  userId: string;
  actions: string[];
  facilityId: string;
}

const USUAL = ['vitals', 'mar', 'notes', 'flag', 'handover', 'vaccination'];

const table = (call: Call) => call.table<Chosen>('nurse-actions');
const read = (call: Call, userId: string) => {
  const own = table(call).first('userId', userId);
  return { actions: own?.actions ?? USUAL, isDefault: !own };
};

/** The buttons that each nurse has at the top of a patient's screen. */
export default routes(ehr => {
  ehr.get('/nurse-actions/me', call => read(call, call.user._id));
  ehr.get('/nurse-actions/:userId', call => read(call, call.params.userId));
  ehr.post(
    '/nurse-actions/:userId',
    call => {
      const { userId } = call.params;
      const own = table(call).first('userId', userId);
      const actions = (call.body.actions as string[]) ?? [];
      return own
        ? table(call).update(own._id, { actions })
        : table(call).add({ userId, actions, facilityId: call.facilityId });
    },
    { roles: ['head nurse'] },
  );
});
