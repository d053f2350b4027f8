import { type CatalogTest, labCatalogService } from '#areas/laboratory/services/labCatalogService';
import { getAuthToken } from '#core/http/request';
import { asText, firstOf, idOf, isRecord } from '#core/kit/answers';
import { setLisTokenProvider } from '#core/lab/lisClient';
import { getDefaultLaboratoryId } from '#core/session/sessionStore';

export interface LabTest {
  id: string;
  code: string;
  name: string;
  department: string;
}

function testOf(test: CatalogTest): LabTest {
  const { labTest = {}, department } = test;
  const code = asText(firstOf(labTest.testCode, test.testCode, test.code));
  return {
    id: idOf(test),
    code,
    name: asText(firstOf(labTest.testName, test.testName, test.name)) || code,
    department: isRecord(department) ? asText(department.name) : asText(test.departmentName),
  };
}

/** The tests that can be ordered of the facility's own laboratory. */
export async function loadTests(): Promise<LabTest[]> {
  setLisTokenProvider(getAuthToken);
  const laboratoryId = await getDefaultLaboratoryId();
  const tests = (await labCatalogService.getAllTestsAcrossDepartments({ laboratoryId })).map(testOf);
  // The catalogue answers nothing where it cannot be had; a laboratory without tests takes no orders.
  if (tests.length === 0) throw new Error("The laboratory's list of tests is not available at the moment.");
  return tests.toSorted((a, b) => a.department.localeCompare(b.department) || a.name.localeCompare(b.name));
}
