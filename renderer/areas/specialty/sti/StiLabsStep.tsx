import { Alert, Button, Checkbox, Chip, Group, Select, Text, TextInput } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useEffect, useMemo, useRef, useState } from 'react';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { counted } from '#core/display/counts';
import { asText, type Fields, isRecord, listOf } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { YesNoChoice } from '#ui/clinical/SegmentChoice';
import { DateInput } from '#ui/inputs/DateInput';
import type { LabChoice } from '../services/labChoices';
import type { StiLabTestSpec, StiVisit, StiVisitLab } from '../services/stiRecords';
import { humanizeKey, toOptionList } from '../shared/clinicHelpers';
import { matchStiLabTests } from '../shared/stiClinic';
import { useLabChoices } from '../shared/useLabChoices';
import { useRecordEntry } from '../shared/useRecordEntry';
import { isLocked, type StiVisitProps, takesResults, visitNow } from './stiContext';
import { STI_RESULT_SOURCES, summariseLabSync } from './stiWords';

interface LabEntry {
  isTaken: boolean;
  result: string;
  detail: Fields;
  pointOfCare: boolean;
  kitName: string;
  lotNumber: string;
  receivedAt: string;
  /** Somebody has looked at what the laboratory wrote. */
  reviewed: boolean;
}

/** An entry for each test, and whether none was done. */
type LabForm = Readonly<Record<string, LabEntry | boolean>>;
const NONE_DONE = ' none';

const EMPTY: LabEntry = {
  isTaken: false,
  result: '',
  detail: {},
  pointOfCare: false,
  kitName: '',
  lotNumber: '',
  receivedAt: '',
  reviewed: false,
};

const entryOf = ({ result, detail, pointOfCare, kitName, lotNumber, receivedAt }: StiVisitLab): LabEntry => ({
  isTaken: true,
  result,
  detail,
  pointOfCare,
  kitName,
  lotNumber,
  receivedAt,
  reviewed: false,
});

const labFormOf = ({ labs, labsNotDone }: Pick<StiVisit, 'labs' | 'labsNotDone'>): LabForm => ({
  ...Object.fromEntries(labs.map(each => [each.test, entryOf(each)])),
  [NONE_DONE]: labsNotDone,
});

const entryIn = (form: LabForm, test: string): LabEntry => {
  const entry = form[test];
  return typeof entry === 'object' ? entry : EMPTY;
};

/** After the signature only what was still open of a test is written: its result. */
const awaitsResult = (saved: StiVisitLab | undefined): boolean =>
  saved !== undefined && (!saved.result || saved.needsReview);

/** What is sent: the tests that were taken, and those that were ticked by mistake. */
function labsBody(
  form: LabForm,
  tests: readonly Pick<StiLabTestSpec, 'value'>[],
  saved: readonly StiVisitLab[],
): Fields[] {
  return tests.flatMap(({ value: test }): Fields[] => {
    const { isTaken, reviewed, ...entry } = entryIn(form, test);
    const before = saved.find(each => each.test === test);
    if (!isTaken) return before && !before.serviceRequestId ? [{ test, remove: true }] : [];
    return [
      {
        test,
        result: entry.result || null,
        detail: entry.detail,
        pointOfCare: entry.pointOfCare,
        kitName: entry.kitName || null,
        lotNumber: entry.lotNumber || null,
        receivedAt: entry.receivedAt || null,
        ...(before?.needsReview && reviewed && { reviewed: true }),
      },
    ];
  });
}

