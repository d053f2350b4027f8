/*
 * Ties the departments area's route table to the shared answering helper.
 */
import { DEPARTMENT_ROUTES } from '#areas/departments/services/departmentRoutes';
import { answeringOf } from '#servers/kit/answering';

export const answering = answeringOf(DEPARTMENT_ROUTES);
