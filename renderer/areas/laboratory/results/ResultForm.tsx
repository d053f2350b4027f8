/*
 * Lets the values of a sample's tests be typed, judges them as they come and saves them. The lines
 * are built in layers: the tests give plain ones, the loaded results fill in what is known, and
 * the entries of the draft lie on top. The draft belongs to the caller, so it outlasts this form
 * when another dialog takes its place. Saving runs through checks and questions in a fixed order,
 * and a refusal throws before anything is sent. What `saveResults` returns goes to `onSaved`
 * together with the lines.
 */
import { Alert, Button, Checkbox, Select, Text, TextInput } from '@mantine/core';
import {
  type Dispatch,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  type SetStateAction,
  useCallback,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { readableUnits } from '#core/display/measures';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { tellDone } from '#ui/data/tellDone';
import { useAction } from '#ui/data/useAction';
import { useAllThere } from '#ui/data/useAllThere';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { Toast } from '#ui/feedback/Toast';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { isCompleted, type SampleRow } from '../collection/sampleRules';
import { labCatalogService, type TestNames } from '../services/labCatalogService';
import { labRequestsService } from '../services/labRequestsService';
import { labPatientName } from '../shared/requests/LabPatientCell';
import { useScans } from '../shared/samples/useScans';
import { FailedControls, missingInstrument, useFailedControls } from './FailedControls';
import { type Instrument, instrumentsFor, mayMeasure } from './instruments';
import { flagColumn, rangeColumn, testColumn } from './resultColumns';
import {
  asksForAlarm,
  hardlyPossible,
  isAbnormal,
  isAsDoubted,
  isCritical,
  isUnderAge,
  linesOfRequest,
  problemWith,
  type ResultEntryRow,
  savedText,
  withResults,
} from './resultRules';
import { SampleHead } from './SampleHead';
import { type SavedResults, saveResults } from './saveResults';

/**
 * A field that is absent leaves the line's own value showing. One that is present covers it, even
 * with undefined, which is how `change` takes back a tick.
 */
type Entered = Partial<Pick<ResultEntryRow, 'value' | 'abnormal' | 'critical'>>;

/** What was typed so far, by the lines' keys. */
export interface ResultDraft {
  entered: Readonly<Record<string, Entered>>;
  equipmentId: string;
  notes: string;
}
export const EMPTY_RESULTS: ResultDraft = { entered: {}, equipmentId: '', notes: '' };

interface ResultFormProps {
  sample: SampleRow;
  names: TestNames;
  instruments: readonly Instrument[];
  /** Whose tube carries a code. */
  findTube: (code: string) => SampleRow | undefined;
  draft: ResultDraft;
  onDraft: Dispatch<SetStateAction<ResultDraft>>;
  /**
   * Also called when a part could not be saved; `saved.failure` then says why.
   */
  onSaved: (saved: SavedResults, lines: readonly ResultEntryRow[]) => void;
  onClose: () => void;
}

const DONE = 'Results entered successfully. Request moved to dispatch queue.';

/** Enter leads to the next value that is missing, and at last to the button that saves. */
function toNextValue(event: KeyboardEvent<HTMLInputElement>): void {
  if (event.key !== 'Enter') return;
  // Without this the browser would submit the form at Enter in a text field.
  event.preventDefault();
  const form = event.currentTarget.form;
  const values = [...(form?.querySelectorAll<HTMLInputElement>('input[data-result]') ?? [])];
  const at = values.indexOf(event.currentTarget);
  // The search starts behind this input and wraps round: from the third of five it looks at 4, 5,
  // 1 and 2. The current one is left out even if it is empty, so Enter can pass over it.
  const next = [...values.slice(at + 1), ...values.slice(0, at)].find(input => !input.value.trim());
  (next ?? form?.querySelector<HTMLElement>('button[type="submit"]'))?.focus();
}

function columnsFor(change: (line: ResultEntryRow, entered: Entered) => void): Column<ResultEntryRow>[] {
  return [
    testColumn,
    {
      id: 'value',
      title: 'Result',
      width: 200,
      cell: line => (
        <TextInput
          aria-label={line.testName}
          data-result
          w={176}
          autoComplete="off"
          placeholder={line.formerly && `was ${line.formerly}`}
          rightSection={line.unit && <span className="lab-unit">{readableUnits(line.unit)}</span>}
          rightSectionWidth={line.unit ? 84 : undefined}
          classNames={{ input: 'lab-value' }}
          error={isCritical(line)}
          value={line.value}
          onChange={event => change(line, { value: event.currentTarget.value })}
          onKeyDown={toNextValue}
        />
      ),
    },
    rangeColumn,
    flagColumn,
    {
      id: 'abnormal',
      title: 'Abnormal',
      align: 'center',
      // The box shows what `isAbnormal` says of the line, not just the stored tick. A press writes
      // an explicit true or false into the draft, and the next typed value clears it again.
      cell: line => (
        <Checkbox
          aria-label={`${line.testName} is abnormal`}
          checked={isAbnormal(line)}
          onChange={event => change(line, { abnormal: event.currentTarget.checked })}
        />
      ),
    },
    {
      id: 'critical',
      title: 'Critical',
      align: 'center',
      cell: line => (
        <Checkbox
          aria-label={`${line.testName} is critical`}
          color="critical"
          checked={isCritical(line)}
          onChange={event => change(line, { critical: event.currentTarget.checked })}
        />
      ),
    },
  ];
}

/**
 * Takes a scanned code out of the values. It is compared as a whole, without the spaces around it:
 * for the code 12345 the value " 12345 " is emptied and 123456 stays. Ticks, notes and instrument
 * are kept.
 */
const withoutValue = (draft: ResultDraft, code: string): ResultDraft => ({
  ...draft,
  entered: Object.fromEntries(
    Object.entries(draft.entered).map(([key, line]) => [
      key,
      line.value?.trim() === code ? { ...line, value: '' } : line,
    ]),
  ),
});

const keyOfLine = ({ key }: ResultEntryRow) => key;

/** As soon as they are drawn, which may be a moment after they have come, the first missing one can be typed. */
function Values({ children }: { children: ReactNode }) {
  const table = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // Runs once after mounting, since later typing must not move the focus. If each value is
    // filled in, the first input gets it.
    const inputs = [...(table.current?.querySelectorAll<HTMLInputElement>('input[data-result]') ?? [])];
    (inputs.find(({ value }) => !value) ?? inputs[0])?.focus();
  }, []);
  return (
    <div className="lab-lines" ref={table}>
      {children}
    </div>
  );
}

