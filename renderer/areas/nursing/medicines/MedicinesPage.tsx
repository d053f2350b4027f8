/*
 * Switches between the nurse's own round and the list of all patients, and carries a patient
 * picked in the list over to the round. Only one of the two is mounted at a time, so the round
 * starts afresh with the patient held here whenever it is shown again.
 */
import { useState } from 'react';
import { idOf } from '#core/kit/answers';
import { mayLeave } from '#ui/dialogs/unsaved';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { ScreenProps } from '#ui/shell/screen';
import type { Views } from '#ui/shell/views';
import { MedicineRound } from './MedicineRound';
import { NurseMedicationList } from './NurseMedicationList';

export interface MedicinesPageProps extends ScreenProps {
  initialOptions?: Partial<Views['medications']> | null;
}

const OPTIONS = [
  { value: 'round', label: 'My round' },
  { value: 'all', label: 'All patients' },
] as const;

/** Giving medicines, and finding out who gets which. */
export function MedicinesPage({ user, initialOptions }: MedicinesPageProps) {
  const [view, setView] = useState<'round' | 'all'>('round');
  const [patientId, setPatientId] = useState(initialOptions?.patientId);
  // Leaving the round unmounts it with whatever was typed for a dose, so the view changes only if
  // the nurse agrees.
  const show = async (next: 'round' | 'all') => {
    if (await mayLeave()) setView(next);
  };
  return (
    <>
      <PageHeader title="Medications">
        <ViewTabs label="Medications" value={view} onChange={show} options={OPTIONS} />
      </PageHeader>
      {view === 'round' ? (
        <MedicineRound user={user} patientId={patientId} onAll={() => show('all')} />
      ) : (
        <NurseMedicationList
          userId={idOf(user)}
          onOpen={id => {
            // The round reads its patient only when it mounts, so both are set together.
            setPatientId(id);
            setView('round');
          }}
        />
      )}
    </>
  );
}
