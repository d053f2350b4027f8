/*
 * Draws a client's exposed infants as cards and holds the dialogs that add an infant, record a
 * test, change the details or remove a record. The cards read from `client.patient`; what the
 * dialogs save goes through `departmentWorkspaceService`, and `client.writes` supplies what
 * follows. Tests are stored as one whole list, so a save first reads the infant again through
 * `infantNow` and merges into what it finds. A final outcome closes a card: its medicines block,
 * its buttons and its overdue marks disappear.
 */
import { Alert, Button, Group, Select, Stack, Text, TextInput } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useState } from 'react';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { askAboutBirthWeight } from '#core/clinical/growth';
import { asText, type Fields } from '#core/kit/answers';
import { formatDay, today } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { SegmentChoice } from '#ui/clinical/SegmentChoice';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { ReasonDialog } from '#ui/dialogs/ReasonDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { DateInput } from '#ui/inputs/DateInput';
import { NumberField } from '#ui/inputs/NumberField';
import { PageCard } from '#ui/page/PageCard';
import { saying } from '../services/clinicAnswers';
import type { ExposedInfant } from '../services/hivRecords';
import { type HivClient, labelIn } from './hivContext';
import { InfantMedicines } from './InfantMedicines';

/**
 * The values are the codes kept in the record. `AddInfant` offers them as choices, and `whoIs`
 * looks up the label by code and writes it in lower case, so a code without an entry here drops
 * out of that line.
 */
const SEXES = [
  { value: 'F', label: 'Female' },
  { value: 'M', label: 'Male' },
];
/**
 * There is no entry for a sample without an answer: an empty result is what marks a test as
 * pending.
 */
const RESULTS = [
  { value: 'negative', label: 'Negative' },
  { value: 'positive', label: 'Positive' },
  { value: 'indeterminate', label: 'Indeterminate' },
];

/** Twins differ by little: so all that is known stands there. */
const whoIs = ({ name, dob, sex, birthWeightKg }: ExposedInfant) =>
  [
    name || 'Infant',
    SEXES.find(({ value }) => value === sex)?.label.toLowerCase(),
    `born ${formatDay(dob)}`,
    birthWeightKg && `${birthWeightKg} kg at birth`,
  ]
    .filter(Boolean)
    .join(', ');

/** The children of a client who were exposed, each until its final outcome is known. */
export function ExposedInfantsList({ client }: { client: HivClient }) {
  const { patient, canEdit } = client;
  // The dialog is mounted only while this is true, so closing it throws its component state away.
  const [isAdding, setIsAdding] = useState(false);
  return (
    <Stack gap="md" align="stretch">
      {canEdit && (
        <Group>
          <Button variant="light" onClick={() => setIsAdding(true)}>
            Add an exposed infant
          </Button>
        </Group>
      )}
      {patient.infants.length === 0 && <Text c="dimmed">No exposed infants recorded.</Text>}
      {patient.infants.map(infant => (
        <ExposedInfantCard key={infant._id} client={client} infant={infant} />
      ))}
      {isAdding && <AddInfant client={client} onClose={() => setIsAdding(false)} />}
    </Stack>
  );
}

/**
 * Creates a record: it passes `undefined` where the other saves pass `infant._id`. Sex, weight,
 * place, prophylaxis and feeding may stay empty; name and date of birth may not.
 */
