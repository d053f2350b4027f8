/*
 * Shows the anaesthesia record of an operation and, to whoever may manage it, a form to write it.
 * An agent is typed in a line of its own and moves from there into the list, which the strip draws
 * and the warnings look through; the server gets nothing until the whole form is saved. Colleagues
 * may write to the same record meanwhile, so the form remembers what it was opened with, sends
 * only the texts that differ, and joins its agents with those stored by then. Unsaved typing is
 * kept under a key of the operation, and the section opens by itself where it finds some.
 */
import { Button, Group, Text, Textarea, TextInput } from '@mantine/core';
import { type KeyboardEvent, useRef, useState } from 'react';
import { allergyBeside } from '#areas/pharmacy/services/medicineChecks';
import { useRosterZone } from '#areas/staff/services/useRosterClock';
import { isKnownAllergen } from '#core/clinical/allergyComparison';
import { type AllergyState, everyAllergy } from '#core/clinical/allergyState';
import type { PatientWarning } from '#core/clinical/patientWarnings';
import { facilityNow } from '#core/display/facilityTime';
import { withOwnChanges } from '#core/offline/mergedLists';
import { DoseStrip } from '#ui/clinical/DoseStrip';
import { SegmentChoice } from '#ui/clinical/SegmentChoice';
import { useMinute } from '#ui/data/useMinute';
import { keptTyping, useKeptDraft } from '#ui/dialogs/keptTyping';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { TimeInput } from '#ui/inputs/TimeInput';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { FactList } from '#ui/page/FactList';
import type { IdentifiedPatient } from '#ui/people/patientIdentity';
import { usePatientWarnings } from '#ui/people/patientWarnings';
import { InlineForm } from '#ui/record/InlineForm';
import { RecordSection } from '#ui/record/RecordSection';
import { isOver } from '../administration/bookingWindows';
import { joinLists } from '../services/joinLists';
import { operatingTheatresService, PARTS } from '../services/operatingTheatresService';
import type { TheatreBooking } from '../services/theatreBooking';
import type { AnaesthesiaAgent, AnaesthesiaRecord } from '../services/theatreRecords';
import { useBookingPatient } from '../shared/useBookingPatient';
import { ANAESTHESIA_TECHNIQUES, ASA_GRADES } from '../vocabulary';
import {
  agentsOf,
  clockOfMinutes,
  doseProblem,
  type AnaesthesiaForm as FormValues,
  formOf,
  lineProblem,
  NO_AGENT,
  resultAgainstAgent,
  stripOf,
  timeProblem,
} from './anaesthesiaRules';
import { useOnePart } from './useOnePart';

interface AnaesthesiaRecordSectionProps {
  bookingId: string;
  booking: TheatreBooking;
  canManage: boolean;
}

/** The present is drawn only while the operation runs. */
function AgentStrip({
  agents,
  booking,
  onOpen,
}: {
  agents: readonly AnaesthesiaAgent[];
  booking: TheatreBooking;
  /**
   * Gets the agent's place in `agents`, as text. It is left out where the strip is only read.
   */
  onOpen?: (id: string) => void;
}) {
  const now = useMinute();
  const zone = useRosterZone();
  const { rows, events } = stripOf(agents, booking, booking.status === 'in_progress' ? now : undefined, zone);
  return <DoseStrip label="Agents" rows={rows} events={events} clock={clockOfMinutes} onOpen={onOpen} />;
}

/** What is known of the patient now says nothing about agents that were given weeks ago. */
function useWarningsOf(booking: TheatreBooking, patient: IdentifiedPatient): readonly PatientWarning[] {
  // Asked for even when the operation is over, as a hook has to run at every render; the answer is
  // dropped afterwards.
  const warnings = usePatientWarnings(patient);
  return isOver(booking) ? [] : warnings;
}

/**
 * Stands for a missing name in the record as it is read, so that a warning about such a dose still
 * has a subject.
 */
const UNNAMED = '(unnamed)';

