import type { Call } from '../kit/routes';
import type { Row } from '../kit/table';
import { type Activity, actorOf } from '../sample/activity';

export const activityOf = (call: Call) => call.table<Activity>('ehr:activity-log');

/** Enters in the audit trail what the person who asks is doing, from which device and session. */
export const noteActivity = (call: Call, what: Partial<Activity> & { action: string }) =>
  activityOf(call).add({
    createdAt: new Date().toISOString(),
    ...what,
    // Whoever opened what was closed to them was told that somebody looks at it afterwards.
    ...(what.isBreakglass && { flagged: true, flagReason: 'Emergency access' }),
    facilityId: call.facilityId,
    userId: call.user._id,
    user: actorOf(call.user),
    userAgent: call.headers['user-agent'],
    ipAddress: '::1',
    sessionId: call.session?.signIn.slice(0, 8),
  });

type Removed = Pick<Activity, 'resource' | 'resourceId' | 'patientId' | 'reason'>;

/** What is taken out of a patient's record is kept, with who did it and why; the audit trail says so. */
export function noteRemoval(call: Call, what: Removed) {
  noteActivity(call, { action: 'delete', module: 'patients', ...what });
  return { reason: String(what.reason), by: call.user._id, at: new Date().toISOString() };
}

/** What something cost before is asked for long after its price has changed. */
export function notePrice(call: Call, item: Row, summary: string, field: string, price: unknown): void {
  if (Number(price) === item[field]) return;
  noteActivity(call, {
    action: 'update',
    module: 'billing',
    resource: 'Price',
    resourceId: item._id,
    summary,
    changes: [{ field, oldValue: item[field], newValue: Number(price) }],
  });
}

const AGAIN_AFTER = 10 * 60_000;

/** The same, once in ten minutes: a screen that asks again with each key does nothing anew. */
export function noteActivityOnce(call: Call, what: Parameters<typeof noteActivity>[1]): void {
  const since = new Date(Date.now() - AGAIN_AFTER).toISOString();
  const isKnown = activityOf(call)
    .by('userId', call.user._id)
    .some(
      ({ action, resourceId, createdAt }) =>
        action === what.action && resourceId === what.resourceId && String(createdAt) > since,
    );
  if (!isKnown) noteActivity(call, what);
}
