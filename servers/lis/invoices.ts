import { LAB_ROUTES } from '#areas/laboratory/services/labRoutes';
import { routes } from '../kit/routes';

/** What patients owe the laboratory. */
export default routes(lis => {
  lis.resource(LAB_ROUTES.invoices, { table: 'invoices', filters: ['patientId'] });
});
