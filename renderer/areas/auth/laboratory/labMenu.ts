/*
 * Turns the choices of the equipment step into departments, tests and devices on the laboratory
 * server. Departments come first, because tests and devices carry their ids; tests follow, then
 * devices. Each group is sent side by side, and whatever is refused comes back as a name instead
 * of an error, so one failure does not hold up the rest.
 */
import { labCatalogService } from '#areas/laboratory/services/labCatalogService';
import { labEquipmentService } from '#areas/laboratory/services/labEquipmentService';
import { lisDepartmentsService } from '#areas/laboratory/services/lisDepartmentsService';
import { asText, idOf, listOf, recordOf } from '#core/kit/answers';
import type { LabDepartment } from './labOffer';
import { codeOf, distinctCodes, sameDepartment } from './labSetupRules';

export interface CustomTest {
  name: string;
  price?: number;
}

/** What somebody has chosen for their laboratory, by the names of its departments. */
export interface LabEquipmentSelection {
  /**
   * A bare string is a department known by its name alone. The records below use department names
   * as keys.
   */
  departments: (LabDepartment | string)[];
  selectedEquipment: Record<string, string[]>;
  selectedTests: Record<string, string[]>;
  addedTests: Record<string, CustomTest[]>;
}

export const noSelection: LabEquipmentSelection = {
  departments: [],
  selectedEquipment: {},
  selectedTests: {},
  addedTests: {},
};

type IdOfDepartment = (name: string) => string | undefined;

/** Runs all of them together and names those that the server did not take. */
async function together<T extends { name: string }>(
  items: readonly T[],
  create: (item: T) => Promise<unknown>,
): Promise<string[]> {
  // allSettled waits for every request and keeps the order of the items, so the index pairs each
  // result with its item. Promise.all would give up at the first refusal.
  const results = await Promise.allSettled(items.map(create));
  return items.filter((_, index) => results[index]?.status === 'rejected').map(({ name }) => name);
}

async function createDepartments(departments: LabEquipmentSelection['departments']) {
  // One generator serves the whole batch, so "Biochemistry" gets BIOCHEMI and "Biochemistry 2"
  // gets BIOCHEM2. A department's own code is preferred where it has one.
  const code = distinctCodes(8, 'DEPT');
  const wanted = departments
    .map(each => (typeof each === 'string' ? { name: each, code: '' } : each))
    .map(({ name, code: own }) => ({ name, code: code(name, own), description: `${name} department` }));
  const refused = await together(wanted, department => lisDepartmentsService.create(department));
  // Read only after the creating is done, so the list holds new departments as well as those that
  // were there before. If it cannot be read, each refused department counts as missing and no test
  // or device gets a department id.
  const found = listOf(await lisDepartmentsService.getAll({ limit: 100 }).catch(() => []), 'departments');
  const ids = new Map(found.map(each => [sameDepartment(each.name), idOf(each)]));
  return {
    // One that was there before is as good as a new one.
    missing: refused.filter(name => !ids.has(sameDepartment(name))),
    idOfDepartment: (name: string) => ids.get(sameDepartment(name)) || undefined,
  };
}

const RESULT_FIELD = { fieldName: 'result', fieldType: 'text', label: 'Result', required: true };

function createTests({ selectedTests, addedTests }: LabEquipmentSelection, idOfDepartment: IdOfDepartment) {
  // A department may have only ticked tests or only added ones, so the keys of both are joined,
  // each once.
  const departments = new Set([...Object.keys(selectedTests), ...Object.keys(addedTests)]);
  const tests = [...departments].flatMap(department =>
    [
      ...(selectedTests[department] ?? []).map((name): CustomTest => ({ name })),
      ...(addedTests[department] ?? []),
    ].map(({ name, price = 0 }) => ({ name, price, department })),
  );
  // One time stamp serves the batch and the position tells its tests apart: "HIV antibody" as the
  // first test becomes HIVANT_, the stamp and 1. Tests with the same name therefore still differ.
  const now = Date.now().toString(36).toUpperCase();
  const numbered = tests.map((test, index) => ({
    ...test,
    testCode: `${codeOf(test.name, 6, 'TEST')}_${now}${index + 1}`,
  }));
  // A test takes two calls, the master test and then the laboratory's offer of it; if either
  // fails, the test is named as missing. A price of 0 is sent with the first and left out of the
  // second as customPrice.
  return together(numbered, async ({ name, price, department, testCode }) => {
    const answer = await labCatalogService.createMasterTest({
      testCode,
      testName: name,
      department,
      sampleType: 'blood',
      price,
      fieldDefinitions: [RESULT_FIELD],
    });
    // The offer refers to the master test by this id. Throwing here rejects only this test, since
    // together catches it.
    const labTestId = idOf(recordOf(answer));
    if (!labTestId) throw new Error('The test was created without an identifier.');
    await labCatalogService.createTest({
      labTestId,
      isOffered: true,
      ...(price && { customPrice: price }),
      departmentId: idOfDepartment(department),
    });
  });
}

function createEquipment({ selectedEquipment }: LabEquipmentSelection, idOfDepartment: IdOfDepartment) {
  // The codes are shared across departments: a second "Immunoassay analyser" elsewhere gets
  // IMMUNOASS2 after IMMUNOASSA.
  const code = distinctCodes(10, 'EQ');
  const equipment = Object.entries(selectedEquipment).flatMap(([department, names]) =>
    names.map(name => ({
      name: asText(name),
      equipmentCode: code(name),
      status: 'operational',
      departmentId: idOfDepartment(department),
    })),
  );
  return together(equipment, each => labEquipmentService.create(each));
}

/** Creates what was chosen. Nothing here stops the set-up; the answer names what is missing afterwards. */
export async function createLabMenu(selection: LabEquipmentSelection): Promise<string[]> {
  // Must be awaited before the other two, which look up their department ids through
  // idOfDepartment.
  const { missing, idOfDepartment } = await createDepartments(selection.departments);
  const tests = await createTests(selection, idOfDepartment);
  return [...missing, ...tests, ...(await createEquipment(selection, idOfDepartment))];
}
