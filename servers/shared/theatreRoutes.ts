import { THEATRE_ROUTES } from '#areas/theatre/services/theatreRoutes';
import { answeringOf } from '#servers/kit/answering';

/** A facility without operating theatres answers none of them. */
export const answering = answeringOf(THEATRE_ROUTES, { feature: 'operating_theatres' });
