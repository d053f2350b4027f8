import { usePermissions } from '#core/access/accessControl';
import { normalizeUserRoles } from '#core/kit/roles';
import { getCurrentUser } from '#core/session/sessionStore';

/** What is offered to whom; the server decides in the end. */
export function useBillingRights() {
  const { has } = usePermissions();
  const roles = normalizeUserRoles(getCurrentUser());
  // The counter takes money and asks; it decides on nobody's request, price or drawer.
  const isCounter = roles.length > 0 && roles.every(role => role === 'receptionist');
  const mayChange = has('invoice', 'update');
  return {
    mayWrite: has('invoice', 'create'),
    mayChange,
    mayTakeMoney: has('payment', 'create'),
    /** Credits and write-offs, prices, interest, and drawers that colleagues left open. */
    mayDecide: mayChange && !isCounter,
  };
}