/** What whoever takes over has to see, too: a known allergy or a dangerous result that speaks against an agent, a dose without its unit, a time that can't be. */
function AgentWarnings({
  agents,
  allergies,
  warnings,
  booking,
}: {
  agents: readonly AnaesthesiaAgent[];
  allergies: AllergyState;
  warnings: readonly PatientWarning[];
  booking: TheatreBooking;
}) {
  const now = useMinute();
  const zone = useRosterZone();
  // One agent can give up to four lines, each with its name in front: a problem with the dose of
  // ketamine reads 'Ketamine – ' and then the problem. Checks that find nothing leave no line.
  const found = agents.flatMap(agent =>
    [
      allergyBeside({ drug: agent.drug }, allergies),
      resultAgainstAgent(agent.drug, warnings),
      doseProblem(agent.dose),
      // One without a time stands in the strip as such.
      agent.time && timeProblem(agent, booking, now, { isKept: true, zone }),
    ].flatMap(each => (each ? `${agent.drug.trim()} – ${each}` : [])),
  );
  // Trimmed and taken once, so 'Propofol' and 'Propofol ' are reported as one name.
  const names = new Set(agents.map(({ drug }) => drug.trim()));
  const unknown =
    everyAllergy(allergies).kind === 'named'
      ? [...names].filter(name => name !== UNNAMED && !isKnownAllergen(name))
      : [];
  // The same warning for two doses of one agent is shown once, which also keeps the keys unique.
  return (
    <>
      {[...new Set(found)].map(each => (
        <p key={each} role="alert" className="tbd-warn">
          {each}
        </p>
      ))}
      {unknown.length > 0 && (
        <p className="tbd-none">
          Not compared with the allergies, as no such name is known: {unknown.join(', ')}
        </p>
      )}
    </>
  );
}

interface FormProps {
  /**
   * Null where nothing was recorded when the form was drawn. Saving then looks once more before it
   * creates a record.
   */
  record: AnaesthesiaRecord | null;
  booking: TheatreBooking;
  onClose: () => void;
  onDone: () => void;
}

/**
 * A missing technique or grade becomes '', so that the form and the record as opened can be
 * compared as text. A field that was emptied therefore differs and is sent as ''.
 */
const textsOf = ({ technique, asaGrade, preOpAssessment, notes }: FormValues) => ({
  technique: technique ?? '',
  asaGrade: asaGrade ?? '',
  preOpAssessment,
  notes,
});

/**
 * The form keeps its typing under this key and the section looks for it there, so both have to
 * build it here.
 */
const keptFor = (bookingId: string) => `anaesthesia ${bookingId}`;

