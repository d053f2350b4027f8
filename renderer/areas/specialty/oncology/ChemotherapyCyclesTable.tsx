/*
 * Shows the cycles of one chemotherapy course and lets somebody record, delay, omit or schedule
 * them. Each write goes through `run`, and the cycles are fetched anew just before it, so that a
 * change made elsewhere is noticed instead of overwritten. At most one row is open below its
 * cycle, as `DelayRow` or `RecordRow`; these hold what is typed and hand it up, while the table
 * does the writing and closes the row once that succeeded. What is typed in `RecordRow` is also
 * kept under a key of its cycle until it is saved.
 */
import { ActionIcon, Button, Select, Textarea, TextInput } from '@mantine/core';
import { IconX } from '@tabler/icons-react';
import { Fragment, useState } from 'react';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { WeightField } from '#areas/patients/shared/vitals/WeightField';
import { formatDay, today } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { SegmentChoice } from '#ui/clinical/SegmentChoice';
import { LEAVES_FORM } from '#ui/dialogs/innerForm';
import { keptTyping, useKeptTyping } from '#ui/dialogs/keptTyping';
import { mayLeave, useUnsaved } from '#ui/dialogs/unsaved';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { DateInput } from '#ui/inputs/DateInput';
import { holdsRefusedEntry } from '#ui/inputs/typedEntry';
import { InfoLabelField } from '../shared/clinicFields';
import { CycleDangers, NextCycleDangers, OpenCriticals, WeightChange } from './CycleDangers';
import {
  type CycleRecord,
  changedMeanwhile,
  cycleBody,
  cycleProblems,
  dayProblem,
  type Effect,
  EMPTY_RECORD,
  holdsChange,
  isLateCycle,
  isOpenCycle,
} from './cycleRules';
import {
  type ChemotherapyCourse,
  type ChemotherapyCycle,
  type OncologyCatalogue,
  oncologyPatientOf,
} from './oncologyRecords';
import { CYCLE_STATUSES, DOSE_MODIFICATIONS, TOXICITY_COLORS, toxicityLevel } from './oncologyWords';

/** Runs a write of the panel: once at a time, told on the panel if it fails; true when it is done. */
export type RunWrite = (write: () => Promise<unknown>, done: string) => Promise<boolean>;

interface ChemotherapyCyclesTableProps {
  departmentId: string;
  enrolment: { _id: string; patientId: string };
  /** Named in every question. */
  patient: string;
  course: ChemotherapyCourse;
  catalogue: OncologyCatalogue;
  /**
   * Without it the table is only read: neither the steps of a cycle nor the scheduling below are
   * shown.
   */
  canEdit: boolean;
  run: RunWrite;
  /**
   * Disables the buttons that start or abandon a write, so that no second one begins while the
   * first is under way.
   */
  busy: boolean;
}

/** With the day on which the cycle was due when somebody began. */
type Open = { cycle: string; due: string; kind: 'record' | 'delay' };

