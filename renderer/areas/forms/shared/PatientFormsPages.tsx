/*
 * Gathers the forms and sheets of one patient behind four tabs and draws only the chosen page.
 * Changing the tab, or the form within the last page, first asks whether unsaved input may be
 * left, because the component being replaced is unmounted with its state. The last page loads the
 * facility's clinical forms, narrows them to those that suit the patient, and opens the chosen one
 * in a panel.
 */
import { Select, Text } from '@mantine/core';
import { useState } from 'react';
import { asText } from '#core/kit/answers';
import { ageOf } from '#core/kit/dates';
import { getCurrentUser, getFacilityId } from '#core/session/sessionStore';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { mayLeave } from '#ui/dialogs/unsaved';
import { PageCard } from '#ui/page/PageCard';
import { ViewTabs } from '#ui/page/ViewTabs';
import { clinicalFormsService } from '../services/clinicalFormsService';
import { ClinicalFormPanel, type ClinicalFormPanelProps } from './ClinicalFormPanel';
import { ContinuationSheetPanel } from './ContinuationSheetPanel';
import { InvestigationResultsSheet } from './InvestigationResultsSheet';
import { PatientFormsTab, type PatientFormsTabProps } from './PatientFormsTab';
import { isForPatient } from './PrintFormsMenu';

interface PatientFormsPagesProps extends PatientFormsTabProps {
  patientGender?: string;
  /**
   * Passed through untouched to the panel of the chosen clinical form.
   */
  observations?: ClinicalFormPanelProps['observations'];
}

const PAGES = [
  { value: 'own', label: 'Facility forms' },
  { value: 'notes', label: 'Continuation sheet' },
  { value: 'results', label: 'Investigation results' },
  { value: 'built-in', label: 'Clinical forms' },
] as const;
/**
 * Derived from the list, so a new tab widens the type by itself; it still needs its own branch in
 * the rendering below, or the tab would open on nothing.
 */
type Page = (typeof PAGES)[number]['value'];

/** Every form and sheet of one patient: a section of their record. */
export function PatientFormsPages(props: PatientFormsPagesProps) {
  const { patientId, admissionId, readOnly } = props;
  const [page, setPage] = useState<Page>('own');
  const user = getCurrentUser();
  // The two sheets need only these three values, while the first and last pages receive the full
  // props.
  const sheet = { patientId, admissionId, readOnly };
  const show = async (next: Page) => {
    // What is typed on a sheet goes with it.
    if (await mayLeave()) setPage(next);
  };
  return (
    <div className="fb-pages">
      <ViewTabs label="Forms and sheets" value={page} onChange={show} options={PAGES} />
      {page === 'own' && <PatientFormsTab {...props} />}
      {page === 'notes' && (
        <PageCard>
          <ContinuationSheetPanel {...sheet} currentUserId={user?.id} />
        </PageCard>
      )}
      {page === 'results' && (
        <PageCard>
          <InvestigationResultsSheet {...sheet} />
        </PageCard>
      )}
      {page === 'built-in' && <BuiltInForms {...props} userId={user?.id} />}
    </div>
  );
}

/** They have pages of their own. */
const SHEETS = ['CONTINUATION_SHEET', 'INVESTIGATION_RESULT_SHEET'];

/**
 * Two filters shape the choice: forms that have a tab of their own are taken out, then those that
 * do not suit the patient's gender and age. The age is worked out from the date of birth on the
 * patient record, not handed in.
 */
function BuiltInForms({
  patientId,
  patient,
  patientGender,
  admissionId,
  readOnly,
  observations,
  userId,
}: PatientFormsPagesProps & { userId?: string }) {
  // Null means that no form is chosen, and the hint text stands in place of the panel.
  const [code, setCode] = useState<string | null>(null);
  // The facility is part of the choice because the list of forms belongs to it, not to the
  // patient.
  const forms = useLoaded({
    remember: 'filed clinical forms',
    choice: [getFacilityId()],
    load: signal => clinicalFormsService.list({}, signal),
  });
  // Clearing the select arrives here as null and is guarded too, since it also removes the open
  // panel. Going from one form to another changes the panel's key, so no state of the first form
  // carries over into the second.
  const choose = async (next: string | null) => {
    if (await mayLeave()) setCode(next);
  };
  return (
    <PageCard>
      <Loaded
        from={forms}
        failed="Could not load the form list."
        empty="No clinical forms are switched on for this facility."
      >
        {all => (
          <Select
            label="Form"
            placeholder="Choose a form…"
            maw={420}
            mb="md"
            searchable
            value={code}
            onChange={choose}
            data={all
              .filter(({ formCode }) => !SHEETS.includes(formCode))
              .filter(({ formCode }) =>
                isForPatient(formCode, patientGender, ageOf(asText(patient?.dateOfBirth))),
              )
              .map(({ formCode, formName }) => ({ value: formCode, label: formName }))}
          />
        )}
      </Loaded>
      {code ? (
        <ClinicalFormPanel
          key={code}
          formCode={code}
          patientId={patientId}
          admissionId={admissionId}
          currentUserId={userId}
          readOnly={readOnly}
          observations={observations}
        />
      ) : (
        <Text size="sm" c="dimmed">
          The latest entry of a form opens here, to be read, amended, signed off and printed.
        </Text>
      )}
    </PageCard>
  );
}
