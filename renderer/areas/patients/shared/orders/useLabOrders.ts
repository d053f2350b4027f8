/*
 * Loads a patient's laboratory orders and, once there are some, their reports. The second load
 * works on the result of the first, so it waits while the orders are missing or empty.
 */
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { type LabOrders, type LabReports, loadLabOrders, loadLabReports } from './labOrders';

/** The laboratory orders of a patient, and then the reports that exist of them. */
export function useLabOrders(patientId: string): {
  orders: LoadedState<LabOrders>;
  reports: LoadedState<LabReports>;
} {
  const orders = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: signal => loadLabOrders(patientId, signal),
    changes: ['lab-orders'],
  });
  const known = orders.data?.orders ?? [];
  // The view changes with an order's status, say from "r1 pending" to "r1 completed", because that
  // is when a report may have come to exist.
  const reports = useLoaded({
    choice: [patientId],
    view: [known.map(order => `${order._id} ${order.status}`)],
    when: known.length > 0,
    load: signal => loadLabReports(patientId, known, signal),
  });
  return { orders, reports };
}
