import { Fhir } from 'fhir';

let validator: Fhir | undefined;

/** What an independent reader of FHIR R4 has against a file, for tests. */
export function fhirProblems(bundle: object): string[] {
  validator ??= new Fhir();
  const { messages } = validator.validate(bundle);
  // The validator knows part of the example code sets only; codes that have to be of a set are errors.
  return messages
    .filter(({ severity, message }) => severity === 'error' || !/value set/i.test(message ?? ''))
    .map(({ location, message }) => `${location}: ${message}`);
}
