/*
 * Leads a nurse through the end of her shift: first what is still open, then the next nurse and a
 * note for each patient, and, where the handover could only be stored on the device, a last step
 * that sends her to hand over in person. Loading is staged: who covers the next shift is asked
 * first, and candidates and summaries wait until that has settled or she goes on. What she types
 * is kept under the shift's date and type until a submission succeeds. The submission joins
 * untaken doses, notes and summaries into one call, and its outcome decides whether the dialog
 * finishes or waits.
 */
import { Alert, Button, Group, Select, Skeleton, Text, Textarea } from '@mantine/core';
import { IconAlertTriangle, IconCheck } from '@tabler/icons-react';
import { useState, useSyncExternalStore } from 'react';
import type { ClinicalTask } from '#areas/tasks/services/clinicalTask';
import { scoreText, scoreTime } from '#core/clinical/earlyWarning';
import { counted } from '#core/display/counts';
import { serverNow } from '#core/http/serverTime';
import { asText, idOf } from '#core/kit/answers';
import { formatTime } from '#core/kit/dates';
import { getRefusedWrites, isOwnRefusal, watchRefusedWrites } from '#core/offline/refusedWrites';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { keptTyping, useKeptTyping } from '#ui/dialogs/keptTyping';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { Toast } from '#ui/feedback/Toast';
import { type ActiveShift, bedInWords, isPlace, type ShiftBed } from '../services/activeShift';
import { handoverService } from '../services/handoverService';
import { untakenDoses } from '../services/medicationAdministrations';
import { nurseWardAssignmentService } from '../services/nurseWardAssignmentService';
import { shiftLine } from '../shift/shiftTexts';
import { identifiersOf } from '../tasks/nurseTasks';
import {
  type AutoSummary,
  conditionOf,
  gapBeforeNext,
  nextShift,
  patientsToHandOver,
  validateHandover,
} from './handoverRules';
import {
  CANDIDATE_GROUPS,
  canTakeOver,
  type IncomingNurseCandidate,
  loadIncomingNurses,
  problemOfIncoming,
} from './incomingNurses';
import { OutsideHerBeds } from './OutsideHerBeds';
import { PartlyHandedOver, submitHandover, waitingNurse } from './submitHandover';
import './handover.css';

export interface HandoverDialogProps {
  user: StoredSessionUser;
  shift: ActiveShift;
  /** Undefined where they could not be read. */
  tasks: readonly ClinicalTask[] | undefined;
  onClose: () => void;
  /** Her shift has been handed over, whether it ended or not. */
  onDone: () => void;
}

interface Typed {
  /** By patient. */
  notes: Record<string, string>;
  shiftNote: string;
}

/** Null where the server has none to give: she writes it herself. */
async function loadSummaries(beds: readonly ShiftBed[]): Promise<Record<string, AutoSummary>> {
  // Each lookup catches its own failure, so one patient without a summary does not reject
  // Promise.all and take the others' summaries along.
  const entries = beds.map(async ({ patientId }) => {
    const summary = await handoverService.getAutoSummary(patientId).catch(() => null);
    return [patientId, summary] as const;
  });
  return Object.fromEntries(await Promise.all(entries));
}

