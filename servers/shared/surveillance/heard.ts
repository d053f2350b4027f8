import type { Call } from '#servers/kit/routes';

interface Heard {
  ids: string[];
}
const heard = (call: Call) => call.table<Heard>('notifications-read');

/** The alerts that somebody has read of, or dealt with. */
export const heardBy = (call: Call): readonly string[] => heard(call).get(call.user._id)?.ids ?? [];

export function noteHeard(call: Call, ids: readonly string[]): void {
  const { _id } = call.user;
  const all = [...new Set([...heardBy(call), ...ids])];
  if (heard(call).get(_id)) heard(call).update(_id, { ids: all });
  else heard(call).add({ _id, ids: all });
}
