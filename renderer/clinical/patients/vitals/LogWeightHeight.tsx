/*
 * Lets a user enter a patient's weight and height, shows the body mass index as they type, and
 * saves the measurements. The fields show one draft: what was typed, else the last recorded
 * metrics once loaded, else an empty draft. Saving turns that draft into values and sends them. If
 * the server stores only one of the two, the dialog stays open and remembers which one, so that
 * the next try sends just the other. A full save hands the values to onSuccess and then closes the
 * dialog.
 */
import { Button, Group, SegmentedControl, Text, TextInput } from '@mantine/core';
import { IconScale } from '@tabler/icons-react';
import { useState } from 'react';
import { getUserDisplayName } from '#core/display/names';
import { idOf } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { patientService } from '../services/patientService';
import type { LogWeightHeightModalProps } from '../shared/vitals/LogWeightHeightModal';
import {
  bodyMassCategory,
  bodyMassIndex,
  draftOfMetrics,
  lastMetricsText,
  type MetricsDraft,
  metricsToSave,
  NO_METRICS,
} from './bodyMetricsRules';
import './vitals-entry.css';

/**
 * The names carry meaning beyond this table: change() matches the start of a draft key, such as
 * weightUnit, against the lower-cased names in stored. A new key must keep that prefix.
 */
const WANTED = [
  { name: 'weight', unit: 'weightUnit', label: 'Weight', units: ['kg', 'lb'], example: 'e.g. 70.5' },
  { name: 'height', unit: 'heightUnit', label: 'Height', units: ['cm', 'inch'], example: 'e.g. 175' },
] as const;

export function LogWeightHeight({ patient, onClose, onSuccess, visitLink }: LogWeightHeightModalProps) {
  const patientId = idOf(patient);
  // Stays undefined until the first edit, which is how the draft knows whether it may still follow
  // the loaded metrics.
  const [typed, setTyped] = useState<MetricsDraft>();
  // Holds 'Weight' or 'Height' after a save that only half succeeded, spelled as the server's
  // notSaved list spells them.
  const [stored, setStored] = useState<string[]>([]);
  const last = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: signal => patientService.getLatestBodyMetrics(patientId, signal),
  });
  // The first edit copies the whole draft into typed, so metrics that arrive later no longer
  // replace what is on screen.
  const draft = typed ?? (last.data ? draftOfMetrics(last.data) : NO_METRICS);
  // Worked out anew on each render from the draft, so index and category follow the fields without
  // state of their own. A null index leaves the category undefined, and the hint to enter both
  // values appears instead.
  const index = bodyMassIndex(draft);
  const category = index === null ? undefined : bodyMassCategory(index);

  const save = useAction(
    async () => {
      const values = metricsToSave(draft);
      if (!patientId) throw new Error('Missing patient reference.');
      // A measurement stored by an earlier try goes out as null. With 'Weight' in stored, a retry
      // sends weight null and only the height, so the weight is not recorded twice.
      const waiting = {
        ...values,
        weight: stored.includes('Weight') ? null : values.weight,
        height: stored.includes('Height') ? null : values.height,
      };
      // The catch covers the request alone and swaps its error for a general text. The error about
      // a partial save is thrown after it and so keeps its own wording.
      const { notSaved } = await patientService
        .recordBodyMetrics(patientId, { ...waiting, ...visitLink })
        .catch(() => Promise.reject(new Error('Could not save. Please try again.')));
      if (notSaved.length > 0) {
        // Whatever is not reported as unsaved counts as stored: notSaved of ['Height'] gives
        // stored ['Weight']. This must be set before the throw, which ends the run.
        setStored(['Weight', 'Height'].filter(name => !notSaved.includes(name)));
        throw new Error(`${notSaved.join(' and ')} could not be saved. Please try again.`);
      }
      // Returns the full values, not the reduced ones that were sent, so after a retry onSuccess
      // still gets both weight and height.
      return { ...values, bmi: index };
    },
    {
      onDone: values => {
        onSuccess?.(values);
        onClose();
      },
    },
  );

  // An edit makes its measurement unsaved again: weight and weightUnit both start with 'weight',
  // so either removes 'Weight' from stored and the next save sends it. Without this, a correction
  // made after a partial save would be left out.
  const change = (part: Partial<MetricsDraft>) => {
    setTyped({ ...draft, ...part });
    const touched = Object.keys(part);
    setStored(names => names.filter(name => !touched.some(key => key.startsWith(name.toLowerCase()))));
  };
  // Clearing typed brings back the last recorded metrics, and clearing stored lets both
  // measurements be sent again.
  const reset = () => {
    setTyped(undefined);
    setStored([]);
    save.clearError();
  };
  const lastText = last.data && lastMetricsText(last.data);
  // One day stands for both measurements; the day of the height is used only when the weight has
  // none.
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
      foot={
        <>
          <Button variant="default" onClick={onClose} disabled={save.busy}>
            Cancel
          </Button>
          <Button type="submit" disabled={save.busy || last.loading}>
            {save.busy ? 'Saving…' : last.loading ? 'Loading…' : 'Save'}
          </Button>
        </>
      }
    >
      {WANTED.map(({ name, unit, label, units, example }) => (
        <Group key={name} align="end" gap="xs" mb="md" wrap="nowrap">
          <TextInput
            label={label}
            inputMode="decimal"
            placeholder={example}
            value={draft[name]}
            onChange={event => change({ [name]: event.target.value })}
            flex={1}
          />
          <SegmentedControl
            aria-label={`Unit of ${name}`}
            data={[...units]}
            value={draft[unit]}
            onChange={value => change({ [unit]: value })}
            w={120}
          />
        </Group>
      ))}
      <Group className="bm-index" justify="space-between" mb="sm">
        <Text fw={600}>{index === null ? 'BMI' : index.toFixed(1)}</Text>
        {category ? (
          <Tag color={category.color}>{category.label}</Tag>
        ) : (
          <Text c="dimmed" size="sm">
            Enter weight & height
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
        </Group>
      )}
      <ActionError of={save} mb={0} />
    </Dialog>
  );
}
