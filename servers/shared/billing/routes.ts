/*
 * Binds the billing routes to the server through answeringOf.
 */
import { BILLING_ROUTES } from '#areas/billing/services/billingRoutes';
import { answeringOf } from '#servers/kit/answering';

export const answering = answeringOf(BILLING_ROUTES);
