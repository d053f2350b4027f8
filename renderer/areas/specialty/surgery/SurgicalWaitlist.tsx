/*
 * Shows each operation a patient waits for and carries out its next steps. An entry and its
 * theatre booking are separate records joined by theatreBookingId, so most steps touch both, and
 * the order decides what is left behind when one call fails. Steps only reports a click: it opens
 * a form inside the row or raises a question in a modal, and the work then runs through one of two
 * actions that share reload and onChanged. Rows are drawn from the live theatre statuses, but
 * DateRow reads the booking afresh before it saves.
 */
import { Button } from '@mantine/core';
import { useRef, useState } from 'react';
import { useRosterZone } from '#areas/staff/services/useRosterClock';
import {
  operatingTheatresService,
  type TheatreBooking,
} from '#areas/theatre/services/operatingTheatresService';
import { OperationName } from '#areas/theatre/shared/Operation';
import { usePermissions } from '#core/access/accessControl';
import { isFeatureVisible } from '#core/access/features';
import { formatDay, today } from '#core/kit/dates';
import { apiErrorMessage } from '#core/kit/errors';
import { Tag } from '#ui/badges/Tag';
import { ActionError, ActionErrors } from '#ui/data/ActionError';
import { READING_TIME } from '#ui/data/tellDone';
import { useAction } from '#ui/data/useAction';
import { ConfirmModal } from '#ui/dialogs/ConfirmModal';
import { LEAVES_FORM } from '#ui/dialogs/innerForm';
import { mayLeave, useUnsaved } from '#ui/dialogs/unsaved';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { Toast } from '#ui/feedback/Toast';
import { DateInput } from '#ui/inputs/DateInput';
import { holdsRefusedEntry } from '#ui/inputs/typedEntry';
import { PageCard } from '#ui/page/PageCard';
import { type PatientLike, patientName } from '#ui/people/patientFacts';
import { SteadyList } from '#ui/table/SteadyList';
import { WAITLIST_STATUSES } from '../boards/boardWords';
import { TheatreRequestChip } from '../shared/TheatreRequestChip';
import { TheatreSlotRequestForm } from '../shared/TheatreSlotRequestForm';
import { bookAndLink, bookingNow, linkOrWithdraw, WITHDRAWALS, withdrawFor } from '../shared/theatreRequests';
import {
  isLiveBooking,
  isStillAhead,
  liveStatusOf,
  maySeekSlot,
  THEATRE_CHIP_STATUS_STYLES,
  THEATRE_SCHEDULED_STATUSES,
  type TheatreBookingLiveStatus,
} from '../shared/theatreSlot';
import { type LiveStatuses, useTheatreBookingStatuses } from '../shared/useTheatreBookingStatuses';
import { STILL_POSTPONED, useTheatreSlotRequest } from '../shared/useTheatreSlotRequest';
import { SurgeryReadinessCell } from './statusCells';
import { SURGERY_URGENCIES } from './surgeryWords';
import {
  isOnList,
  isPastTarget,
  procedureInBrackets,
  procedureText,
  type SurgicalWaitlistEntry,
  waitedText,
} from './waitlistRecords';
import './surgery.css';

interface SurgicalWaitlistProps {
  /**
   * patientId is demanded on top of PatientLike because slot requests and emergency bookings are
   * both made with it.
   */
  patient: PatientLike & { patientId: string };
  entries: readonly SurgicalWaitlistEntry[];
  /** Days within which each urgency should be operated on. */
  targets: Readonly<Record<string, number>>;
  canEdit: boolean;
  /** A clinic that plans and notes its operations itself, beside the theatre. */
  ownDates?: boolean;
  defaultDurationMinutes?: number;
  /**
   * Patches sent from here carry theatreBookingId, clearTheatreBooking, or a status with its
   * scheduledFor, doneOn or removedReason. It must reject on failure, since the steps rely on that
   * to stop.
   */
  update: (entryId: string, patch: object) => Promise<unknown>;
  reload: readonly { reload: () => Promise<void> }[];
  onChanged: () => void;
  empty: string;
}

