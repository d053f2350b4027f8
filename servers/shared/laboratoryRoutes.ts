/*
 * Builds the laboratory's answering once, on import, from its route table.
 */
import { LAB_ROUTES } from '#areas/laboratory/services/labRoutes';
import { answeringOf } from '#servers/kit/answering';

export const answering = answeringOf(LAB_ROUTES);