function AddInfant({ client, onClose }: { client: HivClient; onClose: () => void }) {
  const { departmentId, enrolmentId, catalogue, writes, name, patient } = client;
  // The date of birth is filled in from the first birth whose day is exact. If the first entry is
  // marked "on or before" and the second is not, the second one's day is taken; if no entry is
  // exact, the field stays empty and `check` asks for it.
  const draft = useDraft({
    first: {
      name: '',
      sex: null as string | null,
      dob: patient.birthsToFollow.find(({ isOnOrBefore }) => !isOnOrBefore)?.day ?? '',
      birthWeightKg: '' as number | '',
      deliveryPlace: '',
      prophylaxis: '',
      prophylaxisStart: '',
      feeding: '',
    },
    // The name is trimmed before the test, so one made of spaces is refused too.
    check: ({ name: child, dob }) => ({
      ...(!child.trim() && { name: "The child's name" }),
      ...(!dob && { dob: 'When was it born?' }),
    }),
    // Fields left empty are sent as null rather than as an empty string. Sex and date of birth
    // travel unchanged in `...form`, sex as null when none was chosen.
    save: ({ name: child, birthWeightKg, deliveryPlace, prophylaxis, prophylaxisStart, feeding, ...form }) =>
      saying(
        departmentWorkspaceService.saveHivInfant(departmentId, enrolmentId, undefined, {
          ...form,
          name: child.trim(),
          birthWeightKg: birthWeightKg === '' ? null : birthWeightKg,
          deliveryPlace: deliveryPlace.trim() || null,
          prophylaxis: prophylaxis || null,
          prophylaxisStart: prophylaxisStart || null,
          feeding: feeding || null,
        }),
      ),
    ...writes.after(onClose),
  });
  // Read back from the draft because the form depends on them while it is filled in. The weight is
  // typed in kilograms but asked about in grams, so 3.2 becomes 3200; an empty weight is not asked
  // about. The start date appears once a prophylaxis other than `none` is chosen.
  const { prophylaxis, birthWeightKg } = draft.values;
  return (
    <FormDialog
      title="Add an exposed infant"
      sub={`of ${name}`}
      draft={draft}
      submit="Add infant"
      onClose={onClose}
    >
      <TextInput label="Child's name" maxLength={150} mb="sm" {...draft.field('name')} />
      <Group grow align="start" mb="sm">
        <SegmentChoice label="Sex" options={SEXES} {...draft.field('sex')} />
        <DateInput label="Date of birth" {...draft.field('dob')} />
        <NumberField
          label="Birth weight"
          unit="kg"
          min={0.3}
          max={7}
          asks={birthWeightKg === '' ? '' : askAboutBirthWeight(birthWeightKg * 1000)}
          {...draft.field('birthWeightKg')}
        />
      </Group>
      <TextInput label="Place of delivery" maxLength={200} mb="sm" {...draft.field('deliveryPlace')} />
      <Group grow align="start" mb="md">
        <Select
          label="Prophylaxis"
          placeholder="—"
          clearable
          data={catalogue.infant.prophylaxis}
          {...draft.field('prophylaxis')}
        />
        {prophylaxis && prophylaxis !== 'none' && (
          <DateInput label="Prophylaxis from" {...draft.field('prophylaxisStart')} />
        )}
        <Select
          label="Feeding"
          placeholder="—"
          clearable
          data={catalogue.infant.feeding}
          {...draft.field('feeding')}
        />
      </Group>
    </FormDialog>
  );
}

/**
 * An unknown code is shown as it stands. An empty result comes back empty, and the table relies on
 * that: its `||` then goes on to the pending text or the dash.
 */
const resultText = (result: string) => RESULTS.find(({ value }) => value === result)?.label ?? result;

type InfantTest = ExposedInfant['tests'][number];

interface CardProps {
  client: HivClient;
  infant: ExposedInfant;
}

/**
 * Shows one infant with its schedule and opens the dialogs for it. `canEdit` and a missing outcome
 * are both needed before anything here can be changed.
 */
