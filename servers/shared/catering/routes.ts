import { CATERING_ROUTES, type CateringRoute } from '#areas/catering/services/cateringRoutes';
import type { Handler, ServerBuilder } from '#servers/kit/routes';

type ParamsIn<Path extends string> = Path extends `${string}:${infer Name}/${infer Rest}`
  ? Name | ParamsIn<Rest>
  : Path extends `${string}:${infer Name}`
    ? Name
    : never;
type Params<Route extends CateringRoute> = ParamsIn<(typeof CATERING_ROUTES)[Route][1]>;

/** Answers a route of the table that the pages read, too; a facility without a kitchen has none of them. */
export const answering =
  (ehr: ServerBuilder) =>
  <Route extends CateringRoute>(route: Route, handler: Handler<Params<Route>>): void => {
    const [method, path] = CATERING_ROUTES[route];
    ehr[method](path, handler as Handler<never>, { feature: 'catering' });
  };
