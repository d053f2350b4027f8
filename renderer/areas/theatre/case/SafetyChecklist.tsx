/*
 * Leads through the phases of the surgical safety checklist and shows the surgical counts below
 * them. Each phase gets a card in the fixed order: completed, being filled, ready to start or
 * locked, decided from the loaded records, the booking's status and the phase opened here.
 * OpenPhase keeps ticks and notes to itself until everything is ticked, then sends the phase as a
 * whole, and its callbacks close the form and tell the parent. Allergies and open counts are shown
 * beside their points and are also stored with them as text. On a device that is offline without a
 * copy, the cards work from its own entries instead.
 */
import { Alert, Button, Checkbox, Textarea } from '@mantine/core';
import { IconAlertTriangle, IconCheck } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import { useRosterZone } from '#areas/staff/services/useRosterClock';
import { allergiesInWords, everyAllergy } from '#core/clinical/allergyState';
import { facilityClock } from '#core/display/facilityTime';
import { getUserDisplayName } from '#core/display/names';
import { isOfflineError } from '#core/http/ApiError';
import { serverNow } from '#core/http/serverTime';
import { getCurrentUser } from '#core/session/sessionStore';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { CHECKLIST_ORDER, type ChecklistPhase } from '../services/checklists';
import { operatingTheatresService, PARTS } from '../services/operatingTheatresService';
import type { TheatreBooking } from '../services/theatreBooking';
import type { ChecklistItem, ChecklistPhaseRecord } from '../services/theatreRecords';
import { openCounts } from '../shared/caseRules';
import { useAllergiesOnRecord } from '../shared/useAllergiesOnRecord';
import { useBookingPatient } from '../shared/useBookingPatient';
import { CHECKLIST_PHASES } from '../vocabulary';
import { itemsOf, mayStart, recordOf, withKnown } from './checklistRules';
import { SurgicalCountsSection } from './SurgicalCountsSection';
import type { OpenCase } from './useCase';

interface SafetyChecklistProps {
  booking: TheatreBooking;
  state: OpenCase;
  canManage: boolean;
  onChanged: () => void;
}

interface PhaseCardProps {
  phase: ChecklistPhase;
  tag: ReactNode;
  children?: ReactNode;
}

function PhaseCard({ phase, tag, children }: PhaseCardProps) {
  // The phase decides colour, label and number. The number is its place in CHECKLIST_ORDER plus
  // one, so the first phase shows 1 and a change of that order renumbers the cards.
  const color = CHECKLIST_PHASES.color(phase);
  return (
    <section
      className="tbd-phase"
      aria-label={CHECKLIST_PHASES.label(phase)}
      style={{ borderLeftColor: `var(--mantine-color-${color}-6)` }}
    >
      <header>
        <b style={{ background: `var(--mantine-color-${color}-8)` }}>{CHECKLIST_ORDER.indexOf(phase) + 1}</b>
        <h3>{CHECKLIST_PHASES.label(phase)}</h3>
        {tag}
      </header>
      {children}
    </section>
  );
}

/** What the record says on a point of the list: a tick means "checked for", not "yes". */
function factsOf(state: OpenCase, allergies: ReactNode): Record<string, ReactNode> {
  // The keys must match those of the checklist items, since OpenPhase looks up each description by
  // item key. A failed load is mentioned only while no counts are held: if a later reload fails,
  // the counts already here go on being shown.
  const open = openCounts(state.counts.data ?? [], state.zone);
  return {
    known_allergy: allergies,
    ...(open.length > 0 && {
      instrument_sponge_count: (
        <span className="tbd-warn">
          <IconAlertTriangle size={14} aria-hidden /> {open.join(' · ')}
        </span>
      ),
    }),
    ...(state.counts.error && !state.counts.data
      ? { instrument_sponge_count: <span className="tbd-warn">The counts could not be loaded</span> }
      : {}),
  };
}

function Completed({ record }: { record: ChecklistPhaseRecord }) {
  const zone = useRosterZone();
  return (
    <>
      <p>
        {record.completedByName && `by ${record.completedByName}, `}
        {facilityClock(record.completedAt, zone)}
      </p>
      <ul className="tbd-checked">
        {record.items.map(({ key, label }) => (
          <li key={key}>
            <IconCheck size={15} aria-hidden />
            <span>{label}</span>
          </li>
        ))}
      </ul>
      {record.notes && <p className="tbd-note">Note: {record.notes}</p>}
    </>
  );
}

