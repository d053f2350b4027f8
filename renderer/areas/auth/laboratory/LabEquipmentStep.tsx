/*
 * Lets a person choose equipment and tests for each department and hands the whole selection on.
 * The loaded offer decides which departments get a card, while the choices stay in this
 * component's state, in lists keyed by department name. A card reports a new list, `change` files
 * it under its department, and the footer buttons pass the result to the caller. While the set-up
 * runs, the cards and both buttons are disabled.
 */
import { Button, Group, Stack } from '@mantine/core';
import { useState } from 'react';
import { useLoaded } from '#ui/data/useLoaded';
import { Skeleton } from '#ui/feedback/Skeleton';
import { SetupStepper } from '../setup/SetupStepper';
import { AuthAlert, AuthFrame } from '../shared/AuthFrame';
import { DepartmentMenu } from './DepartmentMenu';
import { type LabEquipmentSelection, noSelection } from './labMenu';
import { loadLabOffer } from './labOffer';
import { LAB_IMAGES, LAB_SETUP_STEPS } from './labSteps';
import '../setup/setup.css';
import './laboratory.css';

interface LabEquipmentStepProps {
  /** What was chosen before. */
  initial?: LabEquipmentSelection;
  currency: string;
  /** The set-up is running. */
  loading: boolean;
  error: string;
  onNext: (selection: LabEquipmentSelection) => void;
  /**
   * Gets the selection as well, so the caller can pass it back as `initial`.
   */
  onBack: (selection: LabEquipmentSelection) => void;
}

/** What the laboratory has and does, department by department. */
export function LabEquipmentStep({
  initial = noSelection,
  currency,
  loading,
  error,
  onNext,
  onBack,
}: LabEquipmentStepProps) {
  // `initial` counts only at mount; a later change of the prop does not reach the state.
  const [selection, setSelection] = useState(initial);
  const offer = useLoaded({ load: loadLabOffer });
  // Empty as long as there is no offer, so no card is drawn then, and Complete setup stays
  // disabled.
  const departments = offer.data?.departments ?? [];
  const chosen = { ...selection, departments };

  /** Replaces what one list holds for one department. */
  const change = (list: 'selectedEquipment' | 'selectedTests' | 'addedTests', department: string) => {
    // Returns the handler for one list of one department. It builds on the previous state, so two
    // quick changes both survive, and it copies only what it touches: new tests for one department
    // leave the other departments and the other two lists as they were. The items are `unknown`
    // because the lists hold names or `CustomTest` objects, so the compiler does not check that
    // `list` fits the callback it is given to.
    return (items: unknown[]) =>
      setSelection(before => ({ ...before, [list]: { ...before[list], [department]: items } }));
  };

  return (
    <AuthFrame wide images={LAB_IMAGES}>
      <SetupStepper steps={LAB_SETUP_STEPS} at={2} />
      <h1 className="auth-title">Equipment and tests</h1>
      <p className="auth-text">Choose what each department has and offers. You can change it at any time.</p>
      {offer.loading && (
        <Stack gap="sm" aria-busy="true">
          {[1, 2, 3].map(card => (
            <Skeleton key={card} height={150} radius={12} />
          ))}
        </Stack>
      )}
      <fieldset disabled={loading}>
        {departments.map(({ name }) => (
          <DepartmentMenu
            key={name}
            name={name}
            currency={currency}
            equipment={offer.data?.equipment[name] ?? []}
            tests={offer.data?.tests[name] ?? []}
            chosenEquipment={selection.selectedEquipment[name] ?? []}
            chosenTests={selection.selectedTests[name] ?? []}
            addedTests={selection.addedTests[name] ?? []}
            onEquipment={change('selectedEquipment', name)}
            onTests={change('selectedTests', name)}
            onAddedTests={change('addedTests', name)}
          />
        ))}
      </fieldset>
      <div className="lab-foot">
        <AuthAlert kind="error">{error}</AuthAlert>
        <Group justify="flex-end" gap="xs" mt={error ? 'sm' : 0}>
          <Button size="md" variant="default" disabled={loading} onClick={() => onBack(chosen)}>
            Back
          </Button>
          <Button size="md" disabled={loading || !offer.data} onClick={() => onNext(chosen)}>
            {loading ? 'Setting up...' : 'Complete setup'}
          </Button>
        </Group>
      </div>
    </AuthFrame>
  );
}
