/*
 * Shows the prescription composer by itself, for a patient of the sample hospital. It signs in as
 * a doctor, loads the directory and hands one patient to the composer once `Loaded` has it.
 * Closing does nothing here.
 */
import { patientService } from '#areas/patients/services/patientService';
import { applySettings } from '#core/config/settings';
import { listOf } from '#core/kit/answers';
import { sessionStore } from '#core/session/sessionStore';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import type { OrderPatient } from '../shared/orderTypes';
import { PrescriptionComposer } from './PrescriptionComposer';

/** Signs in to the sample hospital and takes somebody with an allergy. */
async function somebodyAllergic(): Promise<OrderPatient> {
  // Settings and scope are set before the sign-in, which is already a request made under them.
  applySettings({});
  sessionStore.setSessionScope('doctor');
  await sessionStore.loginWithPassword({ emailOrUsername: 'doctor', password: 'Hospital1!' });
  const patients = listOf<OrderPatient>(
    await patientService.getPatientDirectory({ type: 'OPD', limit: 100 }),
  );
  // The field need not be a list, hence the check before its length is read.
  const patient = patients.find(({ allergies }) => Array.isArray(allergies) && allergies.length > 0);
  // If nobody has an allergy, the first of the directory is taken.
  return patient ?? patients[0]!;
}

export function PrescriptionComposerExample() {
  const patient = useLoaded({ load: somebodyAllergic });
  return (
    <main style={{ padding: 20 }}>
      <Loaded from={patient}>{row => <PrescriptionComposer patient={row} onClose={() => {}} />}</Loaded>
    </main>
  );
}
