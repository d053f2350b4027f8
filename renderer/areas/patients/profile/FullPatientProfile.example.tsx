/*
 * Shows the patient profile with data of the sample hospital. Loading signs in as its
 * administrator, reads up to 100 inpatients and picks one; the profile is drawn from that row when
 * the load is done. Navigation and sign-out do nothing here.
 */
import { applySettings } from '#core/config/settings';
import { getCurrentUser, sessionStore } from '#core/session/sessionStore';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { type Patient, patientOf } from '../services/patient';
import { patientService } from '../services/patientService';
import { FullPatientProfile } from './FullPatientProfile';

/** Signs in to the sample hospital and takes an inpatient with an allergy. */
async function somebodyAllergic(): Promise<Patient> {
  applySettings({});
  sessionStore.setSessionScope('admin');
  await sessionStore.loginWithPassword({ emailOrUsername: 'admin', password: 'Hospital1!' });
  const patients = patientOf.list(await patientService.getPatientDirectory({ type: 'IPD', limit: 100 }));
  // An allergy is preferred, not required: without one the first inpatient is taken, and only an
  // empty list throws.
  const patient = patients.find(each => each.allergies?.length) ?? patients[0];
  if (!patient) throw new Error('The sample hospital has no inpatients.');
  return patient;
}

/** The profile as the list of patients opens it. */
export function ProfileExample() {
  const patient = useLoaded({ load: somebodyAllergic });
  return (
    <Loaded from={patient}>
      {row => (
        <FullPatientProfile
          user={getCurrentUser()!}
          patient={{ ...row }}
          onNavigate={() => {}}
          onLogout={() => {}}
        />
      )}
    </Loaded>
  );
}
