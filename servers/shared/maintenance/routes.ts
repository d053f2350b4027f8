import { MAINTENANCE_ROUTES, type MaintenanceRoute } from '#areas/maintenance/services/maintenanceRoutes';
import type { Handler, ServerBuilder } from '#servers/kit/routes';

type ParamsIn<Path extends string> = Path extends `${string}:${infer Name}/${infer Rest}`
  ? Name | ParamsIn<Rest>
  : Path extends `${string}:${infer Name}`
    ? Name
    : never;
type Params<Route extends MaintenanceRoute> = ParamsIn<(typeof MAINTENANCE_ROUTES)[Route][1]>;

/** Answers a route of the table that the pages read, too; a facility without a workshop has none of them. */
export const answering =
  (ehr: ServerBuilder) =>
  <Route extends MaintenanceRoute>(route: Route, handler: Handler<Params<Route>>): void => {
    const [method, path] = MAINTENANCE_ROUTES[route];
    ehr[method](path, handler as Handler<never>, { feature: 'maintenance' });
  };