/**
 * One form at a time for the whole list; entryId says under which row it appears.
 */
interface Opened {
  what: 'slot' | 'schedule' | 'done';
  entryId: string;
  /** What the theatre was asked for before. */
  former?: TheatreBooking;
}
/**
 * Holds the entry itself and not its id, so the question keeps to what was clicked even if the
 * list reloads meanwhile.
 */
type Asked = { what: 'cancel' | 'edit' | 'emergency' | 'remove'; entry: SurgicalWaitlistEntry };

/** The operations for which one patient waits, each with what the theatre makes of it and its next step. */
export function SurgicalWaitlist(props: SurgicalWaitlistProps) {
  const { patient, entries, targets, canEdit, ownDates = false, update, reload, onChanged } = props;
  // Offered as the length in the slot form, but used as it stands for an emergency, where nobody
  // is asked for one.
  const { defaultDurationMinutes = 90 } = props;
  const [opened, setOpened] = useState<Opened>();
  const [asked, setAsked] = useState<Asked>();
  // Entries without a booking drop out, so "b1", none and "b2" give "b1,b2". A joined text
  // compares by content, whereas a new array would differ on every render.
  const live = useTheatreBookingStatuses(
    entries.flatMap(({ theatreBookingId }) => theatreBookingId || []).join(','),
  );
  const link = (entryId: string, theatreBookingId: string) => update(entryId, { theatreBookingId });
  const options = {
    reload,
    onFailed: (error: unknown) => Toast.error(apiErrorMessage(error)),
  };
  // Runs whatever work it is given. The success message travels as the second argument and comes
  // back as the result, which is how "done" can show a different text for each step.
  const act = useAction(
    async (work: () => Promise<unknown>, done: string) => {
      await work();
      return done;
    },
    { ...options, done: text => text, onDone: onChanged },
  );
  // Has its own action because its message depends on the outcome: with a theatre named it reads
  // "Theatre slot requested in Theatre 2", otherwise that the coordinator will assign one.
  const slot = useTheatreSlotRequest({
    ...options,
    patientId: patient.patientId,
    link,
    done: ({ theatreName }) =>
      `Theatre slot requested${theatreName ? ` in ${theatreName}` : ' — the coordinator will assign a theatre'} — pending the OT coordinator.`,
    onDone: () => {
      setOpened(undefined);
      onChanged();
    },
  });
  // Either action disables the step buttons of every row, so a second step cannot be started from
  // them while one is still running.
  const busy = act.busy || slot.busy;
  // Opening a form replaces the one that may be open in another row, hence the question about
  // unsaved input first.
  const open = async (next: Opened) => {
    if (await mayLeave()) setOpened(next);
  };
  const name = patientName(patient);

  // Withdraws in theatre first and clears the link second. The other way round, a failed
  // withdrawal would leave a request in theatre that no entry points to. The old booking is
  // returned so that an edit can start from it.
  const withdraw = async (entry: SurgicalWaitlistEntry) => {
    const booking = await withdrawFor(entry._id, entry.theatreBookingId, WITHDRAWALS.withdrawn);
    await update(entry._id, { clearTheatreBooking: true });
    return booking;
  };
  // Carries the withdrawn booking from the edit step to answer. State would not do, because answer
  // goes on in the same closure and would still see the old value.
  const former = useRef<TheatreBooking>(undefined);
  // Keyed by the same words as Asked, so answer can look up the step directly. Each one resolves
  // to whether it worked, and only remove makes use of the reason.
  const answers = {
    cancel: (entry: SurgicalWaitlistEntry) => act.run(() => withdraw(entry), 'Theatre request withdrawn.'),
    edit: (entry: SurgicalWaitlistEntry) =>
      act.run(async () => {
        former.current = await withdraw(entry);
      }, 'Request withdrawn — send a corrected one.'),
    emergency: (entry: SurgicalWaitlistEntry) =>
      act.run(async () => {
        // False does not undo the booking: the step still ends with its success message, and the
        // warning comes on top of it.
        const isReplaced = await bookAndLink(
          entry,
          { emergency: true },
          async () => {
            // Consent and notes are left out altogether when there is nothing to say, so a missing
            // consent is not sent as false. Spreading an undefined or empty value adds no field.
            const { booking } = await operatingTheatresService.emergencyBook({
              patientId: patient.patientId,
              procedureNameSnapshot: procedureText(entry),
              durationMinutes: defaultDurationMinutes,
              ...(entry.readiness?.consent && { consentObtained: true }),
              ...(entry.indication && { notes: entry.indication }),
            });
            return booking?._id ?? '';
          },
          linkOrWithdraw(link),
        );
        if (!isReplaced) Toast.warning(STILL_POSTPONED, READING_TIME);
      }, 'Emergency case sent to theatre — it is on the live board now.'),
    remove: (entry: SurgicalWaitlistEntry, removedReason = '') =>
      act.run(async () => {
        // Off the list and still planned in theatre, somebody would be sent for.
        await withdrawFor(entry._id, entry.theatreBookingId, WITHDRAWALS.withdrawn);
        await update(entry._id, { status: 'removed', removedReason });
      }, 'Removed from the waiting list.'),
  };
  const answer = async (reason?: string) => {
    // After a failure the question stays open with its entry, ready for another try.
    if (!asked || !(await answers[asked.what](asked.entry, reason))) return;
    setAsked(undefined);
    // An edit goes straight on to the slot form in the same row, handing it the booking just
    // withdrawn. After any other answer, whichever form was open closes.
    setOpened(
      asked.what === 'edit' ? { what: 'slot', entryId: asked.entry._id, former: former.current } : undefined,
    );
  };

  // The count covers only entries still on the list, while the rows show all of them. Of five
  // entries with two off the list, the title counts 3 and those two are marked with data-off and
  // get no steps.
  return (
    <PageCard title="Waiting list" count={entries.filter(isOnList).length} flush>
      <ActionErrors of={[act, slot]} />
      {entries.length === 0 && <p className="sw-none">{props.empty}</p>}
      <SteadyList className="sw" aria-label="Waiting list">
        {entries.map(entry => (
          <li key={entry._id} data-off={!isOnList(entry) || undefined}>
            <Procedure of={entry} isLate={isPastTarget(entry, targets)} />
            <State of={entry} live={live.get(entry.theatreBookingId)} />
            {canEdit && isOnList(entry) && (
              <Steps
                of={entry}
                live={live}
                ownDates={ownDates}
                busy={busy}
                onOpen={what => void open({ what, entryId: entry._id })}
                onAsk={what => setAsked({ what, entry })}
              />
            )}
            {opened?.entryId === entry._id &&
              (opened.what === 'slot' ? (
                <div className="sw-open">
                  <TheatreSlotRequestForm
                    title={`Request a theatre slot — ${procedureText(entry)}`}
                    busy={busy}
                    defaultDurationMinutes={defaultDurationMinutes}
                    former={opened.former}
                    onCancel={() => setOpened(undefined)}
                    onSubmit={request =>
                      void slot.run({ ...entry, procedure: procedureText(entry) }, request)
                    }
                  />
                </div>
              ) : (
                <DateRow
                  key={opened.what}
                  what={opened.what}
                  entry={entry}
                  busy={busy}
                  onClose={() => setOpened(undefined)}
                  onSave={(patch, done, withdraws) =>
                    act.run(async () => {
                      // Comes before the entry is marked, so a failed withdrawal leaves it
                      // unmarked. The link is kept here, unlike in withdraw, and State hides the
                      // chip of a cancelled booking once the entry is done.
                      if (withdraws) await withdrawFor(entry._id, entry.theatreBookingId, WITHDRAWALS.done);
                      await update(entry._id, patch);
                    }, done)
                  }
                />
              ))}
          </li>
        ))}
      </SteadyList>
      {asked && (
        <Question
          of={asked}
          patient={name}
          live={live.get(asked.entry.theatreBookingId)}
          onConfirm={answer}
          onCancel={() => setAsked(undefined)}
        />
      )}
    </PageCard>
  );
}

