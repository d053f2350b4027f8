/*
 * Shows the doctor's chart on its own, with a real patient record behind it. Loading signs in
 * first, then reads the inpatient directory and picks one row, which is handed to the chart once
 * it has come.
 */
import { applySettings } from '#core/config/settings';
import { listOf } from '#core/kit/answers';
import { sessionStore } from '#core/session/sessionStore';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { patientService } from '../services/patientService';
import { DoctorPatientChart } from '../shared/PatientChart';
import type { ChartPatient } from './chartTypes';

/** Signs in to the sample hospital and takes its most worrying inpatient. */
async function somebodyInAWard(): Promise<ChartPatient> {
  // The order matters: settings and the doctor's scope are in place before the login, and the
  // directory is read only after the login has finished.
  applySettings({});
  sessionStore.setSessionScope('doctor');
  await sessionStore.loginWithPassword({ emailOrUsername: 'doctor', password: 'Hospital1!' });
  const patients = listOf<ChartPatient>(await patientService.getPatientDirectory({ type: 'IPD', limit: 50 }));
  const worrying = patients.filter(each => each.condition === 'critical' || each.condition === 'warning');
  // Somebody critical or on warning who also has allergies comes first, as such a chart has more
  // to show; then anybody critical or on warning; then simply the first row.
  const patient =
    worrying.find(({ allergies }) => listOf(allergies).length > 0) ?? worrying[0] ?? patients[0];
  // Reached only when the directory came back empty, since any row at all would have served as the
  // last choice.
  if (!patient) throw new Error('The sample hospital has no inpatients.');
  return patient;
}

/** The chart as the doctor dashboard opens it. */
export function PatientChartExample() {
  const patient = useLoaded({ load: somebodyInAWard });
  return (
    <main style={{ padding: 20 }}>
      <Loaded from={patient}>{row => <DoctorPatientChart patient={row} onBack={() => {}} />}</Loaded>
    </main>
  );
}
