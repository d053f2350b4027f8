import { Button } from '@mantine/core';
import { useState } from 'react';
import { isCateringRequestsOn } from '#core/access/facilityRequests';
import { facilityNow } from '#core/display/facilityTime';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateTimeInput } from '#ui/inputs/DateTimeInput';
import type { PatientDiet } from '../services/cateringRecords';
import { cateringService } from '../services/cateringService';
import { CATERING_COLLECTIONS } from '../services/cateringWords';
import { fastForTheatre, fastInWords, fastsOn } from '../services/fasting';
import { dietKnownHere } from '../services/unsentDiets';
import '../meals.css';

/** What somebody eats and whether they fast: the record that ward, kitchen and theatre share. */
export const useDietOf = (patientId: string) =>
  useLoaded({
    choice: [patientId],
    when: patientId !== '' && isCateringRequestsOn(),
    load: signal => dietKnownHere(patientId, signal),
    changes: CATERING_COLLECTIONS,
  });

export const fastText = (diet: PatientDiet, theatreAt: string): string =>
  fastsOn(diet) ? fastInWords({ ...diet, theatreAt }, undefined, facilityNow().day) : 'No fast is recorded';

interface PatientFastProps {
  patientId: string;
  patientName: string;
  /** What they fast for. */
  operation: { id: string; at: string };
}

/** Whether the kitchen knows that somebody fasts for their operation, and the way to tell it. */
export function PatientFast({ patientId, patientName, operation }: PatientFastProps) {
  const diet = useDietOf(patientId);
  const [isOpen, setOpen] = useState(false);
  if (diet.waiting) return null;
  return (
    <div className="ml-fast">
      <Loaded from={diet} failed="Whether the patient fasts could not be loaded.">
        {known =>
          fastsOn(known) ? (
            <span>{fastText(known, operation.at)}. No meals come.</span>
          ) : (
            <>
              <b>No fast is recorded: the kitchen sends the next meal.</b>
              <Button size="xs" variant="default" onClick={() => setOpen(true)}>
                Record the fast
              </Button>
            </>
          )
        }
      </Loaded>
      {isOpen && diet.data && (
        <RecordFastDialog
          {...{ patientId, patientName, operation }}
          known={diet.data}
          reload={diet}
          onClose={() => setOpen(false)}
        />
      )}
    </div>
  );
}

interface RecordFastDialogProps extends PatientFastProps {
  known: PatientDiet;
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

function RecordFastDialog(props: RecordFastDialogProps) {
  const { patientId, patientName, operation, known, reload, onClose } = props;
  const draft = useDraft({
    first: { from: '' },
    check: ({ from }) => (from ? {} : { from: 'Since when, or from when?' }),
    save: ({ from }) =>
      cateringService.setDiet(
        patientId,
        fastForTheatre(known, { from: new Date(from).toISOString(), bookingId: operation.id }),
        `Diet and fasting for ${patientName}`,
        known,
      ),
    done: 'Fast recorded. The ward and the kitchen see it.',
    reload,
    onDone: onClose,
  });
  return (
    <FormDialog
      title="Fasting for theatre"
      sub={patientName}
      size={460}
      draft={draft}
      submit="Record the fast"
      onClose={onClose}
    >
      <DateTimeInput label="Fasting from" max="" withAsterisk {...draft.field('from')} />
      <p className="ml-quiet">
        Until a nurse restarts the diet after the operation. The kitchen sends no meals, and the tray label
        says <b>NO MEAL</b>.
      </p>
    </FormDialog>
  );
}
