/*
 * Gathers what the equipment step offers: departments, and equipment and test names grouped under
 * them. The server's three lists are asked for together, then cleaned of blanks and repeats. The
 * department list is settled first, because its spelling supplies the keys of both groupings. Each
 * of the three falls back to the usual one by itself, so server departments can appear beside the
 * usual tests.
 */
import { labCatalogService } from '#areas/laboratory/services/labCatalogService';
import { labEquipmentService } from '#areas/laboratory/services/labEquipmentService';
import { lisDepartmentsService } from '#areas/laboratory/services/lisDepartmentsService';
import { asText, type Fields, firstOf, idOf, isRecord, listOf, nameIn } from '#core/kit/answers';
import { sameDepartment } from './labSetupRules';
import { USUAL_DEPARTMENTS } from './usualLaboratory';

export interface LabDepartment {
  name: string;
  code: string;
  id?: string;
}

/**
 * Keys are department names as shown, values the names offered under each.
 */
type ByDepartment = Record<string, string[]>;

/** What the equipment step offers to choose from. */
export interface LabOffer {
  departments: LabDepartment[];
  equipment: ByDepartment;
  tests: ByDepartment;
}

/**
 * The lists are copied, so a change to an offer does not reach USUAL_DEPARTMENTS. The empty code
 * means that one is made from the name on creation.
 */
const usual: LabOffer = {
  departments: USUAL_DEPARTMENTS.map(({ name }) => ({ name, code: '' })),
  equipment: Object.fromEntries(USUAL_DEPARTMENTS.map(each => [each.name, [...each.equipment]])),
  tests: Object.fromEntries(USUAL_DEPARTMENTS.map(each => [each.name, [...each.tests]])),
};

function departmentsOf(answer: unknown): LabDepartment[] {
  // Holds names in their compared form, so "Blood Bank" and "bloodbank" are one department and the
  // first spelling stays.
  const known = new Set<string>();
  return listOf(answer, 'departments').flatMap(record => {
    const name = asText(record.name);
    const same = sameDepartment(name);
    // An empty list drops the record from flatMap: it has no name, or its name came earlier.
    if (!same || known.has(same)) return [];
    known.add(same);
    return [{ name, code: asText(record.code), id: idOf(record) || undefined }];
  });
}

/** Names by the department as the list of departments writes it, each once. */
function grouped(
  records: readonly Fields[],
  departments: readonly LabDepartment[],
  read: (record: Fields) => { name: string; department: string },
): ByDepartment | undefined {
  const groups: ByDepartment = {};
  for (const record of records) {
    const { name, department } = read(record);
    // Without a name there is nothing to offer, and without a department no group to put it in.
    if (!name || !department) continue;
    const same = sameDepartment(department);
    // A record filed under "clinical chemistry" joins the listed "Clinical Chemistry". A
    // department that is not listed keeps its own spelling as the key.
    const key = departments.find(each => sameDepartment(each.name) === same)?.name ?? department;
    groups[key] ??= [];
    if (!groups[key].includes(name)) groups[key].push(name);
  }
  // No group at all is undefined rather than an empty object, which lets the caller's ?? bring in
  // the usual names.
  return Object.keys(groups).length > 0 ? groups : undefined;
}

/** The laboratory server's own lists; what it has none of, or cannot tell, is filled with the usual. */
export async function loadLabOffer(): Promise<LabOffer> {
  const [departments, equipment, tests] = await Promise.all([
    lisDepartmentsService.getAll().catch(() => undefined),
    labEquipmentService.getAll({ limit: 100 }).catch(() => undefined),
    labCatalogService.getAllTestsAcrossDepartments({ limit: 100 }),
  ]);
  const found = departmentsOf(departments);
  // Both groupings below are keyed against this list, whether it is the server's or the usual one.
  const shown = found.length > 0 ? found : usual.departments;
  return {
    departments: shown,
    equipment:
      grouped(listOf(equipment), shown, ({ name, equipmentName, department, departmentName }) => ({
        name: asText(firstOf(name, equipmentName)),
        department: nameIn(department) || asText(departmentName),
      })) ?? usual.equipment,
    tests:
      grouped(tests, shown, ({ labTest, name, testName, department, category, departmentName }) => ({
        name: asText(firstOf(name, testName, isRecord(labTest) ? labTest.testName : undefined)),
        department: nameIn(department) || nameIn(category) || asText(departmentName),
      })) ?? usual.tests,
  };
}
