import { asText, firstOf, idOf } from '#core/kit/answers';
import type { CatalogTest } from '../services/labCatalogService';
import type { LabPatient } from '../services/labPatientsService';

export interface OrderableTest {
  id: string;
  name: string;
  code: string;
}

/** A test as it can be ordered: by its definition, which the laboratory's own entry only points to. */
export function orderableTest(test: CatalogTest): OrderableTest {
  const { labTest, labTestId, testName, name, testCode } = test;
  return {
    id: asText(firstOf(labTestId, idOf(labTest), idOf(test))),
    name: asText(firstOf(labTest?.testName, labTest?.name, testName, name, labTest?.testCode)),
    code: asText(firstOf(labTest?.testCode, testCode)),
  };
}

export const findTests = (tests: readonly OrderableTest[], typed: string): readonly OrderableTest[] => {
  const text = typed.trim().toLowerCase();
  return tests.filter(({ name, code }) => [name, code].some(each => each.toLowerCase().includes(text)));
};

/** The patient as the order names them. */
export const orderPatient = (patient: LabPatient) => ({
  id: patient.fhirPatientId || patient._id,
  name: patient.name || 'Patient',
  number: patient.veltoId || patient.mrn,
});
