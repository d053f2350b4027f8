/*
 * Shows the dialog in which weight and height are measured anew, with the last recorded values
 * filled in for comparison. The fields show a draft made from those values until somebody changes
 * one, and from then on the typed draft. Beside it stand two lists of names: what was entered now
 * and what the server has already taken. Saving sends the entered values that are not yet stored,
 * so a half failed save can be repeated without recording anything twice. The body mass index and
 * the questions about unlikely values are worked out from the draft on each render.
 */
import { Button, Group, SegmentedControl, Text } from '@mantine/core';
import { IconScale } from '@tabler/icons-react';
import { useState } from 'react';
import { askAboutGrowth, askAboutSlip } from '#core/clinical/growth';
import { ageDaysOf } from '#core/clinical/vitalLimits';
import { getUserDisplayName } from '#core/display/names';
import { idOf } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Below } from '#ui/data/Below';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { NumberText } from '#ui/inputs/NumberText';
import { patientSex } from '#ui/people/patientIdentity';
import { latestBodyMetrics } from '../services/latestWeight';
import { patientService } from '../services/patientService';
import { useWholePatient } from '../shared/useWholePatient';
import type { LogWeightHeightModalProps } from '../shared/vitals/LogWeightHeightModal';
import { TakeBackDialog } from '../shared/vitals/TakeBackDialog';
import {
  bodyMassCategory,
  bodyMassIndex,
  draftOfMetrics,
  lastMetricsText,
  type Metric,
  type MetricsDraft,
  metricOf,
  metricsToSave,
  NO_METRICS,
  onlyEntered,
} from './bodyMetricsRules';
import './vitals-entry.css';

const WANTED = [
  { name: 'weight', unit: 'weightUnit', label: 'Weight', units: ['kg', 'lb'], example: 'e.g. 70.5' },
  { name: 'height', unit: 'heightUnit', label: 'Height', units: ['cm', 'inch'], example: 'e.g. 175' },
] as const;

/**
 * Eighteen years: 18 × 365.25 is 6574.5, rounded up to whole days.
 */
const ADULT_DAYS = 6575;

const NOTHING_NEW = 'These are the last recorded values. Enter what was measured now.';

