/*
 * Renders the patient forms components one by one with a real stay from the sample hospital. Every
 * example goes through the same wrapper, which signs in, picks an active inpatient and passes the
 * two ids to a render function. The examples differ only in the component they draw and the form
 * code or place they give it.
 */
import type { ReactNode } from 'react';
import { inpatientAdmissionsService } from '#areas/inpatient/services/inpatientAdmissionsService';
import { ObservationSheet } from '#areas/patients/shared/observation-sheet/ObservationSheet';
import { applySettings } from '#core/config/settings';
import { type Fields, listOf } from '#core/kit/answers';
import { sessionStore } from '#core/session/sessionStore';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import '../background';
import { ClinicalFormPanel } from './ClinicalFormPanel';
import { ContinuationSheetPanel } from './ContinuationSheetPanel';
import { CustomFormEntryRecorder } from './CustomFormEntryRecorder';
import { InvestigationResultsSheet } from './InvestigationResultsSheet';
import { PatientFormsPages } from './PatientFormsPages';

interface Stay {
  patientId: string;
  admissionId: string;
}

/** Signs in to the sample hospital and takes somebody who lies in a ward. */
async function somebodyInAWard(): Promise<Stay> {
  // The steps run in sequence: settings and session scope are set first, and the ward list is
  // requested only once the login has resolved.
  applySettings({});
  sessionStore.setSessionScope('nurse');
  await sessionStore.loginWithPassword({ emailOrUsername: 'nurse', password: 'Hospital1!' });
  const stays = listOf<Fields>(await inpatientAdmissionsService.getActive({ limit: 200 }));
  // An empty list gives undefined here. The error below then says so plainly, where String() would
  // otherwise turn missing values into the text "undefined" and pass it off as an id.
  const stay = stays.at(-1);
  if (!stay) throw new Error('The sample hospital has no inpatients.');
  // The stay's own _id serves as the admission id.
  return { patientId: String(stay.patientId), admissionId: String(stay._id) };
}

/**
 * The children are a function because the ids do not exist until the load is done; Loaded gets
 * that function and supplies the stay.
 */
function WithPatient({ children }: { children: (stay: Stay) => ReactNode }) {
  const stay = useLoaded({ load: somebodyInAWard });
  return (
    <main style={{ padding: 20 }}>
      <Loaded from={stay}>{children}</Loaded>
    </main>
  );
}

/**
 * Fills the required onClose. As nothing unmounts the recorder, closing it has no effect on the
 * example.
 */
const nothing = () => {};

/**
 * For an inpatient the admission doubles as the encounter, so the same id is passed under both
 * names.
 */
export const FormsExample = () => (
  <WithPatient>
    {stay => <PatientFormsPages {...stay} encounterId={stay.admissionId} encounterType="IPD" />}
  </WithPatient>
);

export const AdmissionExample = () => (
  <WithPatient>
    {({ patientId }) => (
      <CustomFormEntryRecorder
        formCode="CF_ADMISSION_ASSESSMENT"
        formName="Admission assessment"
        patientId={patientId}
        onClose={nothing}
      />
    )}
  </WithPatient>
);

export const BuiltInExample = () => (
  <WithPatient>{stay => <ClinicalFormPanel formCode="NURSING_ADMISSION" {...stay} />}</WithPatient>
);

/** The chart at the foot of the bed, as the patient's record draws it with these forms. */
export const ObservationsExample = () => (
  <WithPatient>{stay => <ObservationSheet formCode="RECORD_OF_LABOUR" {...stay} />}</WithPatient>
);

export const NotesExample = () => <WithPatient>{stay => <ContinuationSheetPanel {...stay} />}</WithPatient>;

export const ResultsExample = () => (
  <WithPatient>{stay => <InvestigationResultsSheet {...stay} />}</WithPatient>
);