export function ExposedInfantCard({ client, infant }: CardProps) {
  const { departmentId, enrolmentId, catalogue, canEdit, writes, name } = client;
  // One value for three dialogs, so that two can't be open at once; undefined means none is.
  const [open, setOpen] = useState<'test' | 'details' | 'remove'>();
  /** The test whose result is written in. */
  const [waiting, setWaiting] = useState<InfantTest>();
  // Both must be cleared together. "Add a test" sets only `open`, so a sample left in `waiting`
  // would turn the next new test into the result of the old one.
  const close = () => {
    setOpen(undefined);
    setWaiting(undefined);
  };
  const { schedule, risk, outcome, tests } = infant;
  // Compared with `step.due` as text, which works for days written year first. A step that is due
  // today is not overdue yet, and an empty due date has to be ruled out separately, because an
  // empty string sorts before any day.
  const now = today();
  // Tests that belong to no step of the schedule, told apart by sample date. With steps sampled on
  // days A and B and tests on A, B and C, only the test of day C gets a row of its own below the
  // steps.
  const extra = tests.filter(test => !schedule.steps.some(step => step.sampleDate === test.sampleDate));
  // What stands in the result cell of a sample without an answer. A step row knows only its sample
  // date, so the test behind it is looked up by that day; if none is found, or the card is closed
  // or read-only, the word "pending" stands there without a button.
  const pending = (sampleDate: string) => {
    // Tests that already have a result are skipped, so another one from the same day can't be
    // opened here as if it were waiting.
    const test = tests.find(each => !each.result && each.sampleDate === sampleDate);
    return (
      <>
        pending{' '}
        {test && canEdit && !outcome && (
          <Button
            size="compact-xs"
            variant="light"
            onClick={() => {
              // Set together with `open`, in one update: `AddTest` takes its first values from
              // `waiting` when it is mounted.
              setWaiting(test);
              setOpen('test');
            }}
          >
            Write result
          </Button>
        )}
      </>
    );
  };
  // Brings its own leading space, so that an empty date leaves nothing behind in the sentence, not
  // even a gap.
  const since = (date: string, word: string) => (date ? ` ${word}${formatDay(date)}` : '');
  // The result cell of a step has three cases: the result if there is one, "pending" if the step
  // is done without one, and a dash if it is not done. An extra test has no dash, as its row
  // exists because a sample was recorded.
  return (
    <PageCard
      title={infant.name || 'Infant'}
      room="Infant"
      flush
      tools={
        <small className="gc-hint">
          born {formatDay(infant.dob)}
          {infant.deliveryPlace && `, ${infant.deliveryPlace}`}
          {infant.birthWeightKg && `, ${infant.birthWeightKg} kg`}
          {infant.ageWeeks !== undefined && ` · ${infant.ageWeeks} weeks`}
          {infant.sex && ` · ${infant.sex}`}{' '}
          {outcome && (
            <Tag>
              {labelIn(catalogue.infant.outcomes ?? [], outcome)}
              {infant.outcomeDate && ` (${formatDay(infant.outcomeDate)})`}
            </Tag>
          )}
        </small>
      }
    >
      <div className="hv-infant">
        {schedule.alert && (
          <Alert color="red" role="alert" icon={<IconAlertTriangle size={18} />}>
            {schedule.alert}
          </Alert>
        )}
        {!outcome && risk.level === 'high' && (
          <Alert color="yellow" icon={<IconAlertTriangle size={18} />}>
            High-risk exposure: {risk.reasons.join('; ')}. AZT + NVP for 12 weeks.
          </Alert>
        )}
        <p>
          Prophylaxis: {labelIn(catalogue.infant.prophylaxis ?? [], infant.prophylaxis) || '—'}
          {since(infant.prophylaxisStart, 'from ')} · Feeding:{' '}
          {labelIn(catalogue.infant.feeding ?? [], infant.feeding) || '—'}
          {infant.breastfeedingEnded && ` (stopped ${formatDay(infant.breastfeedingEnded)})`} · CTX from:{' '}
          {formatDay(infant.ctxStart)}
        </p>
      </div>
      {!outcome && <InfantMedicines client={client} infant={infant} />}
      <table className="hv-tests">
        <thead>
          <tr>
            {['Test', 'Due', 'Done', 'Result'].map(title => (
              <th key={title} scope="col">
                {title}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {schedule.steps.map(step => (
            <tr key={step.key} data-done={step.done || undefined}>
              <td>{step.label}</td>
              <td>
                {formatDay(step.due, 'short', 'when breastfeeding has ended')}{' '}
                {!step.done && !outcome && step.due !== '' && step.due < now && (
                  <Tag color="critical">overdue</Tag>
                )}
              </td>
              <td>{formatDay(step.sampleDate)}</td>
              <td>{resultText(step.result) || (step.done ? pending(step.sampleDate) : '—')}</td>
            </tr>
          ))}
          {extra.map(test => (
            <tr key={`${test.kind} ${test.sampleDate}`}>
              <td>{labelIn(catalogue.infant.tests ?? [], test.kind)} (extra)</td>
              <td>—</td>
              <td>{formatDay(test.sampleDate)}</td>
              <td>{resultText(test.result) || pending(test.sampleDate)}</td>
            </tr>
          ))}
        </tbody>
      </table>
      {canEdit && !outcome && (
        <Group gap="xs" p="md" pt="sm">
          <Button size="xs" variant="light" onClick={() => setOpen('test')}>
            Add a test
          </Button>
          <Button size="xs" variant="default" onClick={() => setOpen('details')}>
            Prophylaxis, feeding, outcome
          </Button>
          <Button size="xs" variant="subtle" color="red" onClick={() => setOpen('remove')}>
            Remove…
          </Button>
        </Group>
      )}
      {open === 'test' && <AddTest client={client} infant={infant} waiting={waiting} onClose={close} />}
      {open === 'details' && <InfantDetails client={client} infant={infant} onClose={close} />}
      {open === 'remove' && (
        <ReasonDialog
          title={`Remove ${infant.name || 'this infant'}?`}
          sub={`${whoIs(infant)}; of ${name}`}
          message="For a record that was entered by mistake. The child is followed here no more."
          placeholder="Reason"
          danger
          confirmLabel="Remove"
          done="Removed"
          reload={writes.after().reload}
          onConfirm={reason =>
            departmentWorkspaceService.voidHivInfant(departmentId, enrolmentId, infant._id, reason)
          }
          onClose={close}
        />
      )}
    </PageCard>
  );
}

/** The infant as its server has it by now: a colleague may have added a test. */
async function infantNow({ client, infant }: CardProps): Promise<ExposedInfant> {
  const found = (await client.read()).infants.find(({ _id }) => _id === infant._id);
  // Stops the save before anything is sent, for instance when the record was removed while the
  // dialog stood open.
  if (!found) throw new Error('This infant is no longer there.');
  return found;
}

/**
 * Tells whether a stored test is the one being saved; the order of the arguments matters. The
 * stored date may carry a time, so only its first ten characters (YYYY-MM-DD) are compared. A
 * stored test without a result matches, and so does one with the same result. A stored negative
 * and a new positive of the same kind and day don't match, so both are kept.
 */
const isSameSample = (stored: Fields, { kind, sampleDate, result }: Fields) =>
  stored.kind === kind &&
  asText(stored.sampleDate).slice(0, 10) === sampleDate &&
  (!stored.result || stored.result === result);

interface AddTestProps extends CardProps {
  /** A sample that was taken: its result is written in. */
  waiting: InfantTest | undefined;
  onClose: () => void;
}

/**
 * Serves two tasks: with `waiting` it writes the result of a sample already taken, without it it
 * adds a new test.
 */
function AddTest({ client, infant, waiting, onClose }: AddTestProps) {
  const { departmentId, enrolmentId, catalogue, writes } = client;
  // A waiting sample brings its own kind and date. Otherwise the kind follows the schedule:
  // antibody if the next step is `antibody_final`, PCR in any other case, and the date is today.
  // The result starts empty in both.
  const draft = useDraft({
    first: {
      kind: (waiting?.kind ?? (infant.schedule.next === 'antibody_final' ? 'antibody' : 'pcr')) as
        | string
        | null,
      sampleDate: waiting?.sampleDate ?? today(),
      result: null as string | null,
    },
    // A new test may be saved without a result and is then listed as pending. Only when a result
    // is being written in must one be chosen.
    check: ({ kind, sampleDate, result }) => ({
      ...(waiting && !result && { result: 'Choose the result' }),
      ...(!kind && { kind: 'Which test?' }),
      ...(!sampleDate && { sampleDate: 'When was the sample taken?' }),
    }),
    // The list sent replaces nothing by itself, so it must hold the other tests as well as this
    // one. With three stored tests, one of them the waiting sample, two are kept and the finished
    // one is put behind them: three again, not four.
    save: async test => {
      // Read at the moment of saving, not taken from the `infant` that was drawn, whose list may
      // lack a colleague's test.
      const { storedTests } = await infantNow({ client, infant });
      // Kind and date can still be corrected while the result is written in. The sample as it was
      // before is therefore looked for too; without it, a corrected date would leave the old
      // pending entry beside the new one. It has no result, so it matches only a stored test that
      // still waits.
      const before = waiting && { kind: waiting.kind, sampleDate: waiting.sampleDate };
      return saying(
        departmentWorkspaceService.saveHivInfant(departmentId, enrolmentId, infant._id, {
          // The one that waits for its result, or that was saved although no answer came, is this one.
          tests: [
            ...storedTests.filter(
              each => !isSameSample(each, test) && !(before && isSameSample(each, before)),
            ),
            test,
          ],
        }),
      );
    },
    ...writes.after(onClose),
  });
  return (
    <FormDialog
      title={waiting ? 'Result of a test' : 'Add a test'}
      sub={whoIs(infant)}
      draft={draft}
      submit={waiting ? 'Save result' : 'Save test'}
      onClose={onClose}
    >
      <Group align="start" mb="sm" gap="lg">
        <SegmentChoice label="Test" options={catalogue.infant.tests ?? []} {...draft.field('kind')} />
        <DateInput label="Sample date" min={infant.dob} {...draft.field('sampleDate')} />
      </Group>
      <SegmentChoice label="Result" options={RESULTS} {...draft.field('result')} />
    </FormDialog>
  );
}

/**
 * Changes the fields of an infant that are not tests. Choosing an outcome here closes the
 * follow-up, so that save asks for confirmation first.
 */
function InfantDetails({ client, infant, onClose }: CardProps & { onClose: () => void }) {
  const { departmentId, enrolmentId, catalogue, writes } = client;
  const prompt = usePrompt();
  // Used for the first values and for the reading in `meanwhile`, so that both have the same
  // fields. A field added to the form belongs here.
  const formOf = (each: ExposedInfant) => ({
    prophylaxis: each.prophylaxis,
    prophylaxisStart: each.prophylaxisStart,
    ctxStart: each.ctxStart,
    feeding: each.feeding,
    breastfeedingEnded: each.breastfeedingEnded,
    outcome: each.outcome,
    outcomeDate: each.outcomeDate,
  });
  const draft = useDraft({
    first: formOf(infant),
    // The date is demanded only together with an outcome; its field isn't shown without one.
    check: ({ outcome, outcomeDate }) => ({
      ...(outcome && !outcomeDate && { outcomeDate: 'When was it known?' }),
    }),
    // The question comes before the request, so nothing is sent until it is answered. A save
    // without an outcome goes straight through.
    save: async form => {
      if (form.outcome) {
        // Names the steps not yet done. They are shown as a warning only for a negative outcome:
        // with four steps and one undone, that one label appears.
        const missing = infant.schedule.steps.filter(({ done }) => !done).map(({ label }) => label);
        const isSure = await prompt.confirm({
          title: `Close the follow-up of ${infant.name || 'this infant'}?`,
          message: (
            <>
              <b>{whoIs(infant)}</b>: {labelIn(catalogue.infant.outcomes ?? [], form.outcome)}. Nothing can be
              changed or added afterwards.
              {form.outcome === 'negative' && missing.length > 0 && (
                <Alert color="red" icon={<IconAlertTriangle size={18} />} mt="sm">
                  Not done yet: {missing.join(', ')}. Until then the child may still have HIV, or get it from
                  the milk.
                </Alert>
              )}
            </>
          ),
          confirmLabel: 'Save the final outcome',
          danger: true,
        });
        // Thrown, not returned: a plain return would let the promise resolve like a finished save.
        if (!isSure) throw new Error('Not saved yet.');
      }
      // The whole form is sent, with null for each empty field, so that a value cleared in the
      // dialog is cleared in the request as well.
      return saying(
        departmentWorkspaceService.saveHivInfant(
          departmentId,
          enrolmentId,
          infant._id,
          Object.fromEntries(Object.entries(form).map(([field, value]) => [field, value || null])),
        ),
      );
    },
    meanwhile: { read: async () => formOf(await infantNow({ client, infant })) },
    ...writes.after(onClose),
  });
  // None of the dates in this form can lie before the birth.
  const min = infant.dob;
  return (
    <FormDialog
      title="Prophylaxis, feeding, outcome"
      sub={whoIs(infant)}
      draft={draft}
      submit="Save"
      onClose={onClose}
    >
      <Group grow align="start" mb="sm">
        <Select
          label="Prophylaxis"
          placeholder="—"
          clearable
          data={catalogue.infant.prophylaxis}
          {...draft.field('prophylaxis')}
        />
        <DateInput label="Prophylaxis from" min={min} {...draft.field('prophylaxisStart')} />
        <DateInput label="Cotrimoxazole from" min={min} {...draft.field('ctxStart')} />
      </Group>
      <Group grow align="start" mb="sm">
        <Select
          label="Feeding"
          placeholder="—"
          clearable
          data={catalogue.infant.feeding}
          {...draft.field('feeding')}
        />
        <DateInput label="Breastfeeding stopped" min={min} {...draft.field('breastfeedingEnded')} />
      </Group>
      <Group grow align="start" mb="md">
        <Select
          label="Final outcome"
          placeholder="—"
          clearable
          data={catalogue.infant.outcomes}
          {...draft.field('outcome')}
        />
        {draft.values.outcome && <DateInput label="Outcome date" min={min} {...draft.field('outcomeDate')} />}
      </Group>
    </FormDialog>
  );
}
