import type { Call } from '#servers/kit/routes';
import type { AlertRow } from '#servers/sample/surveillance/alerts';

type Alert = AlertRow & { readonly _id: string };

const heard = (call: Call) => call.table<{ ids: string[] }>('alerts-heard');
const DAYS = 3;

/** An outbreak with twice as many cases as when it was last told is news again. */
export function newsOf({ _id, observedValue, raisedValue = observedValue }: Alert): string {
  const doubled = Math.floor(Math.log2(observedValue / raisedValue));
  return doubled > 0 ? `${_id} ${doubled}` : _id;
}

/** Somebody has these alerts before their eyes. */
export function noteHeard(call: Call, alerts: readonly Alert[]): void {
  const { _id } = call.user;
  const before = heard(call).get(_id);
  const ids = [...new Set([...(before?.ids ?? []), ...alerts.map(newsOf)])];
  if (!before) heard(call).add({ _id, ids });
  else if (ids.length > before.ids.length) heard(call).update(_id, { ids });
}

/**
 * What the bell tells: alerts that nobody has taken up, and those of the last days that the asking person has never seen in
 * the list. A colleague in one district may have taken them up for the whole country.
 */
export function newsFor(call: Call, alerts: readonly Alert[]): Alert[] {
  const ids = heard(call).get(call.user._id)?.ids ?? [];
  const since = new Date(Date.now() - DAYS * 86_400_000).toISOString();
  return alerts.filter(
    alert =>
      alert.status === 'new' ||
      (alert.status !== 'resolved' &&
        (alert.grownAt ?? alert.createdAt) > since &&
        !ids.includes(newsOf(alert))),
  );
}
