/*
 * Gathers theatre, date, time, duration, notes and a suggested team, and hands them to the caller
 * as one request. The visible values are built anew on each render from a proposal, a former
 * booking and what has been typed, so the first two can still follow a zone that arrives late. The
 * team is held apart from them and edited in a dialog of its own. The same check of the values
 * decides whether the button is enabled and whether submitting goes through.
 */
import { Button, Select, TextInput } from '@mantine/core';
import { type FormEvent, type ReactNode, useState } from 'react';
import { useRosterZone } from '#areas/staff/services/useRosterClock';
import type { TheatreBooking } from '#areas/theatre/services/operatingTheatresService';
import { useActiveTheatres } from '#areas/theatre/shared/useActiveTheatres';
import { serverNow } from '#core/http/serverTime';
import { useMinute } from '#ui/data/useMinute';
import { LEAVES_FORM } from '#ui/dialogs/innerForm';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { DateInput } from '#ui/inputs/DateInput';
import { NumberField } from '#ui/inputs/NumberField';
import { TimeInput } from '#ui/inputs/TimeInput';
import { holdsRefusedEntry } from '#ui/inputs/typedEntry';
import { TheatreTeamDialog } from './TheatreTeamDialog';
import {
  EMPTY_THEATRE_TEAM,
  firstSlot,
  type SlotForm,
  slotOf,
  slotProblem,
  slotRequest,
  type TheatreSlotRequest,
  teamOf,
  teamSummary,
} from './theatreSlot';
import './theatre-slot.css';

export interface TheatreSlotRequestFormProps {
  /** Names procedure, side and patient. */
  title?: string;
  /**
   * Stands at the foot of the form; while something is wrong with the slot, the problem takes its
   * place.
   */
  hint?: ReactNode;
  /** The caller is sending it. */
  busy?: boolean;
  /**
   * Only the proposal uses it; a former booking's values and anything typed are laid over it.
   */
  defaultDurationMinutes?: number;
  submitLabel?: string;
  /** A request that was taken back to be corrected. */
  former?: TheatreBooking;
  /**
   * Runs only when the caller is not busy, the slot has no problem and no field holds a refused
   * entry.
   */
  onSubmit: (request: TheatreSlotRequest) => void;
  onCancel: () => void;
}

const HINT = (
  <>
    Leave the theatre blank to let the coordinator assign an available one. The request appears under{' '}
    <b>Operating Theatres → Requests → Pending</b> and links back here once sent.
  </>
);