/** Ends a shift: what is open, what the next nurse has to know, and who she is. */
export function HandoverDialog({ user, shift, tasks, onClose, onDone }: HandoverDialogProps) {
  // Only the outcome of a submission leads to "waits", and nothing leads from there back to the
  // form. "Back" goes from "summary" to "validation".
  const [step, setStep] = useState<'validation' | 'summary' | 'waits'>('validation');
  const place = `handover ${shift.shiftDate} ${shift.shiftType}`;
  // The initializer runs on mount alone: the fields start from what was kept, and later renders,
  // which keep new text under the same key, do not read it back.
  const [before] = useState(() => keptTyping<Typed>(place));
  const [notes, setNotes] = useState(before?.notes ?? {});
  const [shiftNote, setShiftNote] = useState(before?.shiftNote ?? '');
  // Undefined until she picks somebody herself. The difference matters below, where a fallback is
  // allowed only as long as she has not chosen.
  const [chosen, setChosen] = useState<string>();
  // Patients whom an attempt handed over before it broke off. They go along with the next attempt,
  // lock the choice of nurse and close their note fields.
  const [given, setGiven] = useState<readonly string[]>([]);
  const own = identifiersOf(user);
  // Known patients get a summary, a note and a place in the submission. The unknown are only named
  // in a warning, so her beds are empty only if both lists are.
  const { known, unknown } = patientsToHandOver(shift.beds);
  /** Nobody knows who lies in her beds: that is no reason to end her shift without a word about them. */
  const isUnread = Boolean(shift.failed) && known.length === 0;
  const next = nextShift(shift);
  // A failed lookup becomes null, which validateHandover gets as its answer, so the first step
  // still appears. The two `!` in `load` lean on `when`, which is false while the ward or the next
  // shift is missing.
  const coverage = useLoaded({
    choice: [shift.wardId, next],
    when: Boolean(shift.wardId && next),
    load: signal =>
      nurseWardAssignmentService.getWardCoverage(shift.wardId!, next!, signal).catch(() => null),
  });
  // The first step waits for that one answer alone, not behind dozens that only the next one needs.
  const when = step !== 'validation' || !coverage.loading;
  // Pressing Continue while coverage still loads makes `when` true at once, so a slow answer there
  // does not hold up the list of nurses.
  const candidates = useLoaded({
    choice: [idOf(user), shift.wardId, shift.shiftDate, shift.shiftType],
    when,
    load: () => loadIncomingNurses(shift, own),
  });
  const summaries = useLoaded({
    choice: [known.map(bed => bed.patientId)],
    when,
    load: () => loadSummaries(known),
  });
  // Text by patient. Until it has been read the empty object gives undefined for each patient, and
  // no line is shown.
  const untaken = useLoaded({ load: () => untakenDoses(idOf(user)) }).data ?? {};
  const nurses = candidates.data ?? [];
  /** Without a connection nobody knows who comes on next: tried again, it stays with whom she had chosen. */
  const waitsFor = useLoaded({ load: () => waitingNurse(idOf(user)) }).data;
  // Her own choice goes first, then the nurse of a handover that still waits, then the first
  // candidate who can take over. If the nurse she chose is no longer in the list, the result is
  // undefined and not the fallback: the shift must not go to somebody she did not pick.
  const incoming =
    nurses.find(each => each.id === (chosen ?? waitsFor)) ?? (chosen ? undefined : nurses.find(canTakeOver));

  // Blanks alone do not count as typed, so they neither keep a draft nor mark the dialog as
  // unsaved.
  const isTyped = shiftNote.trim() !== '' || Object.values(notes).some(note => note.trim() !== '');
  // Once the handover waits on the device, its text is no longer kept as a draft as well.
  const isOpen = isTyped && step !== 'waits';
  const forget = useKeptTyping(place, isOpen ? ({ notes, shiftNote } satisfies Typed) : undefined);
  const submit = useAction(
    async () => {
      // Checked at the moment of sending, since the list may have changed or be empty. The
      // `incoming!` further down leans on this giving a problem when no nurse is selected.
      const problem = problemOfIncoming(incoming, own);
      if (problem) throw new Error(problem);
      // The text about untaken doses stands before her own note, joined by a space: "Dose
      // refused." and " Sleeps well " become "Dose refused. Sleeps well". With neither, the note
      // is an empty string, but the patient keeps an entry.
      return submitHandover({
        shift,
        tasks,
        shiftNote,
        given,
        notes: Object.fromEntries(
          known.map(({ patientId }) => [
            patientId,
            [untaken[patientId], notes[patientId]?.trim()].filter(Boolean).join(' '),
          ]),
        ),
        summaries: summaries.data ?? {},
        handoverFrom: idOf(user),
        handoverTo: incoming!.id,
        at: serverNow().toISOString(),
      });
    },
    {
      done: false,
      failed: 'Failed to submit handover. Please try again.',
      onFailed: error => {
        // Other errors leave `given` as it was, so what an earlier attempt achieved is not
        // forgotten.
        if (error instanceof PartlyHandedOver) setGiven(error.given);
      },
      onDone: outcome => {
        // Comes first because each outcome below means that the text has been handed on: the draft
        // would otherwise reappear when the dialog is opened again for this shift.
        forget();
        if (outcome.kind !== 'open' && outcome.notAdded) Toast.warning(outcome.notAdded, 20_000);
        // Returns before onDone, so the dialog stays and tells her that her shift has not ended.
        // From there the step's own button calls onDone.
        if (outcome.kind === 'waits') return setStep('waits');
        if (outcome.kind === 'ended') Toast.success(outcome.message);
        // "open" finishes the dialog too, but with a warning in place of the success message,
        // since the shift itself did not end.
        if (outcome.kind === 'open') Toast.warning(outcome.message, 10_000);
        onDone();
      },
    },
  );

  const prompt = usePrompt();
  // Asks only where there is a gap before the next shift and known patients would lie in it.
  // Without a gap or without patients the `||` chain is true before the prompt is reached. If she
  // declines, nothing is sent and all she typed stays.
  const end = async () => {
    const gap = gapBeforeNext(shift, serverNow());
    const isSure =
      gap === undefined ||
      known.length === 0 ||
      (await prompt.confirm({
        title: `Until ${formatTime(gap)} nobody covers ${known.length === 1 ? 'this patient' : `these ${known.length} patients`}`,
        message: 'The next shift has not begun. End your shift now anyway?',
        confirmLabel: 'End my shift now',
        cancelLabel: 'Not yet',
        danger: true,
      }));
    if (isSure) await submit.run();
  };

  const frame = { title: 'Hand over shift', sub: `${shift.wardName} · ${shiftLine(shift)}`, onClose };
  if (step === 'waits')
    return (
      <Dialog {...frame} foot={<Button onClick={onDone}>I will hand over in person</Button>}>
        <Alert
          color="critical"
          icon={<IconAlertTriangle size={18} />}
          title="Nobody has received this handover yet"
        >
          <p>
            There is no connection to the server, so it waits on this device. Hand your {known.length}{' '}
            patients over to {incoming?.name ?? 'the incoming nurse'} in person before you go.
          </p>
          <p>
            Your shift has not ended. End it here once the connection is back, or ask the charge nurse to
            close it.
          </p>
        </Alert>
      </Dialog>
    );
  // Notes and choices live in HandoverDialog and not in a step, so going back here and on again
  // loses none of them.
  if (step === 'validation')
    return (
      <Dialog
        {...frame}
        size={680}
        foot={leave => (
          <>
            <Button variant="default" onClick={leave}>
              Cancel
            </Button>
            <Button onClick={() => setStep('summary')}>Continue</Button>
          </>
        )}
      >
        <OpenMatters shift={shift} tasks={tasks} coverage={coverage} />
        <OutsideHerBeds user={user} shift={shift} />
      </Dialog>
    );
  // The submit button waits for the summaries, because they are part of what is sent and
  // `summaries.data ?? {}` would send none while they load. It is also closed when the beds could
  // not be read: zero known patients would otherwise offer a plain "End shift".
  return (
    <Dialog
      {...frame}
      size={820}
      unsaved={isTyped}
      busy={submit.busy}
      onSubmit={end}
      foot={leave => (
        <>
          <Button variant="default" mr="auto" disabled={submit.busy} onClick={() => setStep('validation')}>
            Back
          </Button>
          <Button variant="default" disabled={submit.busy} onClick={leave}>
            Cancel
          </Button>
          <Button type="submit" loading={submit.busy} disabled={summaries.loading || isUnread}>
            {known.length === 0 ? 'End shift' : `Hand over ${counted(known.length, 'patient')} and end shift`}
          </Button>
        </>
      )}
    >
      <ActionError of={submit} />
      <IncomingNurse
        nurses={nurses}
        chosen={incoming}
        onChoose={setChosen}
        // One nurse takes the whole shift over: some of it is hers already.
        disabled={given.length > 0}
        hint={
          candidates.loading
            ? 'Looking up who comes on next…'
            : candidates.error && !candidates.data
              ? 'The nurses could not be loaded.'
              : nurses.length === 0
                ? 'No other nurse could be found. Ask the charge nurse.'
                : undefined
        }
      />
      {unknown.length > 0 && (
        <Alert color="warning" my="md" title="Hand over in person">
          {unknown.map(bed => `${bed.bedNumber} ${bed.patientName || 'Unknown patient'}`).join(', ')}: no
          record can be found, so nothing is written down for the next nurse.
        </Alert>
      )}
      {isUnread && (
        <Alert color="critical" my="md" title="The patients in your beds could not be loaded">
          Your shift cannot be handed over here now. Try again, or hand your patients over in person and ask
          the charge nurse to close your shift.
        </Alert>
      )}
      {!isUnread && known.length + unknown.length === 0 && (
        <Text size="sm">Nobody lies in your beds: there is nothing to hand over.</Text>
      )}
      <ul className="ho-patients">
        {known.map(bed => (
          <PatientSummary
            key={bed.bedId}
            bed={bed}
            summary={summaries.data?.[bed.patientId]}
            loading={summaries.loading}
            untaken={untaken[bed.patientId]}
            isGiven={given.includes(bed.patientId)}
            note={notes[bed.patientId] ?? ''}
            onNote={note => setNotes(before => ({ ...before, [bed.patientId]: note }))}
          />
        ))}
      </ul>
      <Textarea
        label="Shift note"
        placeholder="What concerns the whole ward"
        rows={2}
        value={shiftNote}
        onChange={event => setShiftNote(event.currentTarget.value)}
      />
    </Dialog>
  );
}

