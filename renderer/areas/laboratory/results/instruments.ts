import { asText, firstOf, idOf } from '#core/kit/answers';
import type { CatalogTest } from '../services/labCatalogService';
import type { LabEquipment } from '../services/labEquipmentService';
import type { OrderedTest } from '../services/labOrder';

/** An instrument on which a sample may have been measured. */
export interface Instrument {
  value: string;
  label: string;
  name: string;
  departmentId: string;
  /** It may have measured the sample before it broke, and nobody enters when that was. */
  isOut: boolean;
}

export function toInstrument(equipment: LabEquipment): Instrument {
  const name = asText(firstOf(equipment.name, equipment.equipmentName)) || 'Equipment';
  const state = asText(equipment.status).toLowerCase().replace(/\s+/g, '_');
  const isOut = state === 'out_of_service' || state === 'maintenance';
  const words = state === 'maintenance' ? 'in maintenance' : 'out of service';
  const departmentId = asText(equipment.departmentId) || idOf(equipment.department);
  return { value: idOf(equipment), name, label: isOut ? `${name} (${words})` : name, departmentId, isOut };
}

type NamedTest = Pick<OrderedTest, '_id' | 'code'>;

/** The departments that do these tests, as far as the catalogue tells. */
function departmentsOf(tests: readonly NamedTest[], catalogue: readonly CatalogTest[]): Set<string> {
  const isOrdered = ({ labTest, ...offered }: CatalogTest) =>
    tests.some(
      ({ _id, code }) =>
        (_id !== '' && [idOf(labTest), idOf(offered)].includes(_id)) ||
        (code !== '' && code.toUpperCase() === asText(labTest?.testCode).toUpperCase()),
    );
  return new Set(
    catalogue
      .filter(isOrdered)
      .map(({ departmentId, department }) => asText(departmentId) || idOf(department))
      .filter(Boolean),
  );
}

/** Whether an instrument can have measured a test; where nobody tells where either belongs, it can. */
export function mayMeasure(
  { departmentId }: Instrument,
  test: NamedTest,
  catalogue: readonly CatalogTest[],
): boolean {
  const departments = departmentsOf([test], catalogue);
  return !departmentId || departments.size === 0 || departments.has(departmentId);
}

/** Those of the departments that do these tests, what works first; all of them where nobody tells. */
export function instrumentsFor(
  instruments: readonly Instrument[],
  tests: readonly OrderedTest[],
  catalogue: readonly CatalogTest[],
): Instrument[] {
  const departments = departmentsOf(tests, catalogue);
  const own = instruments.filter(({ departmentId }) => !departmentId || departments.has(departmentId));
  return (departments.size > 0 && own.length > 0 ? own : [...instruments]).toSorted(
    (a, b) => Number(a.isOut) - Number(b.isOut),
  );
}
