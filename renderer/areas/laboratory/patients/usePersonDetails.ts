/*
 * Asks the server for the details of the person behind a request and shapes them into the patient,
 * warnings and allergy state that a head shows. Nothing is asked while the request id is empty,
 * and the allergies then read as loading.
 */
import { type AllergyState, allergyState } from '#core/clinical/allergyState';
import { useLoaded } from '#ui/data/useLoaded';
import { NOT_LOADED } from '#ui/people/patientWarnings';
import { labPatientsService } from '../services/labPatientsService';
import { labPatient, type OfPerson } from '../shared/requests/labIdentity';

/** What the health records tell the laboratory of whoever a request is for, and the head that says it. */
export function usePersonDetails(requestId: string, of: OfPerson | undefined) {
  const details = useLoaded({
    choice: [requestId],
    when: requestId !== '',
    load: signal => labPatientsService.getPatientDetails(requestId, signal),
    changes: ['patients', 'lab-results'],
  });
  const known = details.data;
  // An error counts only while there are no details: once some are held, they are shown whatever a
  // later load says.
  const isMissing = !known && Boolean(details.error);
  const allergies: AllergyState = known
    ? allergyState({ listed: known.allergies })
    : { kind: isMissing ? 'failed' : 'loading' };
  // Order matters: a gender from the records replaces the one that came with the request.
  const patient = {
    ...(of && labPatient(of)),
    ...(known && { gender: known.gender }),
    warnings: isMissing ? [NOT_LOADED] : known?.warnings,
  };
  return { details, whose: { patient, allergies } };
}