interface OpenMattersProps extends Pick<HandoverDialogProps, 'shift' | 'tasks'> {
  coverage: LoadedState<Awaited<ReturnType<typeof nurseWardAssignmentService.getWardCoverage>> | null>;
}

/** What is still open. It stops nobody: the next nurse has to know. */
function OpenMatters({ shift, tasks, coverage }: OpenMattersProps) {
  // Only this workstation knows of them, and nobody else will ask.
  const refused = useSyncExternalStore(watchRefusedWrites, getRefusedWrites).filter(isOwnRefusal);
  // Must stay below the hook above: React needs the same hooks in each render, whether coverage is
  // loading or not.
  if (coverage.loading) return <Skeleton height={160} />;
  const check = validateHandover(shift, tasks, coverage.data);
  // A bed that counts as a place is named by its number, the others by their patient.
  const bedsOf = (beds: readonly ShiftBed[]) =>
    beds.map(bed => (isPlace(bed) ? bed.bedNumber : bed.patientName)).join(', ');
  // Only rows with a count above zero are shown, so a yes-or-no matter is turned into 1 or 0.
  // `!tasks` gives 1 for undefined but 0 for an empty list: having no tasks is not the same as
  // being unable to read them.
  const matters: [count: number, text: string][] = [
    [
      Number(Boolean(shift.failed)),
      'Your beds could not be loaded. Check yourself which doses are still due.',
    ],
    [check.dosesDue, `${counted(check.dosesDue, 'dose')} not recorded yet`],
    [Number(!tasks), 'Your tasks could not be loaded. Check yourself what is still open.'],
    [check.missedTasks.length, `${counted(check.missedTasks.length, 'task')} missed`],
    [check.pendingTasks.length, `${counted(check.pendingTasks.length, 'task')} still open`],
    [check.criticalBeds.length, `Critical patients: ${bedsOf(check.criticalBeds)}`],
    [
      check.unrosteredBeds.length,
      `Nobody covers these beds in the ${check.nextShiftLabel}: ${bedsOf(check.unrosteredBeds)}`,
    ],
    [
      Number(check.coverageCheckFailed),
      'Could not check who covers your beds in the next shift. Ask the charge nurse.',
    ],
  ];
  // Each refused entry becomes a row of its own with count 1, so the filter below keeps it.
  // Without action and person it still reads "An entry" with the time.
  for (const { about, queuedAt } of refused) {
    const what = [about.action ?? 'An entry', about.person, formatTime(queuedAt)].filter(Boolean).join(', ');
    matters.push([1, `Not saved: ${what}. Tell the next nurse`]);
  }
  // Decides the heading as well: with no row left, the text and the check mark say that all is
  // recorded.
  const open = matters.filter(([count]) => count > 0);
  return (
    <>
      <Text size="sm" mb="sm">
        {open.length > 0 ? 'Before you hand over:' : 'Nothing is left open in this shift.'}
      </Text>
      <ul className="ho-checks">
        {open.map(([, text]) => (
          <li key={text} data-open>
            <IconAlertTriangle size={18} aria-hidden /> {text}
          </li>
        ))}
        {open.length === 0 && (
          <li>
            <IconCheck size={18} aria-hidden /> All doses and tasks are recorded
          </li>
        )}
      </ul>
    </>
  );
}