/**
 * Facts that are missing become empty or false and are filtered out before joining, so no stray
 * dots appear. The waiting time is dropped once the entry is off the list.
 */
function Procedure({ of: entry, isLate }: { of: SurgicalWaitlistEntry; isLate: boolean }) {
  return (
    <div>
      <b>
        <OperationName of={procedureText(entry)} />
      </b>{' '}
      <SURGERY_URGENCIES.Badge of={entry.urgency} /> {isLate && <Tag color="critical">Overdue</Tag>}
      <small>
        {[
          `added ${formatDay(entry.addedOn)}`,
          isOnList(entry) && waitedText(entry),
          entry.indication,
          entry.decidedByName && `decided by ${entry.decidedByName}`,
        ]
          .filter(Boolean)
          .join(' · ')}
      </small>
    </div>
  );
}

interface StateProps {
  of: SurgicalWaitlistEntry;
  live?: TheatreBookingLiveStatus;
}

/** Once the theatre has the operation, its word counts, and not what the clinic has noted. */
function State({ of: entry, live }: StateProps) {
  // The check also narrows live, which is why live.day can be read further down without testing
  // live again.
  const isPlanned = live !== undefined && THEATRE_SCHEDULED_STATUSES.includes(live.status);
  // The clinic's own day gives way to the theatre's. If the entry says 5 January and the theatre
  // has scheduled it for 7 January, only the 7th is shown.
  const day = entry.status === 'scheduled' && !isPlanned ? entry.scheduledFor : '';
  return (
    <div>
      {!isPlanned && <span>{WAITLIST_STATUSES.label(entry.status)} </span>}
      {day && `${formatDay(day)} `}
      {entry.doneOn && `${formatDay(entry.doneOn)} `}
      {/* Of a request that was taken back nobody needs to hear once the operation is done. */}
      {entry.theatreBookingId && !(entry.status === 'done' && live?.status === 'cancelled') && (
        <TheatreRequestChip ot={live} showTheatre />
      )}
      {isPlanned && live.day && <b className="sw-day"> {formatDay(live.day)}</b>}
      {entry.removedReason && <small>{entry.removedReason}</small>}
      {isOnList(entry) && entry.readiness && <SurgeryReadinessCell entry={entry} />}
    </div>
  );
}