/** Rapid tests are written in here, others ordered from the laboratory; what it can't word is checked by a person. */
export function StiLabsStep(props: StiVisitProps) {
  const { client, visit } = props;
  const { catalogue, departmentId, enrolmentId, writes } = client;
  const tests = catalogue.labTests;
  const locked = isLocked(props);
  const isOpen = (test: string) =>
    !locked || (takesResults(props) && awaitsResult(visit.labs.find(each => each.test === test)));
  const stored = useMemo(() => labFormOf(visit), [visit]);
  const entry = useRecordEntry<LabForm>(
    stored,
    tests.map(({ value, label }) => ({
      label,
      fields: [value],
      text: form => entryIn(form, value).result || (entryIn(form, value).isTaken ? 'taken' : 'not taken'),
    })),
  );
  const [chosen, setChosen] = useState<Readonly<Record<string, string>>>({});
  const offered = useLabChoices(!locked);
  const labelOf = (test: string) => tests.find(({ value }) => value === test)?.label ?? test;
  const savedOf = (test: string) => visit.labs.find(each => each.test === test);
  const isWaiting = visit.labs.some(each => each.serviceRequestId && !each.observationId);
  const toReview = visit.labs.filter(({ needsReview }) => needsReview);
  const isTicked = tests.some(({ value }) => entryIn(entry.values, value).isTaken);

  const ask = () => departmentWorkspaceService.syncStiLabs(departmentId, enrolmentId, visit._id, {});
  // Whoever opens a visit finds the results that have come back, once.
  const asked = useRef(false);
  const lookQuietly = useRef(async () => {
    const answer = await ask().catch((): Partial<Fields> => ({}));
    const found = [answer.updated, answer.needsReview].some(list => listOf(list).length > 0);
    if (!found) return;
    await Promise.all([writes.after().reload ?? []].flat().map(each => each.reload()));
    writes.setNotice(summariseLabSync(answer));
  });
  const looks = takesResults(props) && isWaiting;
  useEffect(() => {
    if (!looks || asked.current) return;
    asked.current = true;
    void lookQuietly.current();
  }, [looks]);

  const save = async () => {
    const answer = await writes.run(async () => {
      const now = await visitNow(props);
      const form = await entry.settled(async () => labFormOf(now));
      const written = locked
        ? tests.filter(({ value }) => awaitsResult(now.labs.find(each => each.test === value)))
        : tests;
      const labs = labsBody(form, written, now.labs);
      const isNone = labs.every(({ remove }) => remove === true) && form[NONE_DONE] === true;
      return departmentWorkspaceService.updateStiVisit(departmentId, enrolmentId, visit._id, {
        labs,
        ...(!locked && { fields: { labsNotDone: isNone } }),
      });
    });
    if (answer) entry.saved();
  };
  const wanted = Object.entries(chosen).map(([test, lisTestCode]) => ({ test, lisTestCode }));
  const order = async () => {
    const answer = await writes.run(async () => {
      const made = await departmentWorkspaceService.orderStiLabs(departmentId, enrolmentId, visit._id, {
        tests: wanted,
      });
      const number = asText(made.lisRequestNumber);
      const said = `Ordered from the laboratory${number && ` (${number})`}: ${counted(wanted.length, 'test')}`;
      return { ...made, warnings: [said, ...listOf<string>(made.warnings)] };
    });
    if (answer) setChosen({});
  };
  const check = () =>
    writes.run(async () => {
      const answer = await ask();
      return { ...answer, warnings: [summariseLabSync(answer)] };
    });

  return (
    <div className="st-labs">
      <Text size="sm" c="dimmed">
        Tick the tests taken. Rapid tests done here: tick POC and write the result in. Others can be ordered
        from the laboratory; results come back here when the lab releases them. The syndromic approach is
        preferred: treat today, don't wait for results.
      </Text>
      {toReview.length > 0 && (
        <Alert color="yellow" icon={<IconAlertTriangle size={18} />} role="alert">
          Check {toReview.length === 1 ? 'this lab result' : 'these lab results'}:{' '}
          {toReview.map(({ test, lisValue }) => `${labelOf(test)} — lab reported "${lisValue}"`).join('; ')}.
          Choose the result and save.
        </Alert>
      )}
      {Boolean(offered.error) && !offered.data && (
        <Alert color="yellow" icon={<IconAlertTriangle size={18} />}>
          The laboratory catalogue could not be loaded, so tests can be written in but not ordered.{' '}
          <Button size="compact-xs" variant="white" onClick={() => void offered.reload()}>
            Try again
          </Button>
        </Alert>
      )}
      <YesNoChoice
        label="No labs done"
        value={entry.values[NONE_DONE] === true ? true : null}
        disabled={locked || isTicked}
        onChange={value => entry.change({ [NONE_DONE]: value === true })}
      />
      <table className="st-table">
        <thead>
          <tr>
            {['Test', 'Order from lab', 'Result', 'Detail', 'Point of care / kit / lot', 'Received'].map(
              title => (
                <th key={title} scope="col">
                  {title}
                </th>
              ),
            )}
          </tr>
        </thead>
        <tbody>
          {tests.map(test => (
            <LabRow
              key={test.value}
              test={test}
              saved={savedOf(test.value)}
              entry={entryIn(entry.values, test.value)}
              labels={catalogue.labResultLabels}
              locked={!isOpen(test.value)}
              settled={locked}
              offered={offered.data ?? (offered.error ? [] : undefined)}
              chosen={chosen[test.value]}
              onChoose={code => {
                const { [test.value]: _, ...others } = chosen;
                setChosen(code ? { ...others, [test.value]: code } : others);
              }}
              onChange={change =>
                entry.change({ [test.value]: { ...entryIn(entry.values, test.value), ...change } })
              }
            />
          ))}
        </tbody>
      </table>
      {tests.some(({ value }) => isOpen(value)) && (
        <Group gap="xs" mt="md">
          <Button loading={writes.busy} onClick={() => void save()}>
            Save labs
          </Button>
          {!locked && (
            <Button
              variant="default"
              disabled={writes.busy || wanted.length === 0}
              onClick={() => void order()}
            >
              Order {wanted.length || ''} from lab
            </Button>
          )}
          {isWaiting && (
            <Button variant="subtle" disabled={writes.busy} onClick={() => void check()}>
              Check for results
            </Button>
          )}
        </Group>
      )}
    </div>
  );
}

