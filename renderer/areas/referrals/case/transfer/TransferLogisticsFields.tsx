/*
 * Draws the fields for the call-ahead, the preparation, the drugs given and the journey. It holds
 * no state: values come from `form`, and an edit hands a complete new form to `onChange`. Small
 * helpers bind a field name to a text box, a time or a select, so the sections below mostly pair
 * names with labels. Nothing is checked here; validation and the conversion of times belong to the
 * rules module.
 */
import { Button, Checkbox, Select, Text, Textarea, TextInput } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { DateTimeInput } from '#ui/inputs/DateTimeInput';
import { CALL_AHEAD_OUTCOMES, STABILISATION_CHECKS, TRANSPORT_MODES } from '../../vocabulary';
import type { TransferDrug, TransferForm } from './transferRules';

interface TransferLogisticsFieldsProps {
  form: TransferForm;
  /**
   * Must store the form it is given, since the next edit builds on the `form` passed back in.
   */
  onChange: (form: TransferForm) => void;
  disabled?: boolean;
}

/**
 * Leaves out the two fields that are not plain text, so the helpers can read and write the rest as
 * strings.
 */
type TextName = Exclude<keyof TransferForm, 'stabilisation' | 'drugsGiven'>;

/** What was agreed, what was done before the patient left, and how they travel. */
export function TransferLogisticsFields({ form, onChange, disabled = false }: TransferLogisticsFieldsProps) {
  // Builds on the form of the current render: two calls within one event would both start from it,
  // and the second would undo the first. Related changes belong in one call.
  const change = (changes: Partial<TransferForm>) => onChange({ ...form, ...changes });
  // Returns props to be spread on an input. A missing value is shown as an empty text, which keeps
  // the input controlled from the start.
  const text = (name: TextName, label: string) => ({
    label,
    disabled,
    value: form[name] ?? '',
    onChange: (event: { currentTarget: { value: string } }) => change({ [name]: event.currentTarget.value }),
  });
  // `max` is handed on as it comes: ETA gives an empty text while the other times leave it
  // undefined, so the two cases stay distinct for the input.
  const time = (name: TextName, label: string, max?: string) => (
    <DateTimeInput
      label={label}
      disabled={disabled}
      max={max}
      value={form[name] ?? ''}
      onChange={event => change({ [name]: event.target.value })}
    />
  );
  // The select uses null for no choice and the form uses an empty text; the conversion goes both
  // ways.
  const choice = (name: TextName, label: string, data: { value: string; label: string }[]) => (
    <Select
      label={label}
      disabled={disabled}
      placeholder="—"
      clearable
      data={data}
      value={form[name] || null}
      onChange={value => change({ [name]: value ?? '' })}
    />
  );
  // A row is known by its place, as it has no id. The list and the changed row are copied, which
  // leaves the previous form intact for comparison with the one first opened.
  const changeDrug = (index: number, changes: Partial<TransferDrug>) =>
    change({
      drugsGiven: form.drugsGiven.map((drug, place) => (place === index ? { ...drug, ...changes } : drug)),
    });

  // Unticking stores false rather than removing the code, and a new drug row starts with an empty
  // name. Both are sorted out in the payload, which takes ticked checks and named drugs only.
  return (
    <div className="rf-fields">
      <Heading>Call-ahead</Heading>
      <div className="rf-pair">
        <TextInput {...text('callAheadContactName', 'Spoke to')} />
        <TextInput {...text('callAheadContactRole', 'Their role')} />
        <TextInput {...text('callAheadPhone', 'Phone')} />
        {time('callAheadAt', 'When')}
        <TextInput {...text('acceptingClinician', 'Accepting clinician')} />
        {choice('callAheadOutcome', 'Outcome of the call', CALL_AHEAD_OUTCOMES.options)}
        <TextInput {...text('triageCategory', 'Triage category')} />
      </div>
      <Textarea {...text('callAheadNotes', 'Call notes')} autosize minRows={2} maxRows={8} />

      <Heading>Before transfer</Heading>
      <fieldset className="rf-ticks" aria-label="Before transfer">
        {STABILISATION_CHECKS.options.map(({ value, label }) => (
          <Checkbox
            key={value}
            label={label}
            disabled={disabled}
            checked={form.stabilisation[value] ?? false}
            onChange={event =>
              change({ stabilisation: { ...form.stabilisation, [value]: event.currentTarget.checked } })
            }
          />
        ))}
      </fieldset>

      <Heading>Drugs given before transfer</Heading>
      {form.drugsGiven.map((drug, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: rows have no identifier of their own until they are saved
        <div key={index} className="rf-drug">
          {(['name', 'dose', 'route'] as const).map(field => {
            // Serves as placeholder, and with the row number as accessible name: the dose in the
            // second row, index 1, is read out as "Dose 2".
            const word = { name: 'Drug', dose: 'Dose', route: 'Route' }[field];
            return (
              <TextInput
                key={field}
                aria-label={`${word} ${index + 1}`}
                placeholder={word}
                disabled={disabled}
                value={drug[field] ?? ''}
                onChange={event => changeDrug(index, { [field]: event.currentTarget.value })}
              />
            );
          })}
          <DateTimeInput
            aria-label={`Time given ${index + 1}`}
            disabled={disabled}
            value={drug.at ?? ''}
            onChange={event => changeDrug(index, { at: event.target.value })}
          />
          <Button
            variant="subtle"
            size="xs"
            disabled={disabled}
            aria-label={`Remove ${drug.name || `drug ${index + 1}`}`}
            onClick={() => change({ drugsGiven: form.drugsGiven.filter((_, place) => place !== index) })}
          >
            Remove
          </Button>
        </div>
      ))}
      <div>
        <Button
          variant="default"
          size="xs"
          leftSection={<IconPlus size={14} />}
          disabled={disabled}
          onClick={() => change({ drugsGiven: [...form.drugsGiven, { name: '' }] })}
        >
          Add drug
        </Button>
      </div>

      <Heading>Transport</Heading>
      <div className="rf-pair">
        {choice('transportMode', 'Mode', TRANSPORT_MODES.options)}
        <TextInput {...text('transportProvider', 'Provider')} />
        <TextInput {...text('vehicle', 'Vehicle')} />
        <TextInput {...text('escortName', 'Escort')} />
        <TextInput {...text('escortCadre', 'Escort cadre')} />
        {time('departedAt', 'Left at')}
        {time('etaAt', 'ETA', '')}
      </div>
    </div>
  );
}

/**
 * A const may stand below its use here because it is read on rendering, after the module has been
 * evaluated.
 */
const Heading = ({ children }: { children: string }) => (
  <Text component="h4" fw={600} size="md" mt={4}>
    {children}
  </Text>
);