interface StepsProps {
  of: SurgicalWaitlistEntry;
  live: LiveStatuses;
  ownDates: boolean;
  busy: boolean;
  onOpen: (what: Opened['what']) => void;
  onAsk: (what: Asked['what']) => void;
}

/**
 * Two things decide which buttons appear: whether the clinic keeps its own dates, and how far the
 * theatre has got. Scheduling and marking done belong to clinics with their own dates, whereas
 * editing, cancelling and emergencies are offered only to the others. Requesting a theatre is open
 * to both.
 */
function Steps({ of: entry, live, ownDates, busy, onOpen, onAsk }: StepsProps) {
  const status = live.get(entry.theatreBookingId);
  // Needed only for the emergency button, which books at once without the coordinator.
  const mayBook = usePermissions().has('procedure', 'update');
  // Editing and cancelling are offered only in these two states; after that the row has no button
  // for either.
  const isAsked = status !== undefined && ['requested', 'under_review'].includes(status.status);
  // Removing begins by withdrawing the booking, so it is not offered while the operation is under
  // way.
  const isRunning = status?.status === 'in_progress';
  // Spread first on each button, so a variant or colour written after it wins.
  const button = { size: 'compact-sm', variant: 'subtle', disabled: busy } as const;
  return (
    <div className="sw-steps">
      {ownDates && (
        <Button {...button} onClick={() => onOpen('schedule')}>
          {entry.status === 'scheduled' ? 'Reschedule' : 'Schedule'}
        </Button>
      )}
      {isFeatureVisible('operating_theatres') && maySeekSlot(entry.theatreBookingId, status) && (
        <>
          <Button {...button} variant="light" onClick={() => onOpen('slot')}>
            Request theatre
          </Button>
          {!ownDates && mayBook && (
            <Button {...button} color="red" onClick={() => onAsk('emergency')}>
              Send straight to theatre
            </Button>
          )}
        </>
      )}
      {!ownDates && isAsked && (
        <>
          <Button {...button} onClick={() => onAsk('edit')}>
            Edit request
          </Button>
          <Button {...button} onClick={() => onAsk('cancel')}>
            Cancel request
          </Button>
        </>
      )}
      {ownDates && (
        <Button {...button} onClick={() => onOpen('done')}>
          Mark done
        </Button>
      )}
      {!isRunning && (
        <Button {...button} color="gray" onClick={() => onAsk('remove')}>
          Remove
        </Button>
      )}
    </div>
  );
}