interface LabRowProps {
  test: StiLabTestSpec;
  saved: StiVisitLab | undefined;
  entry: LabEntry;
  labels: Readonly<Record<string, string>>;
  locked: boolean;
  /** The visit is signed: which tests were taken is written. */
  settled: boolean;
  /** The laboratory's tests; undefined while they load. */
  offered: readonly LabChoice[] | undefined;
  chosen: string | undefined;
  onChoose: (code: string) => void;
  onChange: (change: Partial<LabEntry>) => void;
}

function LabRow(props: LabRowProps) {
  const { test, saved, entry, labels, locked, settled, offered, chosen, onChoose, onChange } = props;
  const isOrdered = Boolean(saved?.serviceRequestId);
  const isOn = entry.isTaken || isOrdered;
  const resultLabel = (code: string) => labels[code] || humanizeKey(code);
  const mayOrder = !isOrdered && !settled && !saved?.result && !entry.pointOfCare;
  const matches = matchStiLabTests(test.value, offered ?? []);
  const needsLook = saved?.needsReview === true;
  return (
    <tr data-off={isOn ? undefined : true}>
      <td>
        <Checkbox
          label={test.label}
          checked={isOn}
          disabled={settled || isOrdered}
          onChange={event => onChange({ isTaken: event.currentTarget.checked })}
        />
        {saved?.resultSource && <small>{STI_RESULT_SOURCES.label(saved.resultSource)}</small>}
      </td>
      <td>
        {isOrdered && saved && (
          <small>
            Ordered {formatDateTime(saved.orderedAt)}
            {saved.lisRequestNumber && ` · ${saved.lisRequestNumber}`}
            {!saved.observationId && ' · waiting for the lab'}
          </small>
        )}
        {mayOrder && !offered && <small>Loading lab tests…</small>}
        {mayOrder && offered && matches.length === 0 && <small>Not offered by this lab</small>}
        {mayOrder && matches.length > 0 && (
          <Group gap={6} wrap="nowrap">
            <Checkbox
              aria-label={`Order ${test.label}`}
              checked={chosen !== undefined}
              onChange={event => onChoose(event.currentTarget.checked ? matches[0]!.code : '')}
            />
            {chosen && matches.length > 1 ? (
              <Select
                size="xs"
                aria-label={`Test of the laboratory for ${test.label}`}
                data={matches.map(({ code, name }) => ({ value: code, label: name }))}
                value={chosen}
                onChange={code => code && onChoose(code)}
                allowDeselect={false}
              />
            ) : (
              <small>{matches[0]!.name}</small>
            )}
          </Group>
        )}
      </td>
      <td data-check={needsLook || undefined}>
        <Select
          size="xs"
          aria-label={`Result of ${test.label}`}
          placeholder="Pending"
          data={test.results.map(value => ({ value, label: resultLabel(value) }))}
          value={entry.result || null}
          clearable
          disabled={locked || !isOn}
          onChange={result => onChange({ isTaken: true, result: result ?? '', reviewed: true })}
        />
        {saved?.lisValue && <small>Lab: {saved.lisValue}</small>}
        {needsLook && !locked && !entry.reviewed && (
          <Button
            size="compact-xs"
            variant="subtle"
            onClick={() => onChange({ isTaken: true, reviewed: true })}
          >
            {entry.result ? `Keep "${resultLabel(entry.result)}"` : 'Keep as pending'}
          </Button>
        )}
      </td>
      <td>
        {Object.entries(test.detail).map(([key, spec]) => (
          <Detail
            key={key}
            name={key}
            spec={spec}
            value={entry.detail[key]}
            disabled={locked || !entry.isTaken}
            onChange={value => {
              const { [key]: _, ...others } = entry.detail;
              onChange({ detail: value === undefined ? others : { ...others, [key]: value } });
            }}
          />
        ))}
      </td>
      <td>
        <Checkbox
          label="POC"
          aria-label={`${test.label} done here`}
          checked={entry.pointOfCare}
          disabled={locked || !entry.isTaken || isOrdered}
          onChange={event => onChange({ pointOfCare: event.currentTarget.checked })}
        />
        {entry.pointOfCare && (
          <Group gap={4} wrap="nowrap" mt={4}>
            <TextInput
              size="xs"
              aria-label={`Kit of ${test.label}`}
              placeholder="Kit"
              disabled={locked}
              value={entry.kitName}
              onChange={event => onChange({ kitName: event.currentTarget.value })}
            />
            <TextInput
              size="xs"
              aria-label={`Lot of ${test.label}`}
              placeholder="Lot"
              disabled={locked}
              value={entry.lotNumber}
              onChange={event => onChange({ lotNumber: event.currentTarget.value })}
            />
          </Group>
        )}
      </td>
      <td>
        <DateInput
          size="xs"
          aria-label={`Result of ${test.label} received on`}
          disabled={locked || !entry.isTaken || !entry.result}
          value={entry.receivedAt}
          onChange={event => onChange({ receivedAt: event.target.value })}
        />
      </td>
    </tr>
  );
}

