/*
 * Leads through four steps to declare a data breach, with one form object shared by all of them.
 * Each step gets the form, the errors and a change function as FieldsProps and holds no state of
 * its own, so moving between steps loses nothing. Every move goes through go, which stops at the
 * first earlier step that lacks something. The last step shows the whole form through BreachFacts,
 * and submitting there sends it. What is typed is kept as a draft under KEPT and forgotten once
 * the declaration succeeds.
 */
import { Button, Checkbox, Select, SimpleGrid, Textarea, TextInput } from '@mantine/core';
import { type ReactNode, useState } from 'react';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { Dialog } from '#ui/dialogs/Dialog';
import { keptTyping, useKeptTyping } from '#ui/dialogs/keptTyping';
import { DateInput } from '#ui/inputs/DateInput';
import { NumberField } from '#ui/inputs/NumberField';
import { Steps } from '#ui/page/Steps';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { BreachFacts } from './BreachFacts';
import {
  BREACH_CHOICES,
  BREACH_DATA_CATEGORIES,
  BREACH_SEVERITIES,
  type BreachErrors,
  type BreachForm,
  breachStepErrors,
  EMPTY_BREACH,
} from './breachRules';
import './audit.css';

/**
 * The position counts: contents below and breachStepErrors go by the same index, so a step that is
 * added or moved has to change in all three.
 */
const STEPS = ['What happened', 'Scope', 'Containment', 'Declare'];
const KEPT = 'surveillance breach';

interface FieldsProps {
  form: BreachForm;
  errors: BreachErrors;
  change: (changes: Partial<BreachForm>) => void;
}

/**
 * Keeps the names whose value is a text and turns the others into never, which drops out of the
 * union. 'facility' stays, 'dataCategories' does not, so bound and chosen cannot be given a list
 * by mistake.
 */
type TextName = {
  [Name in keyof BreachForm]: BreachForm[Name] extends string ? Name : never;
}[keyof BreachForm];

/** The properties of a field that holds a text. */
const bound = ({ form, errors, change }: FieldsProps, name: TextName) => ({
  value: form[name],
  error: errors[name],
  withAsterisk: true,
  // Expects an event, as text and date inputs send it. A Select hands over the value itself and
  // needs chosen.
  onChange: (event: { target: { value: string } }) => change({ [name]: event.target.value }),
});
/**
 * Fits bound to a Select, which knows no choice as null where the form has an empty text: ''
 * becomes null on the way in, and null becomes '' on the way out. value and onChange must come
 * after the spread, or those of bound would win.
 */
const chosen = (fields: FieldsProps, name: TextName) => ({
  ...bound(fields, name),
  value: fields.form[name] || null,
  onChange: (value: string | null) => fields.change({ [name]: value ?? '' }),
});

/**
 * The checkbox group hands over the complete new list of categories, so it replaces the old one
 * and nothing is merged.
 */
const Happened = (fields: FieldsProps) => (
  <>
    <SimpleGrid cols={2}>
      <Select label="Type of breach" data={BREACH_CHOICES.breachType} {...chosen(fields, 'breachType')} />
      <Select label="Severity" data={BREACH_SEVERITIES} {...chosen(fields, 'severity')} />
      <DateInput label="Discovered" {...bound(fields, 'discoveredAt')} />
      <TextInput label="Facility" {...bound(fields, 'facility')} />
    </SimpleGrid>
    <Checkbox.Group
      mt="md"
      label="Data concerned"
      withAsterisk
      error={fields.errors.dataCategories}
      value={fields.form.dataCategories}
      onChange={dataCategories => fields.change({ dataCategories })}
    >
      <SimpleGrid cols={2} mt="xs" spacing="xs">
        {BREACH_DATA_CATEGORIES.map(({ value, label }) => (
          <Checkbox key={value} value={value} label={label} />
        ))}
      </SimpleGrid>
    </Checkbox.Group>
  </>
);

/**
 * The number of records is wired by hand, because NumberField passes the value and not an event,
 * and the field is not a text that bound would take.
 */
const Scope = (fields: FieldsProps) => (
  <>
    <SimpleGrid cols={3} mb="md">
      <NumberField
        label="Records affected"
        withAsterisk
        decimals={0}
        min={0}
        value={fields.form.affectedRecords}
        error={fields.errors.affectedRecords}
        onChange={affectedRecords => fields.change({ affectedRecords })}
      />
      <Select label="Kind of records" data={BREACH_CHOICES.recordsType} {...chosen(fields, 'recordsType')} />
      <Select
        label="Sensitivity"
        data={BREACH_CHOICES.dataSensitivityLevel}
        {...chosen(fields, 'dataSensitivityLevel')}
      />
    </SimpleGrid>
    <Textarea
      label="Whose data, and how far it got"
      rows={3}
      mb="md"
      {...bound(fields, 'scopeDescription')}
    />
    <Textarea label="What happened" rows={4} {...bound(fields, 'incidentDescription')} />
  </>
);

