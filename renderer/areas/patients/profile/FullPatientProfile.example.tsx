import { applySettings } from '#core/config/settings';
import { firstOf } from '#core/kit/answers';
import { getCurrentUser, sessionStore } from '#core/session/sessionStore';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { type PatientRecord, patientsOf } from '../services/patientRecord';
import { patientService } from '../services/patientService';
import { FullPatientProfile } from './FullPatientProfile';

/** Signs in to the sample hospital and takes an inpatient with an allergy. */
async function somebodyAllergic(): Promise<PatientRecord> {
  applySettings({});
  sessionStore.setSessionScope('admin');
  await sessionStore.loginWithPassword({ emailOrUsername: 'admin', password: 'Hospital1!' });
  const patients = patientsOf(await patientService.getPatientDirectory({ type: 'IPD', limit: 100 }));
  const patient = patients.find(each => firstOf(...(each.allergies ?? []))) ?? patients[0];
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
          patient={row}
          onNavigate={() => {}}
          onLogout={() => {}}
        />
      )}
    </Loaded>
  );
}
