/*
 * Shows the clinic's form controls together in one card, as a working example. One state object
 * holds all answers by field name, and `field` ties a control to its entry there.
 */
import { useState } from 'react';
import { PageCard } from '#ui/page/PageCard';
import {
  ClinicChips,
  ClinicChoice,
  ClinicDateInput,
  ClinicField,
  ClinicGrid,
  ClinicNumberInput,
  ClinicSegmented,
  ClinicTextInput,
  ClinicYesNo,
  InfoLabelField,
  SearchableSelect,
} from './clinicFields';
import { toOptionList } from './clinicHelpers';

const RISKS = toOptionList(['low', 'moderate', 'high']);
const SYMPTOMS = toOptionList(['discharge', 'ulcer', 'pain', 'itching', 'fever']);
const METHODS = toOptionList(['none', 'condom', 'pill', 'injection', 'implant', 'coil']);
/**
 * Written out in full, because these options carry a `code` beside value and label.
 */
const FINDINGS = [
  { value: 'N', code: 'N', label: 'Normal' },
  { value: 'ABN', code: 'ABN', label: 'Abnormal' },
  { value: 'ND', code: 'ND', label: 'Not done' },
];

/** Everything that a clinic's form is made of; nothing is chosen before somebody chooses. */
export function ClinicFieldsExample() {
  // `never` fits the value type of every control, so one object can serve dates, numbers and lists
  // without a type for each. At run time an entry is undefined until somebody chooses.
  const [form, setForm] = useState<Record<string, never>>({});
  // Give each control a name of its own: two with the same name would share one answer. The chips
  // take `values` instead of `value`, so they use only `onChange` from here.
  const field = (name: string) => ({
    value: form[name],
    // Builds on the latest state, so two changes in quick succession don't undo each other.
    onChange: (value: unknown) => setForm(before => ({ ...before, [name]: value as never })),
  });
  return (
    <div style={{ padding: 20, maxWidth: 760 }}>
      <PageCard title="Visit">
        <ClinicGrid>
          <ClinicDateInput label="Visit date" {...field('day')} />
          <ClinicNumberInput label="Weight" unit="kg" min={0.3} max={400} {...field('weight')} />
          <ClinicSegmented label="Risk" options={RISKS} {...field('risk')} />
          <ClinicYesNo label="Partner informed" {...field('partner')} />
          <ClinicChoice label="Contraception" options={METHODS} {...field('method')} />
          <ClinicField label="Examination" hint="Speculum and palpation">
            {id => <SearchableSelect id={id} searchable allowEmpty options={FINDINGS} {...field('exam')} />}
          </ClinicField>
          <ClinicChips
            label="Symptoms"
            options={SYMPTOMS}
            values={form.symptoms ?? []}
            onChange={field('symptoms').onChange}
          />
          <InfoLabelField label="Episode" info="All visits for one infection belong to one episode." required>
            <SearchableSelect aria-label="Episode" options={FINDINGS} {...field('episode')} />
          </InfoLabelField>
          <ClinicTextInput label="Notes" area {...field('notes')} />
        </ClinicGrid>
      </PageCard>
    </div>
  );
}