interface IncomingNurseProps {
  nurses: readonly IncomingNurseCandidate[];
  chosen: IncomingNurseCandidate | undefined;
  onChoose: (id: string) => void;
  hint?: string;
  disabled: boolean;
}

function IncomingNurse({ nurses, chosen, onChoose, hint, disabled }: IncomingNurseProps) {
  // Missing parts drop out together with their separator: a name without a role but with an
  // availability gives "name · availability".
  const labelOf = ({ name, role, _avail }: IncomingNurseCandidate) =>
    [name, role, _avail?.label].filter(Boolean).join(' · ');
  // The groups follow the order of CANDIDATE_GROUPS, and a candidate whose `_group` is no key
  // there would appear nowhere. Nurses who cannot take over stay in the list but cannot be picked.
  const groups = Object.entries(CANDIDATE_GROUPS).map(([key, group]) => ({
    group,
    items: nurses
      .filter(each => each._group === key)
      .map(each => ({ value: each.id, label: labelOf(each), disabled: !canTakeOver(each) })),
  }));
  // A choice can be replaced but not cleared: deselecting is off and onChange ignores null.
  // `value` is null rather than undefined without a nurse, which keeps the Select controlled.
  return (
    <Select
      label="Incoming nurse"
      withAsterisk
      searchable
      allowDeselect={false}
      placeholder="Who takes over?"
      description={hint}
      disabled={disabled}
      data={groups.filter(group => group.items.length > 0)}
      value={chosen?.id ?? null}
      onChange={id => id && onChoose(id)}
    />
  );
}

