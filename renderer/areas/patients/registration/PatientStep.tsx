/*
 * Puts together the patient step: begun registrations, the two tabs, possible duplicates and the
 * question about the place of birth, driven by one `registration` object from the caller. Both
 * tabs edit the same form, so details typed for a search are still there for a new patient. While
 * there are duplicates, their panel takes the place of the new patient's fields.
 */
import { Alert } from '@mantine/core';
import { ActionError } from '#ui/data/ActionError';
import { BegunForms } from '#ui/dialogs/BegunForms';
import { ConfirmModal } from '#ui/dialogs/ConfirmModal';
import { ViewTabs } from '#ui/page/ViewTabs';
import { researchQuestion } from '../shared/researchQuestion';
import { DuplicatePanel } from './DuplicatePanel';
import { ExistingPatientTab } from './ExistingPatientTab';
import { PatientFields } from './PatientFields';
import {
  BEGUN_REGISTRATION,
  type BegunRegistration,
  type PatientTab,
  type Registration,
} from './useRegistration';

const TABS: { value: PatientTab; label: string }[] = [
  { value: 'existing', label: 'Existing patient' },
  { value: 'new', label: 'New Patient' },
];

/**
 * Trimming removes the gap left by a missing name: an empty first name with 'Kila' gives 'Kila'.
 * With both empty the phrase is used, worded to follow 'registering'.
 */
const nameOf = ({ form: { firstName, lastName } }: BegunRegistration): string =>
  `${firstName} ${lastName}`.trim() || 'a patient without a name yet';

/**
 * Begun registrations cannot be resumed once this one is touched or busy, which keeps them from
 * replacing what was just entered.
 */
export function PatientStep({ registration }: { registration: Registration }) {
  // `save` and `add` keep separate errors. The one at the top follows the tab; on the new tab
  // `add` is run from the duplicate panel, so its error is drawn beside that panel, and the tab
  // check there avoids showing it twice on the other tab.
  const { tab, form, change, duplicates, save, add, busy } = registration;
  // Undefined when nobody provides the question, and then the form has no such part. The capital
  // letter matters: JSX would take a lowercase name for an HTML element.
  const Question = researchQuestion.useProvided()?.Question;
  return (
    <>
      {registration.closed && (
        <Alert color="warning" mb="md">
          {registration.closed}
        </Alert>
      )}
      <BegunForms<BegunRegistration>
        kind={BEGUN_REGISTRATION}
        doing={begun => `registering ${nameOf(begun)}`}
        disabled={registration.isTouched || busy}
        onGoOn={registration.goOn}
      />
      <ViewTabs label="Which patient" value={tab} onChange={registration.setTab} options={TABS} />
      <div className="reg-tab">
        <ActionError of={tab === 'new' ? save : add} />
        {duplicates.length > 0 && (
          <>
            {tab === 'new' && <ActionError of={add} />}
            <DuplicatePanel
              candidates={duplicates}
              busy={busy}
              onUse={patient => add.run(patient)}
              onCreateAnyway={registration.createAnyway}
              onBack={registration.backToForm}
            />
          </>
        )}
        {tab === 'existing' && (
          <ExistingPatientTab
            form={form}
            onForm={change}
            chosen={registration.chosen}
            onChoose={registration.setChosen}
          />
        )}
        {tab === 'new' && duplicates.length === 0 && (
          <PatientFields
            form={form}
            onForm={change}
            problem={registration.problem}
            photo={registration.photo}
            onPhoto={registration.setPhoto}
          >
            {Question && <Question value={registration.contact} onChange={registration.setContact} />}
          </PatientFields>
        )}
      </div>
      {registration.asksBirth && (
        <ConfirmModal
          title="Was the patient born in this facility?"
          message="There is no birth record of this patient here. Confirm only if the birth took place in this facility."
          confirmLabel="Yes, born here"
          cancelLabel="Back to the form"
          onConfirm={() => registration.answerBirth(true)}
          onCancel={() => registration.answerBirth(false)}
        />
      )}
    </>
  );
}
