import { RESEARCH_ROUTES, type ResearchRoute } from '#areas/research/services/researchRoutes';
import type { Handler, ServerBuilder } from '#servers/kit/routes';
import { OF_RESEARCH } from './unit';

type Params<Route extends ResearchRoute> = (typeof RESEARCH_ROUTES)[Route][1] extends infer Path
  ? Path extends string
    ? ParamsIn<Path>
    : never
  : never;
type ParamsIn<Path extends string> = Path extends `${string}:${infer Name}/${infer Rest}`
  ? Name | ParamsIn<Rest>
  : Path extends `${string}:${infer Name}`
    ? Name
    : never;

/** Answers a route of the table that the pages read, too. */
export const answering =
  (ehr: ServerBuilder) =>
  <Route extends ResearchRoute>(route: Route, handler: Handler<Params<Route>>): void => {
    const [method, path] = RESEARCH_ROUTES[route];
    ehr[method](path, handler as Handler<never>, OF_RESEARCH);
  };