interface DetailProps {
  name: string;
  /** A list of options, `{ multi: options }`, or anything for free text. */
  spec: unknown;
  value: unknown;
  disabled: boolean;
  onChange: (value: unknown) => void;
}

function Detail({ name, spec, value, disabled, onChange }: DetailProps) {
  const label = humanizeKey(name);
  if (isRecord(spec) && 'multi' in spec)
    return (
      <Chip.Group multiple value={listOf<string>(value)} onChange={onChange}>
        <Group gap={4} role="group" aria-label={label}>
          {toOptionList(listOf(spec.multi)).map(option => (
            <Chip key={option.value} value={option.value} size="xs" disabled={disabled}>
              {option.label}
            </Chip>
          ))}
        </Group>
      </Chip.Group>
    );
  if (Array.isArray(spec))
    return (
      <Select
        size="xs"
        aria-label={label}
        placeholder={label}
        data={toOptionList(spec)}
        value={asText(value) || null}
        clearable
        disabled={disabled}
        onChange={chosen => onChange(chosen ?? undefined)}
      />
    );
  return (
    <TextInput
      size="xs"
      aria-label={label}
      placeholder={label}
      disabled={disabled}
      value={asText(value)}
      onChange={event => onChange(event.currentTarget.value || undefined)}
    />
  );
}
