/*
 * Shows what is still open after a death was registered, as a list of steps marked loading, open
 * or done, many with a button that settles them. Some steps are read from the death itself; the
 * others come from look-ups of the stay, beds, newborn unit, emergency visit and patient record,
 * which need a patient id. Ending something on the server runs through one shared action that
 * afterwards reloads the four look-ups, so the list follows the server and not the click. Bay,
 * manner of death, next of kin and autopsy are handed to the caller's dialogs.
 */
import { Button } from '@mantine/core';
import { IconAlertTriangle, IconCircleCheckFilled, IconLoader } from '@tabler/icons-react';
import { placeOfStay } from '#areas/inpatient/services/whereabouts';
import { patientService } from '#areas/patients/services/patientService';
import { usePatientRecord } from '#areas/patients/services/usePatientRecord';
import { ageOf } from '#core/kit/dates';
import { apiErrorMessage } from '#core/kit/errors';
import { ActionErrors } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { PageCard } from '#ui/page/PageCard';
import type { DeceasedListRow, NextOfKin } from '../../services/death';
import { detailsOf, endHeld, stillHeld } from '../../services/deathFollowUps';
import { canEnterManner, isUnregistered } from '../../services/deathRules';
import { autopsyWish } from '../registration/registerDeath';
import { kinText, missingKin } from './openThings';

/** Some are in the newborn unit for months. */
const BABY_YEARS = 2;

/**
 * A step counts as open when problem is set, even to '', or when it has a button and is not
 * isDone. An empty problem thus shows the warning sign without a line of text.
 */
interface Step {
  what: string;
  /** Nobody knows yet. */
  isLoading?: boolean;
  /** Why it is still open. */
  problem?: string;
  /**
   * While busy the button shows that its own action runs; while waits it is disabled because some
   * action of the group is running.
   */
  button?: { label: string; busy?: boolean; waits?: boolean; onClick: () => void };
  /** The button only changes what is done. */
  isDone?: boolean;
}

/** A look-up that failed is open, too: nobody knows whether somebody else could have the bed. */
function stepOf<Held>(
  from: LoadedState<Held>,
  words: { unknown: string; done: string; open: (held: NonNullable<Held>) => Omit<Step, 'isLoading'> },
): Step {
  // Checked before loading and data, because cached data after a lost connection may name a bed
  // that is long free. Such a step offers another look instead of an answer.
  if (from.error || from.fromCache)
    return {
      what: words.unknown,
      problem: from.error ? apiErrorMessage(from.error, 'The server did not answer') : 'No connection',
      button: { label: 'Look again', busy: from.refreshing, onClick: () => void from.reload() },
    };
  // The words for done stand beside a loading sign until the answer is there.
  if (from.loading) return { what: words.done, isLoading: true };
  // An empty list holds nothing, yet [] is truthy, so arrays are judged by length: no beds means
  // done, one bed means open. For single records null or undefined means done.
  const isOpen = Array.isArray(from.data) ? from.data.length > 0 : Boolean(from.data);
  return isOpen ? words.open(from.data as NonNullable<Held>) : { what: words.done };
}

interface AfterRegistrationProps {
  death: DeceasedListRow;
  /** Whoever may only read sees what is open. */
  mayAct: boolean;
  /**
   * Left out, these three take their buttons away while the steps stay visible.
   */
  onChooseBay?: () => void;
  onComplete?: () => void;
  onOrderAutopsy?: () => void;
}

