import { LAB_ROUTES } from '#areas/laboratory/services/labRoutes';
import { routes } from '../kit/routes';
import { sampleId } from '../kit/sample';
import { LABORATORY_ID as facilityId } from '../sample/facilities';

const STOCK: [name: string, category: string, stock: number, price: number][] = [
  ['EDTA tubes', 'Consumables', 1200, 0.4],
  ['Serum tubes', 'Consumables', 800, 0.5],
  ['Haematology diluent', 'Reagents', 14, 85],
  ['Lysing solution', 'Reagents', 6, 120],
  ['Chemistry calibrator', 'Reagents', 9, 210],
  ['Malaria rapid tests', 'Tests', 260, 1.8],
  ['HIV rapid tests', 'Tests', 8, 2.4],
  ['Blood culture bottles', 'Consumables', 60, 4.5],
];

/** What the laboratory has in stock. */
export default routes(lis => {
  lis.resource(LAB_ROUTES.inventory, {
    table: 'inventory',
    required: ['inventoryName'],
    sample: sample =>
      STOCK.map(([inventoryName, category, stock, price], index) => ({
        _id: sampleId('laboratory stock', index),
        facilityId,
        laboratoryId: facilityId,
        inventoryName,
        category,
        stock,
        price,
        expiryDate: sample.day(40 + 55 * index),
      })),
  });
});