export function LogWeightHeight({ patient, onClose, onSuccess, visitLink }: LogWeightHeightModalProps) {
  const patientId = idOf(patient);
  // Stays undefined until the first change, so the fields follow the loaded values, also after a
  // reload.
  const [typed, setTyped] = useState<MetricsDraft>();
  // What somebody measured now: the last value on record stands there only to compare.
  const [entered, setEntered] = useState<readonly Metric[]>([]);
  // What the server took in a save that failed in part. It is left out of the next try.
  const [stored, setStored] = useState<readonly Metric[]>([]);
  const [isTakingBack, setIsTakingBack] = useState(false);
  // Without a patient id nothing is loaded, and the form starts empty.
  const last = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: signal => latestBodyMetrics(patientId, signal),
  });
  // The index reads from this draft too, so a new weight is at once set against the last height.
  const draft = typed ?? (last.data ? draftOfMetrics(last.data) : NO_METRICS);
  const index = bodyMassIndex(draft);
  const lastText = last.data && lastMetricsText(last.data);
  // The words are those of adults; a child's index means something else at every age.
  const whole = useWholePatient(patient);
  // The full record is asked first, then the patient as the caller handed it over.
  const ageDays = ageDaysOf(whole) ?? ageDaysOf(patient);
  // An unknown age counts as adult, so the category is still shown then.
  const isAdult = (ageDays ?? Infinity) >= ADULT_DAYS;
  const category = index === null || !isAdult ? undefined : bodyMassCategory(index);

  const person = { ageDays, sex: patientSex(whole) };
  /** What the entered value makes one ask, by the last one on record. */
  const growthOf = (name: Metric) => {
    // Undefined until the field was changed, so a value that merely stands there from last time
    // raises no question.
    const value = entered.includes(name) ? metricOf(draft, name) : undefined;
    const before = last.data && metricOf(draftOfMetrics(last.data), name);
    const at = name === 'weight' ? last.data?.weightRecordedAt : last.data?.heightRecordedAt;
    if (value === undefined) return {};
    // The comparison needs both a value and its time. If one is missing, the value is judged
    // without a former one.
    const former = before && at ? { value: before, at } : undefined;
    const asks = askAboutSlip(name, value, person, former);
    // A suspected slip comes first. The remark on growth appears only when there is no such
    // question, so a field does not show both.
    return { asks, description: asks ? undefined : askAboutGrowth(name, value, person, former) };
  };

  const save = useAction(
    async () => {
      // Filled fields look ready to save, but they hold old values. Sending them would record an
      // old measurement as a new one.
      if (entered.length === 0 && lastText) throw new Error(NOTHING_NEW);
      // Worked out from all that was entered, including what an earlier try already stored,
      // because onSuccess is to get the whole set.
      const values = metricsToSave(onlyEntered(draft, entered));
      if (!patientId) throw new Error('Missing patient reference.');
      const waiting = entered.filter(name => !stored.includes(name));
      // If the call itself fails, its error is replaced by a general sentence and the stored list
      // stays as it was, so the same values are sent next time.
      const { notSaved } = await patientService
        .recordBodyMetrics(patientId, { ...metricsToSave(onlyEntered(draft, waiting)), ...visitLink })
        .catch(() => Promise.reject(new Error('Could not save. Please try again.')));
      if (notSaved.length > 0) {
        // The server names what failed by label, such as "Weight", hence the lower case. With
        // weight and height entered and "Weight" returned, height is marked as stored and the next
        // save sends weight alone.
        setStored(entered.filter(name => !notSaved.some(label => label.toLowerCase() === name)));
        throw new Error(`${notSaved.join(' and ')} could not be saved. Please try again.`);
      }
      // The index may join a new weight with the last recorded height, and it is not rounded here.
      return { ...values, bmi: index };
    },
    {
      done: 'Weight and height recorded',
      onDone: values => {
        onSuccess?.(values);
        onClose();
      },
    },
  );

  // Runs for a new number and for a new unit alike: choosing another unit also marks the
  // measurement as entered.
  const change = (name: Metric, part: Partial<MetricsDraft>) => {
    // Copies the whole draft, so the other field keeps its last value. It is still not counted as
    // entered.
    setTyped({ ...draft, ...part });
    // Removed before it is added, so a name stands in the list once however often the field
    // changes.
    setEntered(names => [...names.filter(each => each !== name), name]);
    // A value changed after it was stored is a new one and has to be sent again.
    setStored(names => names.filter(each => each !== name));
  };
  // Back to the last recorded values. All three states go together: a name left in the entered
  // list would send an old value as new.
  const reset = () => {
    setTyped(undefined);
    setEntered([]);
    setStored([]);
    save.clearError();
  };
  // One day stands for both values. The weight's day is taken if there is one.
  const lastDay = last.data?.weightRecordedAt ?? last.data?.heightRecordedAt;

  return (
    <Dialog
      title={
        <Group gap={8}>
          <IconScale size={20} /> Log Weight & Height
        </Group>
      }
      sub={getUserDisplayName(patient)}
      size={440}
      onClose={onClose}
      onSubmit={save.run}
      busy={save.busy}
      unsaved={entered.length > 0}
      foot={leave => (
        <>
          <Button variant="default" onClick={leave} disabled={save.busy}>
            Cancel
          </Button>
          {/* As wide from the start as its longest word: "Cancel" stays where it is. */}
          <Button type="submit" miw={104} disabled={save.busy || last.loading}>
            {save.busy ? 'Saving…' : last.loading ? 'Loading…' : 'Save'}
          </Button>
        </>
      )}
    >
      {/* What was measured last fills the fields, and has a line above the buttons. */}
      <Below of={[last]}>
        {WANTED.map(({ name, unit, label, units, example }) => (
          <Group key={name} align="start" gap="xs" mb="md" wrap="nowrap">
            <NumberText
              label={label}
              placeholder={example}
              value={draft[name]}
              onChange={text => change(name, { [name]: text })}
              flex={1}
              data-autofocus={name === 'weight' || undefined}
              {...growthOf(name)}
            />
            <SegmentedControl
              aria-label={`Unit of ${name}`}
              data={[...units]}
              value={draft[unit]}
              onChange={value => change(name, { [unit]: value })}
              w={120}
              mt={24}
            />
          </Group>
        ))}
        <Group className="bm-index" justify="space-between" mb="sm">
          <Text fw={600}>{index === null ? 'BMI' : index.toFixed(1)}</Text>
          {category ? (
            <Tag color={category.color}>{category.label}</Tag>
          ) : (
            <Text c="dimmed" size="sm">
              {index === null ? 'Enter weight & height' : 'No category under 18 years'}
            </Text>
          )}
        </Group>
        {lastText && (
          <Group gap="xs" mb="sm" mih={26}>
            <Text size="sm" c="dimmed">
              Last recorded {lastText}
              {lastDay && ` on ${formatDay(lastDay)}`}
            </Text>
            <Button variant="subtle" size="compact-xs" onClick={reset}>
              Reset
            </Button>
            <Button variant="subtle" size="compact-xs" onClick={() => setIsTakingBack(true)}>
              Take back
            </Button>
          </Group>
        )}
      </Below>
      <ActionError of={save} mb={0} />
      {isTakingBack && (
        <TakeBackDialog
          patient={patient}
          onClose={() => {
            setIsTakingBack(false);
            // The reading taken back may be the one that fills the fields, so the last values are
            // fetched again. What was typed stays.
            void last.reload();
          }}
        />
      )}
    </Dialog>
  );
}