/** What a death leaves to do in the hospital, as the server tells it now; each can be finished here. */
export function AfterRegistration(props: AfterRegistrationProps) {
  const { death, mayAct, onChooseBay, onComplete, onOrderAutopsy } = props;
  const { patientId } = death;
  // A death without a patient id has nothing to look up: the requests are switched off here, and
  // their steps are left out of the list below.
  const when = patientId !== '';
  // Spread into each look-up, so that all four depend on the same patient and ask again when it
  // changes.
  const ask = { choice: [patientId], when };
  const stay = useLoaded({
    ...ask,
    load: signal => stillHeld.stay(patientId, signal),
    changes: ['admissions'],
  });
  const beds = useLoaded({
    ...ask,
    load: signal => stillHeld.beds(patientId, signal),
    changes: ['allocations', 'beds', 'admissions'],
  });
  // The narrower condition has to follow the spread to replace the one from ask. With the limit at
  // 2, a child aged 1 is looked up and one aged 2 is not.
  const unit = useLoaded({
    ...ask,
    // Nobody else lies there, and of an unknown age anybody may be a baby.
    when: when && (ageOf(death.dateOfBirth) ?? 0) < BABY_YEARS,
    load: signal => stillHeld.newbornUnit(patientId, signal),
    changes: ['nicu-admissions'],
  });
  const visit = useLoaded({
    ...ask,
    load: signal => stillHeld.emergencyVisit(patientId, signal),
    changes: ['emergency'],
  });
  const patient = usePatientRecord(patientId);
  const prompt = usePrompt();
  // Reloaded together after any one was ended, since ending one thing can settle another: beds,
  // for instance, also depend on admissions.
  const all = [stay, beds, unit, visit];
  // The label is not used by the call itself. It is passed so that running holds it, which is how
  // a button recognises its own action.
  const end = useAction((_what: string, act: () => Promise<unknown>) => act(), { done: false, reload: all });
  // Relationship and phone go along only when the registration has them, so a blank does not wipe
  // out what the patient record holds.
  const saveKin = useAction(
    (kin: NextOfKin) =>
      patientService.update(patientId, {
        emergencyContactName: kin.name,
        ...(kin.relation && { emergencyContactRelationship: kin.relation }),
        ...(kin.phone && { emergencyContactPhone: kin.phone }),
      }),
    { done: 'Next of kin saved in the patient record', reload: patient },
  );
  // Saving replaces the contact in the patient record, so both versions are shown first and
  // nothing is written without a yes. If the record could not be loaded, the question says so
  // instead of claiming that nobody is named.
  const compareKin = async (kin: NextOfKin) => {
    // The defaults cover a record that is not loaded as well as fields it lacks.
    const { emergencyContactName: name = '', emergencyContactRelationship: relation = '' } =
      patient.data ?? {};
    const known = kinText({ name, relation, phone: patient.data?.emergencyContactPhone ?? '' });
    const isMeant = await prompt.confirm({
      title: 'Save the next of kin in the patient record?',
      message: (
        <>
          The registration names <b>{kinText(kin)}</b>.<br />
          {patient.data ? (
            <>The patient record has {known ? <b>{known}</b> : 'nobody'}.</>
          ) : (
            'Whom the patient record has could not be loaded: they are replaced.'
          )}
        </>
      ),
      confirmLabel: 'Save in the patient record',
      cancelLabel: 'Leave the record as it is',
    });
    if (isMeant) await saveKin.run(kin);
  };
  // Builds the button for ending something, or none for readers. While "End the stay" runs, that
  // button shows busy and "Free the bed" is disabled. Labels must differ between steps, or two
  // buttons would show busy at once; hence "End the stay in the unit" for newborns.
  const button = (label: string, act: () => Promise<unknown>) =>
    mayAct
      ? {
          label,
          busy: end.running?.[0] === label,
          waits: end.busy,
          onClick: () => void end.run(label, act),
        }
      : undefined;

  const kin = missingKin(death, patient.data);
  // The wish for an autopsy is kept per patient; without a patient id the key 'nobody' takes its
  // place.
  const wish = autopsyWish(patientId || 'nobody').read();
  // A registration not yet sent leaves the server without a record to change, so choosing a bay,
  // completing the details and ordering an autopsy offer no button until it is through.
  const waits = isUnregistered(death);
  // Entries that do not apply are false or undefined and are filtered out before rendering. The
  // text in what is also the React key, so two steps shown together must not read the same.
  const steps: (Step | false | undefined)[] = [
    waits
      ? { what: 'The registration waits on this computer', problem: 'Sent once the connection is back' }
      : { what: ['Death registered', death.registrationNumber].filter(Boolean).join(', ') },
    death.isReleased
      ? death._isLocal
        ? { what: 'The release waits on this computer', problem: 'Sent once the connection is back' }
        : { what: 'The body has left the hospital' }
      : death.morgueBay
        ? waits
          ? { what: `${death.morgueBay} is not taken yet`, problem: 'Somebody else may still get it' }
          : {
              what: `${death.morgueBay} taken`,
              isDone: true,
              button: onChooseBay ? { label: 'Move body', onClick: onChooseBay } : undefined,
            }
        : {
            what: 'No morgue bay yet',
            problem: 'Nobody can tell where the body is',
            button: onChooseBay && !waits ? { label: 'Choose a bay', onClick: onChooseBay } : undefined,
          },
    canEnterManner(death) && {
      what: death.manner ? 'The manner of death is undetermined' : 'The manner of death is open',
      problem: death.manner ? undefined : 'The certificate would not name it',
      button: onComplete && !waits ? { label: 'Enter it', onClick: onComplete } : undefined,
    },
    death.nextOfKin.length === 0 &&
      !death.isReleased && {
        what: 'No next of kin recorded',
        problem: 'Nobody is named who takes the body',
        button: onComplete && !waits ? { label: 'Add next of kin', onClick: onComplete } : undefined,
      },
    ...(when
      ? [
          stepOf(stay, {
            unknown: 'Is there still a hospital stay?',
            done: 'Hospital stay ended',
            // The place of the stay serves as the problem text, telling where the person is still
            // listed.
            open: held => ({
              what: 'The hospital stay goes on',
              problem: placeOfStay(held),
              button: button('End the stay', () => endHeld.stay(patientId)),
            }),
          }),
          stepOf(beds, {
            unknown: 'Is there still a bed?',
            done: 'Bed free',
            // Joins several beds into one step: "12" and one with an empty number read "Bed 12,
            // without a number".
            open: held => ({
              what: `Bed ${held.map(bed => bed.bedNumber || 'without a number').join(', ')} is still theirs`,
              problem: 'Nobody else can have it',
              button: button('Free the bed', async () => {
                // One after the other: if one bed cannot be freed, the error ends the loop and the
                // beds after it are not tried.
                for (const bed of held) await endHeld.bed(bed);
              }),
            }),
          }),
          Boolean(unit.data || unit.error) &&
            stepOf(unit, {
              unknown: 'Still in the newborn unit?',
              done: 'Stay in the newborn unit ended',
              // Newborn unit and emergency visit get a step only when something was found or the
              // look-up failed. Most of the dead were in neither, and a line saying it ended would
              // be misleading.
              open: held => ({
                what: 'The stay in the newborn unit goes on',
                button: button('End the stay in the unit', () =>
                  endHeld.newbornUnit(held, patientId, detailsOf(death)),
                ),
              }),
            }),
          Boolean(visit.data || visit.error) &&
            stepOf(visit, {
              unknown: 'Is there still an emergency visit?',
              done: 'Emergency visit ended',
              open: held => ({
                what: 'The emergency visit is still open',
                button: button('End the visit', () => endHeld.emergencyVisit(held)),
              }),
            }),
          kin && {
            what: 'Next of kin not yet in the patient record',
            problem: kinText(kin),
            button: mayAct
              ? { label: 'Compare and save', busy: saveKin.busy, onClick: () => void compareKin(kin) }
              : undefined,
          },
        ]
      : []),
    wish &&
      !death.autopsy && {
        what: 'The autopsy that was asked for is not ordered yet',
        problem: wish.reason || (waits ? 'It can be once the registration is sent' : ''),
        button: onOrderAutopsy && !waits ? { label: 'Order autopsy', onClick: onOrderAutopsy } : undefined,
      },
  ];
  // Errors from ending something and from saving the next of kin appear together above the list.
  return (
    <PageCard title="After the registration">
      <ActionErrors of={[end, saveKin]} />
      <ul className="de-steps">
        {steps
          .filter(step => step !== false && step !== undefined)
          .map(({ what, isLoading, problem, isDone, button: next }) => (
            <li key={what} data-open={problem !== undefined || (next !== undefined && !isDone) || undefined}>
              {isLoading ? (
                <IconLoader size={18} aria-label="Loading" />
              ) : problem !== undefined || (next && !isDone) ? (
                <IconAlertTriangle size={18} aria-label="Open" />
              ) : (
                <IconCircleCheckFilled size={18} aria-label="Done" />
              )}
              <span>
                {what}
                {problem && <small>{problem}</small>}
              </span>
              {next && (
                <Button
                  size="compact-sm"
                  variant="default"
                  loading={next.busy}
                  disabled={next.waits}
                  onClick={next.onClick}
                >
                  {next.label}
                </Button>
              )}
            </li>
          ))}
      </ul>
    </PageCard>
  );
}
