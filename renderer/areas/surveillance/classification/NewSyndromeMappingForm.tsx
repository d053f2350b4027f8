/*
 * Collects a new syndrome mapping in a dialog and hands it to onCreate. The whole form is one
 * state object, begun from the empty mapping and whatever the caller gives as a start. The chosen
 * programme drives the second load, since indicators are asked for by its code. Saving turns the
 * form into a mapping through newMapping; the result is not judged here, and an error comes back
 * as a prop shown beside the buttons.
 */
import { Alert, Button, Checkbox, Group, Select, Stack, Textarea, TextInput } from '@mantine/core';
import { type FormEvent, useState } from 'react';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { NumberText } from '#ui/inputs/NumberText';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { surveillanceIndicatorOf, surveillanceProgrammeOf } from '../services/surveillanceProgramme';
import type { SyndromeMapping } from '../services/syndromeMapping';
import { categoryChoices, EMPTY_MAPPING, type MappingForm, newMapping } from './mappingRules';

interface NewSyndromeMappingFormProps {
  isOpen: boolean;
  onClose: () => void;
  /** Never fails: what went wrong comes back as `error`. */
  onCreate: (mapping: SyndromeMapping) => Promise<unknown>;
  error: string;
  /** What the form begins with, such as a code that has no mapping. */
  first?: Partial<MappingForm>;
}

/**
 * The inner form exists only while open, so each opening starts again from first and nothing typed
 * earlier is left.
 */
export const NewSyndromeMappingForm = ({ isOpen, ...others }: NewSyndromeMappingFormProps) =>
  isOpen ? <NewForm {...others} /> : null;

/**
 * Makes the options of a select, one for each value. The Map keeps the place of the first row with
 * a value but the label of the last, so two rows with code X give one option.
 */
const choices = (rows: readonly { _id: string; code: string; name: string }[] = []) => [
  ...new Map(
    rows.map(({ _id, code, name }) => {
      // A row without a code is chosen by its id. Code X with the name Fever reads "Fever (X)",
      // and without a name "X (X)".
      const value = code || _id;
      return [value, { value, label: `${name || value} (${value})` }];
    }),
  ).values(),
];

function NewForm({ onClose, onCreate, error, first }: Omit<NewSyndromeMappingFormProps, 'isOpen'>) {
  // Read on the first render only: a later change of first does not reach a form that is already
  // open.
  const [form, setForm] = useState<MappingForm>({ ...EMPTY_MAPPING, ...first });
  // Builds on the form of the current render, so a second call in the same event would undo the
  // first. Fields that change together go in one call, as the programme and its emptied indicator
  // do.
  const change = (changes: Partial<MappingForm>) => setForm({ ...form, ...changes });
  // Gives a text field its value and its handler by name, for the two fields that take the typed
  // text unchanged.
  const text = (name: 'description' | 'caseDefinition') => ({
    value: form[name],
    onChange: (event: FormEvent<HTMLInputElement | HTMLTextAreaElement>) =>
      change({ [name]: event.currentTarget.value }),
  });
  const programmes = useLoaded({
    load: async signal =>
      surveillanceProgrammeOf.list(await surveillanceApiClient.getProgrammes({ limit: 100 }, { signal })),
  });
  const { programCode } = form;
  // Waits for a programme. Choosing another one also empties indicatorCode, as an indicator of the
  // former programme may not belong to the new one.
  const indicators = useLoaded({
    choice: [programCode],
    when: programCode !== '',
    load: async signal =>
      surveillanceIndicatorOf.list(
        await surveillanceApiClient.listIndicators({ programCode, limit: 100 }, { signal }),
      ),
  });
  // Since onCreate does not reject, the action serves for the busy state here, not for telling
  // success or failure.
  const create = useAction(() => onCreate(newMapping(form)), { done: false });
  const couldNot = (failed: unknown, what: string) =>
    failed ? `The ${what} could not be loaded.` : undefined;
  // Unsaved changes are found by comparing JSON texts, which works because spreading over existing
  // keys keeps their order. A code of blanks alone neither enables Save nor gets through onSubmit,
  // which also covers the Enter key.
  return (
    <Dialog
      title="New Mapping"
      size={560}
      onClose={onClose}
      unsaved={JSON.stringify(form) !== JSON.stringify({ ...EMPTY_MAPPING, ...first })}
      onSubmit={() => form.code.trim() && void create.run()}
      busy={create.busy}
      foot={leave => (
        <>
          {error && (
            <Alert color="red" role="alert" flex={1} py={6}>
              {error}
            </Alert>
          )}
          <Button variant="default" onClick={leave}>
            Close
          </Button>
          <Button type="submit" loading={create.busy} disabled={!form.code.trim()}>
            Save
          </Button>
        </>
      )}
    >
      <Stack gap="sm">
        <Group grow align="flex-start">
          <TextInput
            label="ICD Code"
            placeholder="Search ICD code..."
            value={form.code}
            onChange={event => change({ code: event.currentTarget.value.toUpperCase() })}
          />
          <TextInput label="Description" placeholder="Auto-filled" {...text('description')} />
        </Group>
        <Select
          label="Syndrome Category"
          allowDeselect={false}
          data={categoryChoices('Select')}
          value={form.syndromeTag}
          onChange={syndromeTag => change({ syndromeTag: syndromeTag ?? '' })}
        />
        <Select
          label="Programme *"
          placeholder="Select programme…"
          clearable
          searchable
          description={couldNot(programmes.error, 'programmes')}
          data={choices(programmes.data)}
          value={programCode || null}
          onChange={code => change({ programCode: code ?? '', indicatorCode: '' })}
        />
        <Select
          label="Indicator *"
          placeholder={programCode ? 'Select indicator…' : 'Select programme first'}
          disabled={!programCode}
          clearable
          searchable
          description={couldNot(indicators.error, 'indicators')}
          data={choices(indicators.data)}
          value={form.indicatorCode || null}
          onChange={code => change({ indicatorCode: code ?? '' })}
        />
        <Textarea
          label="Case Definition Rule"
          rows={3}
          placeholder="Define symptoms..."
          {...text('caseDefinition')}
        />
        <Group align="flex-end" gap="lg">
          <NumberText
            label="Confidence"
            placeholder="0–100"
            unit="%"
            w={140}
            value={form.confidence}
            onChange={confidence => change({ confidence })}
          />
          <Checkbox
            label="MoH Notifiable"
            pb={8}
            checked={form.mohNotifiable}
            onChange={event => change({ mohNotifiable: event.currentTarget.checked })}
          />
        </Group>
      </Stack>
    </Dialog>
  );
}