/** "scheduled for 5 Jan 2027 in Theatre 2" */
const theatreText = ({ status, day, theatreName }: TheatreBookingLiveStatus) =>
  [
    THEATRE_CHIP_STATUS_STYLES[status]?.label ?? status,
    day && `for ${formatDay(day)}`,
    theatreName && `in ${theatreName}`,
  ]
    .filter(Boolean)
    .join(' ');

interface DateRowProps {
  what: 'schedule' | 'done';
  entry: SurgicalWaitlistEntry;
  busy: boolean;
  /** `withdraws` takes the operation out of the theatre's plan first. */
  onSave: (patch: object, done: string, withdraws?: boolean) => Promise<boolean>;
  onClose: () => void;
}

/** The day that the clinic notes itself; where the theatre says otherwise, it is asked first. */
function DateRow({ what, entry, busy: isSaving, onSave, onClose }: DateRowProps) {
  const zone = useRosterZone();
  // Keeps the day of a timestamp: "2027-01-05T08:00" becomes "2027-01-05", and an empty text stays
  // empty. With the year in front, days can be compared as plain text, and an empty one always
  // counts as past.
  const planned = entry.scheduledFor.slice(0, 10);
  // A day that is over is nobody's plan any more.
  const [first] = useState(what === 'done' ? today() : planned >= today() ? planned : '');
  // The starting day is held in state too, so it stays fixed while the row is open and a reload of
  // the entry does not pass for an edit. Changing between scheduling and marking done mounts the
  // row anew through its key and works out a new one.
  const [day, setDay] = useState(first);
  const prompt = usePrompt();
  const isDone = what === 'done';
  // The row may not know of the booking yet, or not of its newest state: nobody is sent for who has been operated on.
  const look = useAction(
    async () => {
      // Without a linked booking there is nothing to read, and the save follows without a
      // question.
      const booking = entry.theatreBookingId ? await bookingNow(entry.theatreBookingId) : undefined;
      return booking && liveStatusOf(booking, zone);
    },
    {
      done: false,
      // The only way to a save, so a failed read ends the attempt and leaves the row open.
      onDone: live => void save(live),
      failed: 'What the theatre has planned could not be read. Nothing was saved.',
    },
  );
  const busy = isSaving || look.busy;
  // A changed day stops counting as unsaved while the read or the save is running.
  const guard = useUnsaved(day !== first && !busy);
  const save = async (live?: TheatreBookingLiveStatus) => {
    // Only marking as done can withdraw, and only while the theatre still has the operation ahead.
    // Noting another day leaves the theatre's plan untouched, as the question below says.
    const withdraws = isDone && live !== undefined && isStillAhead(live);
    if (live && isLiveBooking(live.status)) {
      const isSure = await prompt.confirm({
        title: isDone ? 'Mark as operated?' : 'Note another day than the theatre?',
        message: `The theatre has ${procedureText(entry)} as ${theatreText(live)}${
          withdraws ? ': that is withdrawn first.' : '. What you note here changes nothing there.'
        }`,
        confirmLabel: isDone ? 'Mark done' : 'Save this day',
      });
      // Declining keeps the row open with the chosen day still in it.
      if (!isSure) return;
    }
    const saved = isDone
      ? await onSave({ status: 'done', doneOn: day }, 'Marked as operated.', withdraws)
      : await onSave({ status: 'scheduled', scheduledFor: day }, 'Scheduled.');
    // A failed save keeps the row and its day, so it can be sent again.
    if (saved) onClose();
  };
  return (
    <form
      className="sw-open"
      aria-label={isDone ? 'Mark as operated' : 'Schedule the operation'}
      noValidate
      onSubmit={event => {
        // Stops the browser from submitting the form itself. From here only the look at the
        // theatre is started; save follows once that has answered.
        event.preventDefault();
        if (!busy && day && !holdsRefusedEntry(event.currentTarget)) void look.run();
      }}
    >
      <ActionError of={look} />
      <div className="sw-date">
        <DateInput
          label={isDone ? 'Operated on' : 'Operation date'}
          aria-label="Waitlist date"
          {...(isDone ? {} : { min: today(), max: '' })}
          value={day}
          onChange={event => setDay(event.target.value)}
        />
        <Button type="submit" disabled={busy || !day}>
          Save
        </Button>
        <Button {...LEAVES_FORM} variant="default" disabled={busy} onClick={() => guard.leave(onClose)}>
          Cancel
        </Button>
      </div>
    </form>
  );
}