/** When, where and with whom a clinic would have an operation. Whoever shows it sends it, and says what failed. */
export function TheatreSlotRequestForm(props: TheatreSlotRequestFormProps) {
  const { title, hint = HINT, busy = false, defaultDurationMinutes = 90, former, onSubmit, onCancel } = props;
  const zone = useRosterZone();
  // Read once and kept: the form renders again as the minutes pass, and a fresh reading each time
  // would move the proposed slot under the user's hands.
  const [openedAt] = useState(serverNow);
  // Kept as one object because the unsaved check below compares by identity. It is read only on
  // the first render, so a former booking that changes later moves the slot but not the team.
  const [firstTeam] = useState(() => (former ? teamOf(former) : EMPTY_THEATRE_TEAM));
  // What is proposed goes by the hospital's clock, which may be known only after the form has opened.
  const [typed, setTyped] = useState<Partial<SlotForm>>();
  // Later layers win, so the order matters. With a default of 90 and 45 typed, the duration is 45.
  // An emptied field stays empty, because its key is present in what was typed: clearing the
  // theatre stores '' over the former booking's theatre.
  const form: SlotForm = {
    ...firstSlot(defaultDurationMinutes, zone, openedAt),
    ...(former && slotOf(former, zone)),
    ...typed,
  };
  // Replaced as a whole, by the dialog's result or by the empty team.
  const [team, setTeam] = useState(firstTeam);
  const [isNaming, setIsNaming] = useState(false);
  const theatres = useActiveTheatres();
  // Touching a field counts as a change even if the old value is typed back. Clearing the team of
  // a new request restores the very object it began with and so counts as none, while clearing a
  // former booking's team does count. While the caller is sending, nothing is held to be unsaved.
  const guard = useUnsaved((typed !== undefined || team !== firstTeam) && !busy);
  // Stores only the fields that were touched; the others go on following the zone and the former
  // booking.
  const change = (changes: Partial<SlotForm>) => setTyped({ ...typed, ...changes });
  // What could still be asked for when the form was opened may be over by now.
  useMinute();
  // Worked out on each render, so the minute's tick can turn a slot that was fine into one with a
  // problem without any typing.
  const problem = slotProblem(form, zone);
  const summary = teamSummary(team);
  const submit = (event: FormEvent<HTMLFormElement>) => {
    // Comes before the early return below: a refused submit would otherwise still make the browser
    // send the form and load the page anew.
    event.preventDefault();
    // Refused entries are looked for in the form element itself, since the problem is judged from
    // the stored values alone.
    if (busy || problem || holdsRefusedEntry(event.currentTarget)) return;
    // The request carries the theatre's name beside its id. With no theatre chosen, or one that is
    // not in the loaded list, the name is null.
    const theatre = theatres.options.find(({ value }) => value === form.theatreId);
    onSubmit(slotRequest(form, team, theatre?.label ?? null, zone));
  };
  return (
    <>
      <form className="ts" aria-label={title ?? 'Theatre slot request'} onSubmit={submit} noValidate>
        {title && <h4>{title}</h4>}
        <div className="ts-fields">
          <Select
            label="Theatre"
            placeholder={theatres.loading ? 'Loading theatres…' : 'Any available — coordinator assigns'}
            data={theatres.options}
            value={form.theatreId || null}
            onChange={theatreId => change({ theatreId: theatreId ?? '' })}
            clearable
          />
          <DateInput
            label="Date"
            aria-label="Operation date"
            max=""
            value={form.date}
            onChange={event => change({ date: event.target.value })}
          />
          <TimeInput
            label="Time"
            aria-label="Operation time"
            clock="hospital"
            value={form.time}
            onChange={event => change({ time: event.target.value })}
          />
          <NumberField
            label="Duration (min)"
            aria-label="Duration in minutes"
            decimals={0}
            value={form.duration}
            onChange={duration => change({ duration })}
          />
        </div>
        <TextInput
          label="Notes for theatre (optional)"
          aria-label="Theatre request notes"
          placeholder="e.g. equipment, blood units, team"
          value={form.notes}
          onChange={event => change({ notes: event.currentTarget.value })}
        />
        <div className="ts-team">
          <Button size="xs" variant="default" onClick={() => setIsNaming(true)}>
            {summary ? 'Edit the suggested team' : 'Suggest the team'}
          </Button>
          {summary ? (
            <>
              <span>{summary}</span>
              <Button size="compact-xs" variant="subtle" onClick={() => setTeam(EMPTY_THEATRE_TEAM)}>
                Clear
              </Button>
            </>
          ) : (
            <small>Optional — carried onto the booking when it is approved</small>
          )}
        </div>
        <div className="ts-foot">
          <p>{problem ? <b role="status">{problem}</b> : hint}</p>
          <Button {...LEAVES_FORM} variant="default" disabled={busy} onClick={() => guard.leave(onCancel)}>
            Cancel
          </Button>
          <Button type="submit" disabled={busy || problem !== undefined}>
            {busy ? 'Sending…' : (props.submitLabel ?? 'Request theatre slot')}
          </Button>
        </div>
      </form>
      {isNaming && (
        <TheatreTeamDialog
          value={team}
          onSave={next => {
            // The dialog works on its own draft, so the team changes only here; closing it without
            // saving leaves the former one in place.
            setTeam(next);
            setIsNaming(false);
          }}
          onClose={() => setIsNaming(false)}
        />
      )}
    </>
  );
}