/** The cycles of one course: what was given and what it did, and the next one in its own row. */
export function ChemotherapyCyclesTable(props: ChemotherapyCyclesTableProps) {
  const { departmentId, enrolment, patient, course, catalogue, canEdit, run, busy } = props;
  // One value for the whole table, so opening one cycle closes the other.
  const [open, setOpen] = useState<Open>();
  // Undefined means the date field is closed; an empty string means it is open with no day chosen
  // yet. A check for truthiness would mix up the two.
  const [scheduling, setScheduling] = useState<string>();
  const prompt = usePrompt();
  const { cycles, plannedCycles, status } = course;
  // A term that the catalogue does not list is shown as it was stored, so the side-effect does not
  // vanish from the table.
  const effectLabel = (term: string) =>
    catalogue.toxicities.find(({ value }) => value === term)?.label ?? term;
  // Asks the service instead of using `course`, which is only as new as the last load. A course no
  // longer in the answer gives an empty list.
  const cyclesNow = async () => {
    const answer = await departmentWorkspaceService.oncologyPatient(departmentId, enrolment._id);
    return oncologyPatientOf(answer).courses.find(({ _id }) => _id === course._id)?.cycles ?? [];
  };
  // The common way for recording, delaying and omitting. `due` is the day the caller saw, and it
  // is compared with the day stored now before anything is sent. Resolves to true when the write
  // is done, and callers close their row only then.
  const change = (cycle: ChemotherapyCycle, due: string, body: object, done: string) =>
    run(async () => {
      const now = (await cyclesNow()).find(({ _id }) => _id === cycle._id);
      // The stored cycle already says what is to be written, for example after a first try that
      // arrived though its answer was lost. Returning here counts as done and sends nothing twice.
      // It has to come before the next check, which could take one's own earlier write for
      // somebody else's change.
      if (now && holdsChange(now, body)) return;
      const changed = now && changedMeanwhile(now, due);
      if (changed) {
        // Takes over the new day, so that a second try is compared with what the message has just
        // told. Without this the same refusal would come back at each try. An open row stays open
        // with its typing.
        setOpen(was => was && { ...was, due: now.scheduledDate });
        throw new Error(changed);
      }
      await departmentWorkspaceService.updateCycle(departmentId, enrolment._id, course._id, cycle._id, body);
    }, done);
  // The day is checked against the cycles fetched just now, since another one may have been added
  // after the table was loaded. A problem is thrown inside `run`, so it is told like a failed
  // write and nothing is sent.
  const schedule = async (scheduledDate: string) => {
    const isDone = await run(async () => {
      const problem = dayProblem(await cyclesNow(), scheduledDate);
      if (problem) throw new Error(problem);
      await departmentWorkspaceService.addCycle(departmentId, enrolment._id, course._id, { scheduledDate });
    }, `Cycle ${next} scheduled`);
    // After a failure the field stays open with the day in it, ready for another try.
    if (isDone) setScheduling(undefined);
  };
  // Has no open row, so the day last shown in the table serves as the one to compare with. It is
  // asked first, because `omitted` takes the cycle out of the follow-ups.
  const omit = async (cycle: ChemotherapyCycle) => {
    const isSure = await prompt.confirm({
      title: `Omit cycle ${cycle.cycleNumber} of ${patient}?`,
      message: `${course.regimen}, due ${formatDay(cycle.scheduledDate)}. It is not given any more, and leaves the follow-ups.`,
      confirmLabel: `Omit cycle ${cycle.cycleNumber}`,
      cancelLabel: 'Keep cycle',
      danger: true,
    });
    if (isSure)
      await change(cycle, cycle.scheduledDate, { status: 'omitted' }, `Cycle ${cycle.cycleNumber} omitted`);
  };
  /** Nobody is late for the cycles of a course that has ended. */
  const takesCycles = status === 'planned' || status === 'in_progress';
  // Counts every cycle in the list, whatever its status: with three listed, one of them omitted,
  // the next is 4. It serves only the wording, as `schedule` sends nothing but the day.
  const next = cycles.length + 1;
  /** What was typed at another cycle would go with its row. */
  const show = async ({ _id, scheduledDate }: ChemotherapyCycle, kind: Open['kind']) => {
    // `mayLeave` is waited for before the switch, because changing `open` unmounts the row that
    // holds the typing. If the answer is no, the open row stays as it is.
    if (await mayLeave()) setOpen({ cycle: _id, due: scheduledDate, kind });
  };
  // Needs both a course that still takes cycles and a cycle that is still open. The warnings about
  // results, medicines and weight therefore disappear when the course ends, even if an open cycle
  // was left behind; that one can still be recorded or omitted, but not delayed.
  const isAwaited = takesCycles && cycles.some(isOpenCycle);
  return (
    <>
      {isAwaited && <OpenCriticals patientId={enrolment.patientId} />}
      {isAwaited && <NextCycleDangers patientId={enrolment.patientId} regimen={course.regimen} />}
      {isAwaited && course.modality === 'chemotherapy' && (
        <WeightChange patientId={enrolment.patientId} cycles={cycles} />
      )}
      <table className="ch-cycles">
        <thead>
          <tr>
            {['Cycle', 'Due', 'Given', 'Status', 'Toxicity'].map(title => (
              <th key={title} scope="col">
                {title}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {cycles.length === 0 && (
            <tr>
              <td colSpan={5} className="ch-none">
                No cycles scheduled yet.
              </td>
            </tr>
          )}
          {cycles.map(cycle => {
            // Compared by id and not by object, so the row stays open when a reload brings new
            // cycle objects.
            const isOpen = open?.cycle === cycle._id;
            const isLate = takesCycles && isLateCycle(cycle, today());
            const { doseModification } = cycle;
            return (
              <Fragment key={cycle._id}>
                <tr data-open={isOpen || undefined}>
                  <td>
                    {cycle.cycleNumber}
                    {plannedCycles && ` / ${plannedCycles}`}
                  </td>
                  <td data-late={isLate || undefined}>
                    {formatDay(cycle.scheduledDate)}
                    {isLate && <small>overdue</small>}
                  </td>
                  <td>
                    {cycle.givenDate ? formatDay(cycle.givenDate) : '—'}
                    {doseModification && doseModification !== 'none' && (
                      <small>{DOSE_MODIFICATIONS.label(doseModification)}</small>
                    )}
                    {cycle.weightKg !== undefined && <small>{cycle.weightKg} kg</small>}
                  </td>
                  <td>{CYCLE_STATUSES.label(cycle.status)}</td>
                  <td>
                    {cycle.toxicities.length === 0 && cycle.status === 'given' && 'None recorded'}
                    {cycle.toxicities.map(({ term, grade, note }) => (
                      <Tag key={`${term} ${note}`} color={TOXICITY_COLORS[toxicityLevel(grade)]}>
                        {(term === 'other' && note) || effectLabel(term)} G{grade}
                      </Tag>
                    ))}
                    {cycle.notes && <small className="ch-notes">{cycle.notes}</small>}
                    {/* A cycle that is still to come has no toxicity yet: its steps take that place. */}
                    {canEdit && isOpenCycle(cycle) && !isOpen && (
                      <div className="ch-steps">
                        <Button
                          size="xs"
                          variant="light"
                          disabled={busy}
                          onClick={() => void show(cycle, 'record')}
                        >
                          Given…
                        </Button>
                        {takesCycles && (
                          <Button
                            size="xs"
                            variant="default"
                            disabled={busy}
                            onClick={() => void show(cycle, 'delay')}
                          >
                            Delay
                          </Button>
                        )}
                        <Button
                          size="xs"
                          variant="subtle"
                          color="gray"
                          disabled={busy}
                          onClick={() => void omit(cycle)}
                        >
                          Omit
                        </Button>
                      </div>
                    )}
                  </td>
                </tr>
                {isOpen && (
                  <tr>
                    <td colSpan={5}>
                      {open.kind === 'delay' ? (
                        <DelayRow
                          cycle={cycle}
                          busy={busy}
                          onClose={() => setOpen(undefined)}
                          onSave={async scheduledDate => {
                            // Worded before the write, from the day just chosen, since `cycle`
                            // still carries the old one.
                            const done = `Cycle ${cycle.cycleNumber} delayed to ${formatDay(scheduledDate)}`;
                            // Passes `open.due` and not `cycle.scheduledDate`: the table may have
                            // been reloaded since the row was opened, and then the newer day would
                            // hide that somebody else had moved the cycle.
                            if (await change(cycle, open.due, { status: 'delayed', scheduledDate }, done))
                              setOpen(undefined);
                          }}
                        />
                      ) : (
                        <RecordRow
                          cycle={cycle}
                          patientId={enrolment.patientId}
                          regimen={course.regimen}
                          catalogue={catalogue}
                          busy={busy}
                          onClose={() => setOpen(undefined)}
                          onSave={async record => {
                            const done = `Cycle ${cycle.cycleNumber} recorded`;
                            // As with a delay, the day seen at opening is compared, not the one of
                            // the latest load.
                            const isSaved = await change(cycle, open.due, cycleBody(record), done);
                            if (isSaved) setOpen(undefined);
                            // Handed back because `RecordRow` drops its kept typing only after a
                            // successful save.
                            return isSaved;
                          }}
                        />
                      )}
                    </td>
                  </tr>
                )}
              </Fragment>
            );
          })}
        </tbody>
      </table>
      {canEdit && takesCycles && (
        <div className="ch-next">
          {scheduling === undefined ? (
            <Button size="xs" variant="light" disabled={busy} onClick={() => setScheduling('')}>
              + Schedule cycle
            </Button>
          ) : (
            <>
              <b>Cycle {next} due</b>
              <DateInput
                size="xs"
                aria-label="Cycle due"
                max=""
                value={scheduling}
                onChange={event => setScheduling(event.target.value)}
              />
              <Button size="xs" disabled={busy || !scheduling} onClick={() => void schedule(scheduling)}>
                Schedule
              </Button>
              <Button
                {...LEAVES_FORM}
                size="xs"
                variant="default"
                disabled={busy}
                onClick={() => setScheduling(undefined)}
              >
                Cancel
              </Button>
            </>
          )}
          It is added to the patient's follow-ups.
        </div>
      )}
    </>
  );
}

interface DelayRowProps {
  cycle: ChemotherapyCycle;
  busy: boolean;
  onClose: () => void;
  /**
   * Gives no result back: the table itself closes the row after success, and after a failure the
   * chosen day is still here.
   */
  onSave: (day: string) => Promise<void>;
}

/**
 * Only collects the new day; checking and writing are done by `change` in the table. Days before
 * today cannot be picked.
 */
function DelayRow({ cycle, busy, onClose, onSave }: DelayRowProps) {
  // Begins empty instead of with the old date, so the button stays disabled until a day has been
  // chosen on purpose.
  const [day, setDay] = useState('');
  return (
    <div className="ch-delay">
      <b>New date</b>
      <DateInput
        aria-label="New cycle date"
        min={today()}
        max=""
        value={day}
        onChange={event => setDay(event.target.value)}
      />
      <Button disabled={busy || !day} onClick={() => void onSave(day)}>
        Delay cycle {cycle.cycleNumber}
      </Button>
      <Button {...LEAVES_FORM} variant="default" disabled={busy} onClick={onClose}>
        Cancel
      </Button>
    </div>
  );
}

interface RecordRowProps {
  cycle: ChemotherapyCycle;
  patientId: string;
  regimen: string;
  catalogue: OncologyCatalogue;
  busy: boolean;
  /**
   * Called through `guard.leave`, so unsaved typing is asked about before the row goes.
   */
  onClose: () => void;
  /** Answers whether it was saved. */
  onSave: (record: CycleRecord) => Promise<boolean>;
}

/**
 * The values stay numbers, as `grade` is stored and shown; only the labels are text.
 */
const GRADES = [1, 2, 3, 4, 5].map(value => ({ value, label: String(value) }));

/**
 * Holds the whole form in one `record`, which is replaced at every change and never altered in
 * place. `first` is the untouched state to which it is compared, and typing kept from an earlier
 * opening is laid over it. Submitting hands the record to the table, which answers whether it was
 * saved.
 */
function RecordRow({ cycle, patientId, regimen, catalogue, busy, onClose, onSave }: RecordRowProps) {
  // Reading and keeping must use the same key. The cycle id in it keeps the typing of one cycle
  // from turning up at another.
  const place = `chemotherapy cycle ${cycle._id}`;
  // State without a setter, so the same object lasts as long as the row. Built anew at each
  // render, it would never equal `record`, and an untouched form would count as changed.
  const [first] = useState<CycleRecord>(() => ({ ...EMPTY_RECORD, givenDate: today() }));
  // Kept typing lies over the defaults, so a field it lacks still has a value. The merge makes a
  // new object, and restored typing thus counts as unsaved from the start.
  const [record, setRecord] = useState(() => {
    const kept = keptTyping<CycleRecord>(place);
    return kept ? { ...first, ...kept } : first;
  });
  // Compares the objects, not their contents: a field changed and then changed back still counts
  // as unsaved.
  const guard = useUnsaved(record !== first);
  // Passing undefined while nothing was typed keeps a form that was merely opened from being
  // remembered.
  const forget = useKeptTyping(place, record === first ? undefined : record);
  // Builds on the `record` of this render, so two calls in one handler would lose the first.
  // Changes that belong together have to go in one call.
  const change = (changes: Partial<CycleRecord>) => setRecord({ ...record, ...changes });
  // Finds the side-effect by its key, as positions shift when one above it is removed.
  const changeEffect = (key: number, changes: Partial<Effect>) =>
    change({ effects: record.effects.map(each => (each.key === key ? { ...each, ...changes } : each)) });
  // Worked out at every render, so the list beside the buttons and the disabled submit follow the
  // typing at once.
  const problems = cycleProblems(record);
  // Forgets the kept typing only after success; after a failure it remains, even if the row is
  // closed.
  const save = async () => {
    if (await onSave(record)) forget();
  };
  return (
    <form
      className="ch-record"
      aria-label={`Record cycle ${cycle.cycleNumber}`}
      noValidate
      onSubmit={event => {
        // Otherwise the browser would submit the form itself and load the page anew.
        event.preventDefault();
        // The conditions are checked here as well as at the button. `holdsRefusedEntry` is asked
        // about the form element, as it looks at the fields and not at `record`.
        if (!busy && problems.length === 0 && !holdsRefusedEntry(event.currentTarget)) void save();
      }}
    >
      <p>
        Record this cycle as given — the date, any dose change, the patient's weight, and side-effects graded
        by CTCAE.
      </p>
      <div className="ch-dangers">
        <CycleDangers patientId={patientId} regimen={regimen} />
      </div>
      <div className="ch-left" inert={busy}>
        <InfoLabelField label="Given on" info="The date this cycle was actually given to the patient.">
          <DateInput
            aria-label="Given on"
            value={record.givenDate}
            onChange={event => change({ givenDate: event.target.value })}
          />
        </InfoLabelField>
        <InfoLabelField
          label="Weight (kg)"
          info="The patient's weight at this cycle, used to re-check body-surface-area dosing. Optional."
        >
          <WeightField
            patientId={patientId}
            label={undefined}
            aria-label="Cycle weight"
            placeholder="e.g. 62"
            min={1}
            max={400}
            decimals={1}
            value={record.weightKg}
            onChange={weightKg => change({ weightKg })}
          />
        </InfoLabelField>
        <div className="ch-dose">
          <SegmentChoice
            label="Dose adjustment"
            required
            options={DOSE_MODIFICATIONS.options}
            value={record.dose || null}
            onChange={dose => change({ dose: dose ?? '' })}
          />
          <small>Whether the planned dose was given in full, reduced, delayed or escalated this cycle.</small>
        </div>
        <Textarea
          className="ch-dose"
          label="Notes (optional)"
          aria-label="Cycle notes"
          autosize
          minRows={2}
          maxLength={2000}
          value={record.notes}
          onChange={event => change({ notes: event.currentTarget.value })}
        />
      </div>
      <fieldset className="ch-effects" inert={busy}>
        <legend>Side-effects since the last cycle (CTCAE grade)</legend>
        {record.effects.map(({ key, term, grade, note }, at) => (
          <div key={key}>
            <Select
              aria-label={`Toxicity ${at + 1}`}
              placeholder="Choose a side-effect"
              data={catalogue.toxicities}
              value={term || null}
              onChange={value => changeEffect(key, { term: value ?? '' })}
              searchable
            />
            <SegmentChoice
              label={`Toxicity ${at + 1} grade`}
              options={GRADES}
              value={grade}
              onChange={value => changeEffect(key, { grade: value })}
            />
            <ActionIcon
              aria-label={`Remove side-effect ${at + 1}`}
              onClick={() => change({ effects: record.effects.filter(each => each.key !== key) })}
            >
              <IconX size={16} />
            </ActionIcon>
            {term === 'other' && (
              <TextInput
                placeholder="Describe"
                aria-label={`Toxicity ${at + 1} note`}
                maxLength={200}
                error={note.trim() ? undefined : 'Say what it was.'}
                value={note}
                onChange={event => changeEffect(key, { note: event.currentTarget.value })}
              />
            )}
          </div>
        ))}
        <Button
          size="xs"
          variant="subtle"
          onClick={() => {
            // One more than the highest key, and 1 for an empty list. With keys 1 and 3 left after
            // a removal the next is 4, whereas counting the entries would give 3 a second time and
            // tie two rows together.
            const key = Math.max(0, ...record.effects.map(each => each.key)) + 1;
            // Begins without a term or a grade, so nothing is presumed about the side-effect
            // before somebody chooses.
            change({ effects: [...record.effects, { key, term: '', grade: null, note: '' }] });
          }}
        >
          + Side-effect
        </Button>
      </fieldset>
      <footer>
        {problems.length > 0 && <span>{problems.join(' · ')}</span>}
        <Button {...LEAVES_FORM} variant="default" disabled={busy} onClick={() => guard.leave(onClose)}>
          Cancel
        </Button>
        <Button type="submit" loading={busy} disabled={problems.length > 0}>
          Record cycle
        </Button>
      </footer>
    </form>
  );
}