interface OpenPhaseProps {
  phase: ChecklistPhase;
  /** A colleague was faster. What was typed here stays, to be copied to where it belongs. */
  completed?: ChecklistPhaseRecord;
  booking: TheatreBooking;
  /**
   * The items as they stand when the form opens. Later values of this prop are not taken over.
   */
  first: ChecklistItem[];
  facts: Record<string, ReactNode>;
  /** What the record says on its points as they are ticked. */
  known: Readonly<Record<string, string>>;
  onClose: () => void;
  onDone: () => void;
}

function OpenPhase(props: OpenPhaseProps) {
  const { phase, completed, booking, first, facts, known, onClose, onDone } = props;
  // State of its own, so a reload of the checklist in the background does not undo ticks already
  // made.
  const [items, setItems] = useState(first);
  const [notes, setNotes] = useState('');
  const [problem, setProblem] = useState('');
  const label = CHECKLIST_PHASES.label(phase);
  const checked = items.filter(item => item.checked).length;
  // Ticks count as unsaved until a completed record exists, for then the phase is done and they
  // have no further use. A note counts in either case, as it would be lost; one made of spaces
  // does not.
  const guard = useUnsaved((checked > 0 && !completed) || notes.trim() !== '');
  const name = getUserDisplayName(getCurrentUser() ?? {});
  const save = useAction(
    () => {
      // Taken when the save starts, not when the form was opened.
      const completedAt = serverNow().toISOString();
      const body = {
        phase,
        items: withKnown(items, known),
        ...(notes.trim() && { notes: notes.trim() }),
        completedAt,
      };
      // The name goes beside the body and not in it. It is the display name of the user signed in
      // on this device.
      return operatingTheatresService.completeChecklistPhase(booking._id, body, { completedByName: name });
    },
    {
      done: `${label} checklist completed.`,
      failed: 'Failed to save checklist phase.',
      onDone: () => {
        // Must come before onDone, which closes the form: the guard has to know first that ticks
        // and note are saved, or they would still count as unsaved when the form goes away.
        guard.saved();
        onDone();
      },
    },
  );
  const complete = () => {
    // The button stays usable with ticks missing, so that pressing it can say why nothing is sent.
    // With 6 of 7 ticked the message appears and no request is made; it goes away with the seventh
    // tick, as it is shown only while something is unticked.
    if (checked < items.length)
      return setProblem('All checklist items must be verified before completing this phase.');
    setProblem('');
    void save.run();
  };
  // While the save is running, a completed record may be this user's own, arriving before the
  // action has ended. Without the second condition it would be reported as a colleague's.
  if (completed && !save.busy) {
    const by = completed.completedByName || 'A colleague';
    // With no note there is nothing to rescue, and the completed record is enough. Otherwise the
    // note stays in a read-only field that can still be copied, and closing goes through the
    // guard.
    if (notes.trim() === '') return <Completed record={completed} />;
    return (
      <>
        <Alert color="yellow" role="alert" my="xs" title={`${by} has completed ${label} meanwhile`}>
          Your note was not saved. Copy it to where it belongs, such as the notes of the operation.
        </Alert>
        <Textarea label="Your note" rows={2} value={notes} readOnly />
        <Completed record={completed} />
        <footer>
          <Button variant="default" onClick={() => guard.leave(onClose)}>
            Close
          </Button>
        </footer>
      </>
    );
  }
  return (
    <>
      <div className="tbd-items">
        {items.map((item, at) => (
          <Checkbox
            key={item.key}
            label={item.label}
            description={facts[item.key]}
            checked={item.checked}
            disabled={save.busy}
            onChange={event => setItems(items.with(at, { ...item, checked: event.currentTarget.checked }))}
          />
        ))}
      </div>
      <Textarea
        label="Notes (optional)"
        rows={2}
        value={notes}
        onChange={event => setNotes(event.currentTarget.value)}
      />
      {problem && checked < items.length && (
        <p role="alert" className="tbd-warn">
          {problem}
        </p>
      )}
      <ActionError of={save} />
      <footer>
        <small>
          {checked} of {items.length} verified. Recorded as {name || 'you'}.
        </small>
        <Button variant="default" disabled={save.busy} onClick={() => guard.leave(onClose)}>
          Cancel
        </Button>
        <Button loading={save.busy} onClick={complete}>
          Complete {label}
        </Button>
      </footer>
    </>
  );
}

