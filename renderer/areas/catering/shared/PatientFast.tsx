/*
 * Shows whether a patient's fast holds until their operation and offers a form to record one if it
 * doesn't. The diet record and the kitchen's start are loaded separately: the first decides what
 * is said, the second whether the kitchen takes part and in which time zone times are written. A
 * record that is still unsent replaces each statement about meals with the request to phone. The
 * form builds the new fast on the loaded record and reloads that same record after saving, which
 * brings the panel up to date.
 */
import { Button } from '@mantine/core';
import { useState } from 'react';
import { isCateringRequestsOn } from '#core/access/facilityRequests';
import { facilityNow } from '#core/display/facilityTime';
import { serverNow } from '#core/http/serverTime';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { DateTimeInput } from '#ui/inputs/DateTimeInput';
import type { PatientDiet } from '../services/cateringRecords';
import { cateringService } from '../services/cateringService';
import { CATERING_COLLECTIONS } from '../services/cateringWords';
import { fastForTheatre, fastInWords, fastsOn, holdsUntil, pausesFast } from '../services/fasting';
import { dietKnownHere } from '../services/unsentDiets';
import { KitchenHears } from './KitchenHears';
import { isKitchenClosed, useKitchenStart } from './kitchen';
import { pausedFast, UNHEARD } from './pausedFast';
import '../meals.css';

/** What somebody eats and whether they fast: the record that ward, kitchen and theatre share. */
export const useDietOf = (patientId: string) =>
  useLoaded({
    choice: [patientId],
    when: patientId !== '' && isCateringRequestsOn(),
    // Goes through dietKnownHere and not straight to the service, so that a change still waiting
    // on this device is shown too, marked by isUnsent.
    load: signal => dietKnownHere(patientId, signal),
    changes: CATERING_COLLECTIONS,
  });

/** By the kitchen's clock, which is that of the ward. */
export const fastText = (diet: PatientDiet, theatreAt: string, zone?: string): string =>
  fastsOn(diet) ? fastInWords({ ...diet, theatreAt }, zone, facilityNow(zone).day) : 'No fast is recorded';

interface PatientFastProps {
  patientId: string;
  /**
   * Only for display: it heads the form and names the change when it is saved.
   */
  patientName: string;
  /** What they fast for. */
  operation: { id: string; at: string };
}

/** Whether the kitchen knows that somebody fasts for their operation, and the way to tell it. */
export function PatientFast({ patientId, patientName, operation }: PatientFastProps) {
  const diet = useDietOf(patientId);
  const { data: kitchen } = useKitchenStart();
  // Undefined until the kitchen's start has loaded, and when it names no zone.
  const zone = kitchen?.settings.timeZone;
  const [isOpen, setOpen] = useState(false);
  // Draws nothing while the diet is awaited, so no missing fast is reported too early. It has to
  // stay below the hooks, which must run on every render.
  if (diet.waiting) return null;
  if (isKitchenClosed(kitchen))
    return (
      <div className="ml-fast">
        <b>The kitchen does not work with Velto yet: phone it about this fast.</b>
      </div>
    );
  // Measured by the server's clock, so a wrong clock on this computer doesn't turn a coming fast
  // into a present one. With a fast from 22:00, at 20:00 meals still come until then; at 23:00
  // none come.
  const isAhead = ({ fastingFrom }: PatientDiet) => Date.parse(fastingFrom) > serverNow().getTime();
  return (
    <div className="ml-fast">
      <Loaded from={diet} failed="Whether the patient fasts could not be loaded.">
        {known =>
          holdsUntil(known, operation.at) ? (
            <span>
              {fastText(known, operation.at, zone)}.{' '}
              {known.isUnsent ? UNHEARD : isAhead(known) ? 'Meals come until then.' : 'No meals come.'}
            </span>
          ) : (
            <>
              <b>
                {fastText(known, '', zone)}
                {fastsOn(known) && ': this does not last until the operation'}
                {known.isUnsent
                  ? `. ${UNHEARD}`
                  : fastsOn(known)
                    ? ', and meals come before it.'
                    : ': the kitchen sends the next meal.'}
              </b>
              <Button size="xs" variant="default" onClick={() => setOpen(true)}>
                Record the fast
              </Button>
            </>
          )
        }
      </Loaded>
      {isOpen && diet.data && (
        <RecordFastDialog
          patientId={patientId}
          patientName={patientName}
          operation={operation}
          known={diet.data}
          reload={diet}
          onClose={() => setOpen(false)}
        />
      )}
    </div>
  );
}

interface RecordFastDialogProps extends PatientFastProps {
  /**
   * The record as loaded when the form is drawn; the new fast is derived from it, and it also
   * decides whether the present fast would end.
   */
  known: PatientDiet;
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

function RecordFastDialog(props: RecordFastDialogProps) {
  const { patientId, patientName, operation, known, reload, onClose } = props;
  const prompt = usePrompt();
  // The beginning starts empty, so somebody has to state it. The check matters for the save as
  // well: an empty text makes an invalid date, and toISOString throws on that.
  const draft = useDraft({
    first: { from: '' },
    check: ({ from }) => (from ? {} : { from: 'Since when, or from when?' }),
    // The known record is passed twice: as the base of the new fast, and to the service beside the
    // change.
    save: ({ from }) =>
      cateringService.setDiet(
        patientId,
        fastForTheatre(known, { from: new Date(from).toISOString(), bookingId: operation.id }),
        `Diet and fasting for ${patientName}`,
        known,
      ),
    // The second argument tells that the change still waits to be sent; the message then asks for
    // a phone call and doesn't say that the kitchen sees it.
    done: (_, waits) => `Fast recorded. ${waits ? UNHEARD : 'The ward and the kitchen see it.'}`,
    reload,
    onDone: onClose,
  });
  // The draft is wrapped so that a beginning which ends the present fast is confirmed first. If
  // pausesFast says no, the empty text lets the form submit directly. The promise about meals
  // stands inside KitchenHears, since it holds only with a connection.
  return (
    <FormDialog
      title="Fasting for theatre"
      sub={patientName}
      size={460}
      draft={pausedFast(draft, prompt, pausesFast(known, draft.values.from) ? draft.values.from : '')}
      submit="Record the fast"
      onClose={onClose}
    >
      <DateTimeInput label="Fasting from" max="" withAsterisk {...draft.field('from')} />
      <KitchenHears>
        <p className="ml-quiet">
          Until a nurse restarts the diet after the operation. The kitchen sends no meals, and the tray label
          says <b>NO MEAL</b>.
        </p>
      </KitchenHears>
    </FormDialog>
  );
}