const Containment = (fields: FieldsProps) => (
  <>
    <SimpleGrid cols={2} mb="md">
      <Select
        label="Containment"
        data={BREACH_CHOICES.containmentStatus}
        {...chosen(fields, 'containmentStatus')}
      />
      <DateInput label="First action taken on" {...bound(fields, 'actionInitiatedDate')} />
    </SimpleGrid>
    <Textarea label="Actions taken" rows={5} {...bound(fields, 'actionsTaken')} />
  </>
);

interface BreachDeclarationWizardProps {
  onClose: () => void;
  onDeclared: () => void;
}

/** Declares that data got into the wrong hands: what happened, how far, what was done, and then all of it once more. */
export function BreachDeclarationWizard({ onClose, onDeclared }: BreachDeclarationWizardProps) {
  // The draft is laid over the empty form, so a field it lacks still has its empty value. The
  // function form makes React read the draft on the first render only.
  const [form, setForm] = useState<BreachForm>(() => ({ ...EMPTY_BREACH, ...keptTyping<BreachForm>(KEPT) }));
  const [step, setStep] = useState(0);
  // Set by go alone: a message stays while the field is being corrected and goes away with the
  // next move.
  const [errors, setErrors] = useState<BreachErrors>({});
  // The comparison depends on the order of the keys. It holds because the form starts from
  // EMPTY_BREACH and later changes overwrite keys in place. Clearing every field by hand therefore
  // counts as untyped again.
  const isTyped = JSON.stringify(form) !== JSON.stringify(EMPTY_BREACH);
  const forget = useKeptTyping(KEPT, isTyped ? form : undefined);

  // Only the copy that is sent has its facility trimmed: ' North ' goes out as 'North', while the
  // form keeps what was typed.
  const declare = useAction(
    () => surveillanceApiClient.declareBreach({ ...form, facility: form.facility.trim() }),
    {
      done: 'Data breach declared',
      failed: 'The breach could not be declared.',
      // The draft goes first, so the next declaration does not open with this one's text. A failed
      // attempt gets here not at all and keeps both the form and the draft.
      onDone: () => {
        forget();
        onDeclared();
        onClose();
      },
    },
  );

  /** Leads to a step, or to the first one before it that lacks something. */
  const go = (to: number) => {
    // Checks only the steps before the target. From step 0, go(3) with a gap in step 1 lands on
    // step 1 and shows its errors. Going back to 0 checks nothing, so findIndex gives -1, the
    // errors are cleared and the move succeeds.
    const open = STEPS.findIndex((_, at) => at < to && Object.keys(breachStepErrors(at, form)).length > 0);
    setErrors(open >= 0 ? breachStepErrors(open, form) : {});
    setStep(open >= 0 ? open : to);
  };
  // Merges onto the form of this render, so fields that change together belong in one call; a
  // second call in the same event would undo the first.
  const fields: FieldsProps = { form, errors, change: changes => setForm({ ...form, ...changes }) };
  // affectedRecords may still be empty in the form, while BreachFacts needs a number, hence the 0.
  const contents: ReactNode[] = [
    <Happened key="happened" {...fields} />,
    <Scope key="scope" {...fields} />,
    <Containment key="containment" {...fields} />,
    <BreachFacts key="summary" breach={{ ...form, affectedRecords: form.affectedRecords || 0 }} />,
  ];
  // The last step is reached only through go(3), which checks steps 0 to 2, and it has no inputs
  // that could change the form afterwards. That is why submitting here runs declare directly.
  const isLast = step === STEPS.length - 1;
  return (
    <Dialog
      title="Declare a data breach"
      size={760}
      onClose={onClose}
      busy={declare.busy}
      unsaved={isTyped}
      onSubmit={() => (isLast ? void declare.run() : go(step + 1))}
      foot={leave => (
        <>
          <Button variant="default" mr="auto" disabled={declare.busy} onClick={leave}>
            Cancel
          </Button>
          {step > 0 && (
            <Button variant="default" disabled={declare.busy} onClick={() => go(step - 1)}>
              Previous
            </Button>
          )}
          <Button type="submit" color={isLast ? 'red' : undefined} loading={declare.busy}>
            {isLast ? 'Declare breach' : 'Next'}
          </Button>
        </>
      )}
    >
      <ActionError of={declare} />
      <Steps
        at={String(step)}
        onAt={id => go(Number(id))}
        steps={STEPS.map((label, at) => ({ id: String(at), label, content: contents[at], done: at < step }))}
      />
    </Dialog>
  );
}