interface AlarmQuestionProps {
  about: ResultEntryRow;
  /** Nothing: back to the form, where a slip can be mended before anybody is alarmed. */
  answer: (isCritical?: boolean) => void;
}

function AlarmQuestion({ about, answer }: AlarmQuestionProps) {
  // The second press of a double click was meant for the question before.
  const say = (isCritical: boolean) => (event: MouseEvent) => {
    // `detail` counts clicks in quick succession: the second of a double click carries 2 and is
    // dropped, while a press by keyboard carries 0 and passes.
    if (event.detail < 2) answer(isCritical);
  };
  return (
    <Dialog
      title={`${about.testName}: ${about.value.trim()}`}
      size={520}
      zIndex={2200}
      onClose={() => answer()}
      foot={
        <>
          <Button variant="default" mr="auto" data-autofocus onClick={() => answer()}>
            Go back
          </Button>
          <Button variant="default" onClick={say(false)}>
            It is not critical
          </Button>
          <Button color="red" onClick={say(true)}>
            It is critical
          </Button>
        </>
      }
    >
      <Text size="sm" mb="md">
        Germs here are treated at once. As critical it alarms whoever looks after the patient.
      </Text>
    </Dialog>
  );
}

/** One line for each value of a sample's tests, judged while it is typed. */
export function ResultForm(props: ResultFormProps) {
  const { sample, names, findTube, draft, onDraft, onSaved, onClose } = props;
  const prompt = usePrompt();
  const { entered, equipmentId, notes } = draft;
  const { requestId } = sample;
  const results = useLoaded({
    choice: [requestId],
    when: requestId !== '',
    load: signal => labRequestsService.getResults(requestId, signal),
  });
  const isInPlace = useAllThere(results);
  // Until the results are there, the hook falls back to an empty list of tests and asks for
  // nothing.
  const controls = useFailedControls(results.data);
  const catalogue = useLoaded({ load: () => labCatalogService.getAllTestsAcrossDepartments({ limit: 100 }) });
  // Works with an empty catalogue until that is loaded, and sorts the instruments out again once
  // it has come.
  const instruments = useMemo(
    () => instrumentsFor(props.instruments, sample.tests, catalogue.data ?? []),
    [props.instruments, sample.tests, catalogue.data],
  );
  const plain = useMemo(
    () => linesOfRequest(sample.tests, sample.testLabel, names),
    [sample.tests, sample.testLabel, names],
  );
  // What a copy on this device holds may have been corrected since.
  const collectedAt = results.fromCache ? '' : sample.collectionTime;
  const isChild = isUnderAge(sample.whose.patient);
  const known = useMemo(
    () => withResults(plain, results.data ?? [], collectedAt, isChild),
    [plain, results.data, collectedAt, isChild],
  );
  // An entry covers only the fields it has: `{ critical: true }` keeps the loaded value and
  // changes just the tick. Lines without an entry are passed on as the same objects.
  const lines = useMemo(
    () => known.map(line => (entered[line.key] ? { ...line, ...entered[line.key] } : line)),
    [known, entered],
  );
  const change = useCallback(
    ({ key }: ResultEntryRow, news: Entered) => {
      // A new value is judged anew, whatever was ticked for the former one.
      const marks = news.value === undefined ? undefined : { abnormal: undefined, critical: undefined };
      // The order of the spreads counts: the old entry, the cleared marks, then the news. Typing
      // 7.1 over a value of 3 ticked as critical leaves 7.1 and no tick, while ticking a box
      // leaves the value alone. The function form lets changes that follow one another closely
      // build on each other, as the answers given during a save do.
      onDraft(before => ({
        ...before,
        entered: { ...before.entered, [key]: { ...before.entered[key], ...marks, ...news } },
      }));
    },
    [onDraft],
  );
  // As long as `onDraft` stays the same function, so do `change` and this array, and typing gives
  // the table no new columns.
  const columns = useMemo(() => columnsFor(change), [change]);

  // Part of it may be saved after a failure: corrected then, it is no colleague's value.
  const tried = useRef<readonly ResultEntryRow[]>([]);
  // First come the checks that need nobody's answer, then the questions one by one, and
  // `saveResults` last. Each refusal throws, which is what keeps the later steps from running.
  const save = useAction(
    async () => {
      // Without a request id the button is enabled all the same, as `isKnown` is true then; this
      // is where the user learns the reason.
      if (!requestId) throw new Error('Cannot determine request ID for this sample.');
      // With none to choose from, the server keeps the results back until somebody says which it was.
      const unnamed = instruments.length > 0 && missingInstrument(controls, equipmentId);
      // A problem with the values is named before a missing instrument, and only one of them is
      // shown at a time.
      const problem = problemWith(lines) || unnamed;
      if (problem) throw new Error(problem);
      // Undefined if nothing is chosen or the id is not among the instruments on offer. Then the
      // question about an instrument out of service is skipped, and `isMeasuredThere` below says
      // yes for each line.
      const chosen = instruments.find(({ value }) => value === equipmentId);
      const isMeant =
        !chosen?.isOut ||
        (await prompt.confirm({
          title: `Measured on ${chosen.name}?`,
          message: 'It is out of service. It may have measured this sample before it was.',
          confirmLabel: 'It was measured there',
          cancelLabel: 'Choose another one',
          danger: true,
        }));
      if (!isMeant) throw new Error('Choose the instrument on which it was measured.');
      // Each entry is a phrase for the message; an empty list skips the question.
      const strange = hardlyPossible(lines);
      const isFound =
        strange.length === 0 ||
        (await prompt.confirm({
          title: strange.length > 1 ? 'Are these values right?' : 'Is this value right?',
          message: `${strange.join('. ')}. Compare it with the instrument, the unit and the tube.`,
          confirmLabel: 'It was measured so',
          cancelLabel: 'Correct it',
          danger: true,
        }));
      if (!isFound) throw new Error('Nothing was saved. Correct the value, or take another sample.');
      // Text is compared with nothing: only a person can say that somebody has to hear of it at once.
      const answered = new Map<string, boolean>();
      // The questions are put one after the other. Going back at any of them ends the whole save,
      // but the answers given before it are already in the draft.
      for (const line of lines.filter(asksForAlarm)) {
        const isAlarm = await prompt.show<boolean>(answer => <AlarmQuestion about={line} answer={answer} />);
        // Has to be compared with undefined: false is a proper answer, "It is not critical", and
        // must not stop the save.
        if (isAlarm === undefined) throw new Error('Nothing was saved yet.');
        answered.set(line.key, isAlarm);
        change(line, { critical: isAlarm });
      }
      // `change` shows only in the lines of a later render, while this run still holds the old
      // array. So the answers are laid over a copy, and that copy is what gets sent.
      const judged = lines.map(line =>
        answered.has(line.key) ? { ...line, critical: answered.get(line.key) } : line,
      );
      const copied = lines.filter(isAsDoubted).map(({ testName, formerly }) => `${testName} ${formerly}`);
      const isAnew =
        copied.length === 0 ||
        (await prompt.confirm({
          title: 'Measured again?',
          message: `${copied.join(', ')}: exactly this was found while a control had failed.`,
          confirmLabel: 'Measured again',
          cancelLabel: 'Measure first',
        }));
      if (!isAnew) throw new Error('Nothing was saved. Measure again, and enter what is found then.');
      const { sampleRejectedAt } = sample.whose;
      const before = tried.current;
      // Noted before the call, so that an attempt which fails halfway counts too. `before` was
      // taken first and therefore holds the lines of earlier attempts only; on the first one it is
      // empty.
      tried.current = [...before, ...lines];
      return saveResults({
        requestId,
        lines: judged,
        notes,
        equipmentId,
        // Asked per test, as a request can mix tests of which the chosen instrument measures only
        // some.
        isMeasuredThere: ({ testId, testCode }) =>
          !chosen || mayMeasure(chosen, { _id: testId, code: testCode }, catalogue.data ?? []),
        collectedAt,
        sampleRejectedAt,
        tried: before,
      });
    },
    {
      done: false,
      failed: 'Failed to enter results.',
      // With `done: false` the message is left to this place. A failure warns, and success is told
      // only if there are no notices and nothing is held back. `onSaved` follows in each case, so
      // the caller can decide what comes next.
      onDone: (saved, waits) => {
        if (saved.failure) Toast.error(`Some results are not saved yet: ${saved.failure}`);
        else if (saved.notices.length === 0 && !saved.heldBack) tellDone(DONE, waits);
        onSaved(saved, lines);
      },
    },
  );
  const [scanned, setScanned] = useState<{ text: string; isOther: boolean }>();
  // The draft to return to after a scan, not to be confused with the `before` inside `save`, which
  // holds lines. The first callback of `useScans` fills it. A quick scan puts this whole draft
  // back; after a slow one only values equal to the code are emptied, and the rest of what was
  // typed stays.
  const before = useRef(draft);
  useScans(
    () => {
      before.current = draft;
    },
    (code, isSlow) => {
      // What the scanner typed is no value.
      onDraft(isSlow ? withoutValue(draft, code) : before.current);
      const tube = findTube(code);
      // The sample's own barcode fits even if `findTube` doesn't know it. Any other code fits if
      // it leads to a tube with this sample's id.
      const isIt = code === sample.barcode || tube?.id === sample.id;
      setScanned(
        isIt
          ? { text: `${code}: this is the tube of this form.`, isOther: false }
          : {
              text: `${code} ${tube ? `belongs to ${labPatientName(tube.whose)}` : 'is another tube'}. Close this form first: nothing was entered.`,
              isOther: true,
            },
      );
    },
    typed => typed === sample.barcode || findTube(typed) !== undefined,
  );
  // Bars the submit button until the results are loaded. With an empty id nothing is ever loaded,
  // so waiting for data would have no end.
  const isKnown = requestId === '' || results.data !== undefined;
  // Nothing is typed before it is known which values a panel has, and what is critical.
  const values = (
    <Values>
      <DataTable label="Results" rows={lines} columns={columns} rowKey={keyOfLine} critical={isCritical} />
    </Values>
  );
  // Results found under a failed control; their tests are named in a warning below the table.
  const doubtful = (results.data ?? []).filter(({ failedControl }) => failedControl);
  const isCorrection = isCompleted(sample);
  // What was told stays told, unless it is changed.
  const critical = lines.filter(line => isCritical(line) && !(isCorrection && line.value === line.held));
  // Looks at the draft and not at the lines, so values that were merely loaded don't count as
  // unsaved work.
  const isTyped = Object.values(entered).some(({ value }) => value?.trim()) || notes.trim() !== '';

  // The same `values` stand in `Loaded` while it waits and afterwards, so the tests are listed
  // from the start. Instrument and notes keep their room but stay hidden until `isInPlace`.
  return (
    <Dialog
      title={isCorrection ? 'Correct results' : 'Enter Results'}
      size={960}
      onClose={onClose}
      onSubmit={() => void save.run()}
      unsaved={isTyped}
      busy={save.busy}
      foot={leave => (
        <>
          <span className="lab-foot-note" role="status">
            {critical.length > 0 &&
              `${critical.map(line => [line.testName, savedText(line), readableUnits(line.unit)].filter(Boolean).join(' ')).join(', ')} ${
                critical.length > 1 ? 'are' : 'is'
              } critical. Once saved, tell the clinician.`}
          </span>
          <Button variant="default" onClick={leave} disabled={save.busy}>
            Cancel
          </Button>
          <Button type="submit" loading={save.busy} disabled={!isKnown}>
            Save Results
          </Button>
        </>
      )}
    >
      <SampleHead sample={sample} />
      {scanned && (
        <Alert role="alert" color={scanned.isOther ? 'critical' : 'good'} mb="sm">
          {scanned.text}
        </Alert>
      )}
      <ActionError of={save} />
      {/* What is typed while it is being sent would be neither sent nor seen again. */}
      <div inert={save.busy}>
        <Loaded
          from={results}
          failed="Units, ranges and critical limits could not be loaded."
          waiting={values}
        >
          {() => values}
        </Loaded>
        {lines.some(({ held }) => held) && (
          <Text size="sm" mt="sm">
            {isCorrection
              ? 'These values were saved before. What you change takes their place, until the results are dispatched.'
              : 'Values that were saved before are filled in, but the result is not released yet. Check them and save.'}
          </Text>
        )}
        {doubtful.length > 0 && (
          <Alert role="alert" color="warning" mt="sm">
            {doubtful.map(({ testName }) => testName).join(', ')}: found while a control had failed. Measure
            again, and enter what is found then.
          </Alert>
        )}
        <FailedControls controls={controls} equipmentId={equipmentId} instruments={instruments} />
        {/* The lines above would push them away. */}
        <div className="lab-below" style={{ visibility: isInPlace ? undefined : 'hidden' }}>
          <Select
            label="Instrument"
            withAsterisk={Boolean(controls?.length)}
            placeholder="None"
            clearable
            data={instruments}
            value={equipmentId || null}
            onChange={value => onDraft({ ...draft, equipmentId: value ?? '' })}
          />
          <TextInput
            label="Notes"
            placeholder="Optional"
            value={notes}
            onChange={event => onDraft({ ...draft, notes: event.currentTarget.value })}
          />
        </div>
      </div>
    </Dialog>
  );
}