interface QuestionProps {
  of: Asked;
  patient: string;
  live?: TheatreBookingLiveStatus;
  onConfirm: (reason?: string) => Promise<void>;
  onCancel: () => void;
}

/**
 * Supplies only the wording; what a confirmation does is settled in answers. A reason is asked
 * for, and required, only when removing.
 */
function Question({ of: { what, entry }, patient, live, onConfirm, onCancel }: QuestionProps) {
  const procedure = procedureText(entry);
  // Adds a sentence to the removal text and decides nothing else: the removal calls withdrawFor
  // whether or not a live booking was known here.
  const isPlanned = live !== undefined && isLiveBooking(live.status);
  const words = {
    cancel: {
      title: 'Cancel the theatre request',
      message: `Take back the request for ${procedure}?\n\nIt leaves the coordinator's queue. The patient stays on the waiting list and you can request a slot again at any time.`,
      confirmLabel: 'Cancel request',
      cancelLabel: 'Keep it',
      danger: true,
    },
    edit: {
      title: 'Edit the theatre request',
      message: `Take back the request for ${procedure} and send a corrected one?\n\nThe coordinator may already be looking at it, so it is withdrawn from their queue and replaced — not changed underneath them.`,
      confirmLabel: 'Withdraw and edit',
    },
    emergency: {
      title: 'Send straight to theatre',
      message: `Book ${procedure} as an emergency case now?\n\nThis does not wait for the theatre coordinator — the case is booked immediately and appears on the live theatre board.`,
      confirmLabel: 'Book emergency case',
      danger: true,
    },
    remove: {
      title: 'Remove from the waiting list',
      message: `Take ${procedureInBrackets(entry)} off the surgical waiting list?${
        isPlanned ? `\n\nThe theatre has it as ${theatreText(live)}: that is withdrawn first.` : ''
      }`,
      confirmLabel: 'Remove',
      danger: true,
      reasonLabel: 'Reason',
      reasonPlaceholder: 'Why is the patient coming off the list?',
      reasonRequired: true,
    },
  }[what];
  // The message has to come after the spread, since it replaces the plain one from words with the
  // same text under the patient's name.
  return (
    <ConfirmModal
      {...words}
      message={
        <>
          <b>{patient}</b>
          {'\n'}
          {words.message}
        </>
      }
      onConfirm={onConfirm}
      onCancel={onCancel}
    />
  );
}
