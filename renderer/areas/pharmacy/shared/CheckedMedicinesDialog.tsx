/*
 * Joins the patient, the allergies and the medicine check into one dialog. The patient is loaded
 * from id and name, the allergies are read for that patient and may be widened by the caller, and
 * the check runs on the result. The check decides whether the submit button works and collects the
 * reasons, which are passed to the caller's send function. What is stored is up to that function.
 */
import { Button } from '@mantine/core';
import type { ReactNode } from 'react';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { useWholePatient } from '#areas/patients/shared/useWholePatient';
import type { AllergyState } from '#core/clinical/allergyState';
import { ActionError } from '#ui/data/ActionError';
import { type ActionOptions, useAction } from '#ui/data/useAction';
import { Dialog } from '#ui/dialogs/Dialog';
import { PatientTitle } from '#ui/people/PatientBar';
import { allergiesChecked } from '../services/medicineChecks';
import { CheckedMedicines } from './CheckedMedicines';
import {
  type CheckOptions,
  type MedicineToCheck,
  type OverrideReasons,
  useCheckedMedicines,
} from './useCheckedMedicines';

/**
 * These three go unchanged to useAction, so the caller decides what is reloaded, said and done
 * after sending.
 */
interface CheckedMedicinesDialogProps extends Pick<ActionOptions<unknown>, 'reload' | 'done' | 'onDone'> {
  title: string;
  patientId: string;
  name: string;
  /** As the pharmacy will get them. */
  medicines: readonly MedicineToCheck[];
  /** Above the medicines: what will happen, or what was sent before. */
  notice?: ReactNode;
  submit: string;
  /** The word on the button that leaves all as it is. */
  keep?: string;
  options?: CheckOptions;
  /** Allergies that stand in no record yet. */
  withMore?: (known: AllergyState) => AllergyState;
  /**
   * Gets the allergies with the additions of withMore, so the text speaks of what was really
   * checked.
   */
  checkedText?: (allergies: AllergyState) => string;
  /**
   * The reasons are looked up by medication name, as ContinueMedicine does.
   */
  send: (reasons: OverrideReasons) => Promise<unknown>;
  onClose: () => void;
}

/** Looks at medicines before they are ordered, continued or refilled, and asks why where something speaks against them. */
export function CheckedMedicinesDialog(props: CheckedMedicinesDialogProps) {
  const { title, patientId, name, medicines, notice, submit, keep = 'Cancel', send, onClose } = props;
  const { options, withMore = known => known, checkedText = allergiesChecked, reload, done, onDone } = props;
  const patient = useWholePatient({ _id: patientId, name });
  const known = usePatientAllergies(patient);
  // Two sets are in use from here on: the title shows the recorded allergies, while the check and
  // its closing text use the widened set.
  const allergies = withMore(known.allergies);
  const checked = useCheckedMedicines(patientId, medicines, allergies, options);
  const { isDangerous, reasons, mayGoOn } = checked;
  const sending = useAction(() => send(reasons), { reload, done, onDone });
  // mayGoOn is asked twice, to disable the button and again in onSubmit, so a submit that does not
  // come from the button sends nothing either. One reason that is not empty is enough to mark the
  // dialog as unsaved.
  return (
    <Dialog
      title={<PatientTitle title={title} patient={patient} allergies={known.allergies} />}
      size={620}
      busy={sending.busy}
      unsaved={Object.values(reasons).some(Boolean)}
      onClose={onClose}
      onSubmit={() => mayGoOn && void sending.run()}
      foot={leave => (
        <>
          <Button variant="default" onClick={leave} disabled={sending.busy}>
            {keep}
          </Button>
          <Button
            type="submit"
            color={isDangerous ? 'red' : undefined}
            loading={sending.busy}
            disabled={!mayGoOn}
          >
            {submit}
          </Button>
        </>
      )}
    >
      <ActionError of={sending} />
      {notice}
      <CheckedMedicines of={checked} checkedText={checkedText(allergies)} />
    </Dialog>
  );
}
