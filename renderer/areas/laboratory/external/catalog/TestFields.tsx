import { Checkbox, Select, TextInput } from '@mantine/core';
import type { ReactNode } from 'react';
import type { useDraft } from '#ui/dialogs/useDraft';
import { MoneyInput } from '#ui/inputs/MoneyInput';
import { DOMAINS, STANDARD_SYSTEMS, type TestDraft } from './catalogRules';
import '../external.css';

interface TestFieldsProps {
  draft: ReturnType<typeof useDraft<TestDraft, unknown>>;
  /** The provider's own code can be given only once. */
  withCode?: boolean;
  /** Beside the standard code. */
  children?: ReactNode;
}

/** What a provider's test is called, costs and needs, and the standard code under which it is ordered. */
export function TestFields({ draft, withCode = false, children }: TestFieldsProps) {
  const { field, tick, values, change } = draft;
  return (
    <>
      <div className="ed-fields">
        {withCode && <TextInput label="Local code" withAsterisk {...field('localCode')} />}
        <TextInput label="Test name" withAsterisk {...field('name')} />
        <Select
          label="Domain"
          data={DOMAINS.options}
          allowDeselect={false}
          value={values.domain}
          onChange={domain =>
            change({ domain: domain ?? 'lab', standardSystem: domain === 'imaging' ? 'DICOM' : 'LOINC' })
          }
        />
        <MoneyInput label="Price" {...field('price')} />
        {values.domain === 'lab' ? (
          <TextInput label="Specimen" placeholder="Blood, urine …" {...field('specimenType')} />
        ) : (
          <TextInput label="Modality" placeholder="MRI, CT …" {...field('modality')} />
        )}
        <Select
          label="Standard system"
          data={STANDARD_SYSTEMS}
          allowDeselect={false}
          {...field('standardSystem')}
        />
        <TextInput label="Standard code" withAsterisk={!withCode} {...field('standardCode')} />
      </div>
      {children}
      <Checkbox mt="md" label="The provider asks questions with the order" {...tick('aoeRequired')} />
    </>
  );
}