interface PatientSummaryProps {
  bed: ShiftBed;
  /**
   * Undefined until the summaries are there, null where none could be had for this patient. Only
   * null asks her to write it herself, so the two must not be merged.
   */
  summary: AutoSummary | undefined;
  loading: boolean;
  /** What the next nurse reads besides, since no record says it. */
  untaken?: string;
  /** Handed over already, with what stood there then. */
  isGiven: boolean;
  note: string;
  /**
   * Gets the whole text at each change; the dialog puts it under this patient's id and leaves the
   * other notes alone.
   */
  onNote: (note: string) => void;
}

function PatientSummary({ bed, summary, loading, untaken, isGiven, note, onNote }: PatientSummaryProps) {
  // A summary comes as plain text or as a record. Plain text is wrapped as `{ summary }`, so that
  // one destructuring serves both; null and undefined become an empty record whose fields are all
  // undefined.
  const {
    aiNarrative,
    diagnosis,
    recommendations,
    news2,
    summary: text,
  } = typeof summary === 'string' ? ({ summary } as Exclude<AutoSummary, string | null>) : (summary ?? {});
  const name = bed.patientName || 'Patient';
  // The score is compared with undefined and not tested for truth, so a NEWS2 of 0 is shown as
  // well. Parts that are false or empty fall out of the line.
  return (
    <li>
      <Group justify="space-between" gap="xs">
        <strong>
          {bedInWords(bed)} — {name}
        </strong>
        <Text size="xs" c="dimmed">
          {[
            isGiven && 'Handed over',
            asText(bed.patient?.mrn),
            news2?.score !== undefined &&
              `NEWS2 ${scoreText({ ...news2, score: news2.score })}${scoreTime(news2)}`,
          ]
            .filter(Boolean)
            .join(' · ')}
        </Text>
      </Group>
      {loading && <Skeleton height={36} my={4} />}
      {summary && (
        <>
          {(aiNarrative || text) && <em>{aiNarrative || text}</em>}
          <p>
            <b>Diagnosis:</b> {diagnosis || 'N/A'} · <b>Condition:</b> {conditionOf(summary, bed)} ·{' '}
            <b>Recommendations:</b> {recommendations || '--'}
          </p>
        </>
      )}
      {summary === null && (
        <Text size="sm" c="yellow.8">
          The summary could not be loaded. Write what the next nurse has to know.
        </Text>
      )}
      {untaken && (
        <Text size="sm" c="critical.7" fw={600}>
          {untaken}
        </Text>
      )}
      <Textarea
        aria-label={`Nurse notes for ${name}`}
        placeholder={`Add nurse notes for ${name}...`}
        rows={2}
        disabled={isGiven}
        value={note}
        onChange={event => onNote(event.currentTarget.value)}
      />
    </li>
  );
}
