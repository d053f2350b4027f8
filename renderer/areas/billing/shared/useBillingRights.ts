import { usePermissions } from '#core/access/accessControl';

/** What is offered to whom; the server decides in the end. */
export function useBillingRights() {
  const { has } = usePermissions();
  return {
    mayWrite: has('invoice', 'create'),
    mayChange: has('invoice', 'update'),
    mayTakeMoney: has('payment', 'create'),
  };
}