function AnaesthesiaForm({ record, booking, onClose, onDone }: FormProps) {
  // The place to which an opened dose returns; undefined while the line holds a new one.
  const [open, setOpen] = useState<number>();
  // Takes the cursor back after Enter, ready for the next agent.
  const name = useRef<HTMLInputElement>(null);
  const { patient, allergies } = useBookingPatient(booking);
  const warnings = useWarningsOf(booking, patient);
  const now = useMinute();
  const zone = useRosterZone();
  const { _id: bookingId } = booking;
  // As it was opened: a colleague may begin or change the record meanwhile.
  const [first] = useState(() => formOf(record));
  // Called while saving, to learn what is stored by then and not what was stored when the form
  // opened.
  const read = () => operatingTheatresService.getAnaesthesiaByBooking(bookingId);
  const draft = useDraft({
    first,
    // `lineProblem` sees nothing but the line, so an allergy, a result or the hours of the
    // operation can't hold up a save. Those are shown as warnings beside the fields.
    check: (form): Problems<FormValues> => {
      const problem = lineProblem(form.line);
      return problem ? { line: problem } : {};
    },
    save: async form => {
      const after = agentsOf(form);
      // A form opened without a record asks again, so that one begun by a colleague meanwhile is
      // updated and not created twice. A read that fails counts as no record, and creating is
      // tried.
      const known = record ?? (await read().catch(() => null));
      // Empty texts are left out of a new record. The agents go as they are, for there is no
      // stored list to join them with.
      if (!known)
        return operatingTheatresService.createAnaesthesiaRecord(bookingId, {
          ...Object.fromEntries(Object.entries(textsOf(form)).filter(([, value]) => value)),
          agents: after,
          theatreBookingId: bookingId,
        });
      // Own additions and removals show only against the list as it was opened. If A was there, B
      // is added here and a colleague has saved C, then `before` is [A], `after` is [A, B] and the
      // list read now is [A, C]. Comparing just the last two would make C look like something
      // removed here.
      const before = first.agents;
      const agents = await joinLists('agents', { before, after }, async () => formOf(await read()).agents);
      const texts = textsOf(first);
      // If only the notes were rewritten, only the notes are sent. Sending the other texts as well
      // would put their old values over what a colleague has changed since.
      const changed = Object.entries(textsOf(form)).filter(
        ([field, value]) => value !== texts[field as keyof typeof texts],
      );
      return operatingTheatresService.updateAnaesthesiaRecord(
        bookingId,
        { ...Object.fromEntries(changed), ...agents },
        { recordId: known._id, lists: { agents: before } },
      );
    },
    done: record ? 'Anaesthesia record updated' : 'Anaesthesia record created',
    failed: 'Failed to save anaesthesia record',
    // Starts loading the record again and closes the form without waiting for the answer.
    onDone: () => {
      onDone();
      onClose();
    },
  });
  const { agents, ...others } = draft.values;
  const { technique, asaGrade, line } = others;
  // The agents are kept as two lists, as opened and as typed, so that the changes made here can
  // still be told apart when the typing is taken up again later.
  useKeptDraft(keptFor(bookingId), {
    // What colleagues have given since then stays.
    values: { ...others, doses: { before: first.agents, after: agents } },
    // `first.agents` is the list as the form opens now, while `doses.before` is the one it had
    // when the typing was kept. What changed between `before` and `after` is laid over the present
    // list. Typing without `doses` leaves the agents alone.
    change: ({ doses, ...typed }) =>
      draft.change({
        ...typed,
        ...(doses && { agents: withOwnChanges(first.agents, doses) as AnaesthesiaAgent[] }),
      }),
    whenSaved: draft.whenSaved,
  });
  const enter = (changes: Partial<AnaesthesiaAgent>) => draft.change({ line: { ...line, ...changes } });
  // Moves the line into the list and empties it. A line without a name stays where it is, as the
  // dose in it may still be waiting for one.
  const keepLine = () => {
    if (!line.drug.trim()) return;
    // A new dose goes to the end. One that was opened goes back to its own place: with `open` at
    // 1, the list [A, C] and the line B become [A, B, C].
    const next = open === undefined ? [...agents, line] : agents.toSpliced(open, 0, line);
    // List and line change in one step, so that the dose is never in both or in neither.
    draft.change({ agents: next, line: NO_AGENT });
    setOpen(undefined);
  };
  const keepByKey = (event: KeyboardEvent) => {
    // Saving closes the record, and most doses are followed by another one.
    if (event.key !== 'Enter' || !line.drug.trim()) return;
    // Keeps Enter from reaching the form as a submit. With an empty agent name this point is not
    // reached, and Enter does what it does elsewhere in the form.
    event.preventDefault();
    keepLine();
    name.current?.focus();
  };
  /** A dose that is opened stands in the line until it is kept again; what stood there is kept first. */
  const openDose = (id: string) => {
    // The strip names a dose by its place in `agents`.
    const at = Number(id);
    // The opened dose leaves the list while it stands in the line, so it is not drawn or warned
    // about there. Opening the second of [A, B, C] with X in the line gives the list [A, C, X] and
    // the line B; keeping B again makes it [A, B, C, X]. X goes to the end even if it was opened
    // from the middle.
    const others = agents.toSpliced(at, 1);
    draft.change({ agents: line.drug.trim() ? [...others, line] : others, line: agents[at]! });
    setOpen(at);
  };
  return (
    <InlineForm draft={draft} submit={record ? 'Update' : 'Save'} onClose={record ? onClose : undefined}>
      <Text component="h3" size="sm" fw={600} mb="xs">
        {record ? 'Edit Anaesthesia Record' : 'Add Anaesthesia Record'}
      </Text>
      <div className="tbd-anaesthesia">
        <div>
          <SegmentChoice
            label="Technique"
            options={ANAESTHESIA_TECHNIQUES.options}
            value={technique}
            onChange={value => draft.change({ technique: value })}
          />
          <SegmentChoice
            label="ASA Grade"
            options={ASA_GRADES.map(value => ({ value: value as string, label: value }))}
            value={asaGrade}
            onChange={value => draft.change({ asaGrade: value })}
          />
          <Textarea
            label="Pre-Op Assessment"
            placeholder="Pre-operative assessment notes..."
            rows={4}
            {...draft.field('preOpAssessment')}
          />
          <Textarea label="Notes" placeholder="Additional notes..." rows={2} {...draft.field('notes')} />
        </div>
        <div>
          <AgentWarnings agents={agents} allergies={allergies} warnings={warnings} booking={booking} />
          <AgentStrip agents={agents} booking={booking} onOpen={openDose} />
          <fieldset className="tbd-agent" onKeyDown={keepByKey}>
            <TextInput
              ref={name}
              label="Agent name"
              value={line.drug}
              error={
                (draft.field('line').error as string | undefined) ??
                ([allergyBeside({ drug: line.drug }, allergies), resultAgainstAgent(line.drug, warnings)]
                  .filter(Boolean)
                  .join(' ') ||
                  undefined)
              }
              onChange={event => enter({ drug: event.currentTarget.value })}
            />
            <TextInput
              label="Dose"
              value={line.dose}
              error={doseProblem(line.dose)}
              onChange={event => enter({ dose: event.currentTarget.value })}
            />
            <TextInput
              label="Route"
              value={line.route}
              onChange={event => enter({ route: event.currentTarget.value })}
            />
            <TimeInput
              label="Time"
              clock="hospital"
              value={line.time}
              error={timeProblem(line, booking, now, { zone })}
              onChange={event => enter({ time: event.target.value })}
            />
          </fieldset>
          <Group justify="space-between" gap="xs">
            <p className="tbd-none">Press a dose in the strip to change or remove it.</p>
            <Group gap={4}>
              <Button size="xs" variant="subtle" onClick={() => enter({ time: facilityNow(zone).time })}>
                Time: now
              </Button>
              {open !== undefined && (
                <Button
                  size="xs"
                  variant="subtle"
                  color="red"
                  onClick={() => {
                    // The opened dose has already left `agents`, so emptying the line is enough to
                    // remove it. The stored record changes only when the form is saved.
                    draft.change({ line: NO_AGENT });
                    setOpen(undefined);
                  }}
                >
                  Remove
                </Button>
              )}
              <Button size="xs" variant="default" disabled={!line.drug.trim()} onClick={keepLine}>
                {open === undefined ? '+ Add Agent' : 'Keep Agent'}
              </Button>
            </Group>
          </Group>
        </div>
      </div>
    </InlineForm>
  );
}