/** The three pauses of the surgical safety checklist, with the counts beside them. */
export function SafetyChecklist({ booking, state, canManage, onChanged }: SafetyChecklistProps) {
  // Holds one phase at most, so two forms are never open together. It stays set when a colleague
  // completes that phase, which is what keeps a typed note on the screen.
  const [filling, setFilling] = useState<ChecklistPhase>();
  const { patient, allergies } = useBookingPatient(booking);
  // The same allergies are used in two forms: this text is stored with the item when the phase is
  // completed, while onRecord is what the user sees beside the checkbox.
  const allergyText = allergiesInWords(everyAllergy(allergies));
  // Empty when no count is open, and then the text stored with that point is empty too. Counts
  // that have not been loaded are different: they are stored as "recorded counts not known", so
  // that silence is not taken for a match.
  const open = openCounts(state.counts.data ?? [], state.zone).join(' · ');
  const { onRecord, dialog } = useAllergiesOnRecord({ patient, allergies });
  const facts = factsOf(state, onRecord);
  const { data, error } = state.checklist;
  // Without a connection, and never opened on this device.
  const isBlind = !data && isOfflineError(error);
  // Asked for only in the blind case. It takes the place of the shared checklist below, so phases
  // completed on this device still show as completed there.
  const own = useLoaded({
    choice: [booking._id],
    when: isBlind,
    load: () => operatingTheatresService.getOwnChecklist(booking._id),
    changes: [PARTS.checklist],
    every: 0,
  });
  // Counts can be added only while the operation is in progress, which is a narrower condition
  // than the one for the phases above.
  return (
    <div className="tbd-safety">
      {dialog}
      {isBlind && (
        <Alert color="yellow">
          Phases that colleagues have completed are not known here: this device has no copy of the checklist.
          What you complete is sent once there is a connection.
        </Alert>
      )}
      <Loaded from={isBlind ? own : state.checklist} failed="The safety checklist could not be loaded.">
        {records =>
          CHECKLIST_ORDER.map(phase => {
            const record = recordOf(records, phase);
            // The phase being filled here is left out on purpose: its form must stay mounted to
            // finish its own save or to show a note that was not saved.
            if (record && filling !== phase)
              return (
                <PhaseCard key={phase} phase={phase} tag={<Tag color="neutral">Completed</Tag>}>
                  <Completed record={record} />
                </PhaseCard>
              );
            const isOpen = canManage && mayStart(records, phase, booking.status, isBlind);
            // Asked before isOpen is used, so a form already open is not replaced by a locked card
            // when the booking's status or the user's rights change.
            if (filling === phase)
              return (
                <PhaseCard
                  key={phase}
                  phase={phase}
                  tag={record ? <Tag color="neutral">Completed</Tag> : <Tag color="info">Filling...</Tag>}
                >
                  <OpenPhase
                    phase={phase}
                    completed={record}
                    booking={booking}
                    first={itemsOf(records, phase)}
                    facts={facts}
                    known={{
                      known_allergy: `checked: ${allergyText}`,
                      instrument_sponge_count: state.counts.data
                        ? open && `recorded: ${open}`
                        : 'recorded counts not known',
                    }}
                    onClose={() => setFilling(undefined)}
                    onDone={() => {
                      // Closes the form first; the parent then learns that the checklist has
                      // changed.
                      setFilling(undefined);
                      onChanged();
                    }}
                  />
                </PhaseCard>
              );
            // Neither completed nor being filled. The start button is disabled while another phase
            // is being filled that may itself still be started, so its ticks are not thrown away
            // by switching.
            return (
              <PhaseCard
                key={phase}
                phase={phase}
                tag={
                  isOpen ? (
                    <Button
                      size="xs"
                      aria-label={`Start ${CHECKLIST_PHASES.label(phase)}`}
                      disabled={filling !== undefined && mayStart(records, filling, booking.status, isBlind)}
                      onClick={() => setFilling(phase)}
                    >
                      Start
                    </Button>
                  ) : (
                    <Tag color="neutral">Locked</Tag>
                  )
                }
              />
            );
          })
        }
      </Loaded>
      <SurgicalCountsSection
        bookingId={booking._id}
        canManage={canManage && booking.status === 'in_progress'}
        counts={state.counts}
      />
    </div>
  );
}
