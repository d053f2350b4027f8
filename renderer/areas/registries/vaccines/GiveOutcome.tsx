/*
 * Tells the user what became of a batch of doses after it was sent. There are three cases: a
 * result for each dose, doses saved on this computer to be sent later, or an answer that says
 * nothing about single doses. The first lists each dose with its lot, stock and warnings, the last
 * asks the user to look at the plan before recording again. Doses whose dates were moved because
 * of the recorded ones are gathered below the list.
 */
import { Alert, Button } from '@mantine/core';
import { IconAlertTriangle, IconCheck, IconX } from '@tabler/icons-react';
import { Dialog } from '#ui/dialogs/Dialog';
import { useUnread } from '#ui/dialogs/useUnread';
import { formatShortDate } from '../services/doseStatus';
import type { PlannedDose } from '../services/plannedDose';
import { doses as doseCount } from './doseSources';
import type { Sent } from './GiveDosesDialog';
import { doseName, lotDiffers, stockText } from './giveRules';
import './vaccines.css';

/**
 * Sent is imported as a type alone, which leaves nothing at run time, so this component and the
 * dialog that shows it do not load each other in a circle.
 */
interface GiveOutcomeProps extends Sent {
  doses: readonly PlannedDose[];
  childName: string;
  onDone: () => void;
}

/** What has become of each dose, and of the vial it came from. */
export function GiveOutcome({ results, waits, shownLots, doses, childName, onDone }: GiveOutcomeProps) {
  // Without results this is empty, and so is moved below. The title still tests results itself,
  // because "none recorded" and "not known" are different messages.
  const done = results?.filter(({ ok }) => ok) ?? [];
  // The results carry ids alone, so names come from the doses that were on the screen. An id that
  // matches none of them still gets a line, as "A dose", and its error or warning is not lost.
  const nameOf = (id: string) => {
    const dose = doses.find(({ _id }) => _id === id);
    return dose ? doseName(dose) : 'A dose';
  };
  // Asked on each click of Done: if it answers true for that click, onDone is not called and the
  // dialog stays.
  const isUnread = useUnread();
  // Taken from the recorded doses alone. A result without rescheduled dates adds nothing to the
  // list, and with an empty list the box is left out.
  const moved = done.flatMap(({ result }) => result?.rescheduled ?? []);
  return (
    <Dialog
      title={
        results
          ? `${done.length} of ${doseCount(results.length)} recorded`
          : waits
            ? 'Saved offline'
            : 'Sent, without an answer for each dose'
      }
      sub={childName}
      size={640}
      onClose={onDone}
      foot={
        <Button onClick={event => isUnread(event) || onDone()} data-autofocus>
          Done
        </Button>
      }
    >
      {!results && !waits && (
        <p role="alert">
          The server did not say what has become of the doses. Look at the vaccine plan before you record them
          again.
        </p>
      )}
      {waits && (
        <p>
          You’re offline. The doses are saved on this computer and will be recorded, with stock, when the
          connection is back.
        </p>
      )}
      <ul className="gv-results">
        {results?.map(({ scheduleId, ok, error, result }) => (
          <li key={scheduleId} data-failed={ok ? undefined : true}>
            {ok ? <IconCheck size={16} aria-hidden /> : <IconX size={16} aria-hidden />}
            <div>
              <b>{nameOf(scheduleId)}</b>
              {ok ? (
                <p>
                  {[
                    'Given',
                    result?.lotNumber && `lot ${result.lotNumber}`,
                    result?.stock && stockText(result.stock),
                  ]
                    .filter(Boolean)
                    .join(' · ')}
                </p>
              ) : (
                <p role="alert">Not recorded. {[error].flat().join(' ')}</p>
              )}
              {[
                lotDiffers(shownLots.get(scheduleId), result?.lotNumber),
                result?.stockWarning,
                ...(result?.warnings ?? []),
              ]
                .filter(Boolean)
                .map(text => (
                  <p key={text} className="gv-warning" role="alert">
                    <IconAlertTriangle size={14} aria-hidden /> {text}
                  </p>
                ))}
            </div>
          </li>
        ))}
      </ul>
      {moved.length > 0 && (
        <Alert color="info">
          {moved.map(({ vaccineName = '', doseNumber = '', to }) => (
            <p key={`${vaccineName} ${doseNumber}`} className="gv-moved">
              {vaccineName} {doseNumber} moved to {formatShortDate(to?.slice(0, 10))} to keep the minimum gap.
            </p>
          ))}
        </Alert>
      )}
    </Dialog>
  );
}