/** The one anaesthesia record of an operation: technique, grade, and the agents over time. */
export function AnaesthesiaRecordSection({ bookingId, booking, canManage }: AnaesthesiaRecordSectionProps) {
  const record = useOnePart(bookingId, operatingTheatresService.getAnaesthesiaByBooking, PARTS.anaesthesia);
  const { patient, allergies } = useBookingPatient(booking);
  const warnings = useWarningsOf(booking, patient);
  // Looked up once, when the section first appears, so typing that is kept later doesn't change
  // it. Whoever may not manage the record has no form to open, and gets false.
  const [isCutShort] = useState(() => canManage && keptTyping(keptFor(bookingId)) !== undefined);
  return (
    <RecordSection
      title="Anaesthesia"
      startsOpen={isCutShort}
      from={record}
      failed="The anaesthesia record could not be loaded."
      empty="No anaesthesia record yet."
      add="Add Anaesthesia Record"
      edit="Edit Record"
      form={
        canManage
          ? (known, close) => (
              <AnaesthesiaForm
                record={known}
                booking={booking}
                onClose={close}
                onDone={() => void record.reload()}
              />
            )
          : undefined
      }
    >
      {known => {
        // An agent with nothing but a time is left out, while one with a dose or a route and no
        // name is shown as unnamed. These are copies for reading: the record itself keeps its
        // empty name.
        const agents = known.agents
          .filter(({ drug, dose, route }) => drug || dose || route)
          .map(agent => ({ ...agent, drug: agent.drug || UNNAMED }));
        return (
          <>
            <SyncPendingBadge item={known} />
            <FactList
              facts={[
                ['Technique', ANAESTHESIA_TECHNIQUES.label(known.technique) || '---'],
                ['ASA Grade', known.asaGrade || '---'],
                ['Pre-Op Assessment', known.preOpAssessment, true],
                ['Notes', known.notes, true],
              ]}
            />
            <AgentWarnings agents={agents} allergies={allergies} warnings={warnings} booking={booking} />
            {agents.length > 0 && <AgentStrip agents={agents} booking={booking} />}
          </>
        );
      }}
    </RecordSection>
  );
}
