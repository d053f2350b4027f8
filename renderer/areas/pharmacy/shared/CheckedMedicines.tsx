/*
 * Draws the state that useCheckedMedicines returns and keeps none of its own. Each medicine gets a
 * section with its line and its concerns, and a field for a reason if at least one concern counts
 * as a danger and the medicine was not given yet. Typed reasons go straight back into that state.
 * One status line below speaks for the whole list.
 */
import { Button, Text, TextInput } from '@mantine/core';
import { IconShieldCheck } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import { medicineFactsOf } from '#core/clinical/medicineFacts';
import { MedicineLine } from '#ui/clinical/MedicineLine';
import { NOT_CHECKED } from '../services/medicineChecks';
import { MedicineConcerns } from './MedicineConcerns';
import { type CheckedMedicinesState, isDanger } from './useCheckedMedicines';
import './checked-medicines.css';

interface CheckedMedicinesProps {
  of: CheckedMedicinesState;
  /** What is said once all was looked at. */
  checkedText?: ReactNode;
  /** It was given already: nobody is asked for a reason. */
  isGiven?: boolean;
}

/** Each medicine as the pharmacy reads it, under it what speaks against it, and what could not be checked. */
export function CheckedMedicines({ of, checkedText, isGiven = false }: CheckedMedicinesProps) {
  // Reasons are kept by medication name, the same name that keys the section. Until something is
  // typed there is no entry, and the empty string keeps the input controlled.
  const { medicines, isChecking, isChecked, checkAgain, typed, setReason } = of;
  // The status asks isChecking first, so a repeated check shows the waiting text whatever the last
  // one found. Only when nothing is running and the check is not complete does it turn yellow and
  // offer "Try again".
  return (
    <>
      {medicines.map(({ medicine, concerns }) => (
        <section key={medicine.medicationName} className="cm-medicine" aria-label={medicine.medicationName}>
          {isGiven && medicine.dosage === undefined ? (
            <strong>{medicineFactsOf(medicine).name}</strong>
          ) : (
            <MedicineLine of={medicineFactsOf(medicine)} />
          )}
          <MedicineConcerns of={concerns} />
          {!isGiven && concerns.some(isDanger) && (
            <TextInput
              label="Why it is given anyway"
              withAsterisk
              mt={6}
              value={typed[medicine.medicationName] ?? ''}
              onChange={event => setReason(medicine.medicationName, event.currentTarget.value)}
            />
          )}
        </section>
      ))}
      <Text role="status" size="sm" mb="md" c={isChecked || isChecking ? 'dimmed' : 'yellow.9'} fw={500}>
        {isChecking ? (
          'Checking allergies and interactions…'
        ) : isChecked ? (
          <>
            <IconShieldCheck size={14} aria-hidden="true" />{' '}
            {checkedText ?? 'Allergies and interactions checked'}
          </>
        ) : (
          <>
            {NOT_CHECKED}.{' '}
            <Button size="compact-xs" variant="light" onClick={checkAgain}>
              Try again
            </Button>
          </>
        )}
      </Text>
    </>
  );
}
