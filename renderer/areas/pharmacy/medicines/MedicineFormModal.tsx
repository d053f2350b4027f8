import { Alert, Button, Checkbox, Select, SimpleGrid, Text, Textarea, TextInput } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useState } from 'react';
import { asText, type Fields, firstOf, idOf } from '#core/kit/answers';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { SuggestInput } from '#ui/inputs/SuggestInput';
import { pharmacyErrorBody, pharmacyErrorCode } from '../services/pharmacyErrors';
import { type FacilityDrug, pharmacyService } from '../services/pharmacyService';
import { endsWith, type ListChange } from './listChange';
import { AWARE_GROUPS, DOSAGE_FORMS, medicineDisplayName } from './medicineList';
import { readFacilityDrug } from './readFacilityDrug';

const EMPTY = {
  genericName: '',
  brandName: '',
  strength: '',
  dosageForm: '',
  atcCode: '',
  awareCategory: '',
  isHighAlert: false,
  notes: '',
};
type Medicine = typeof EMPTY;

const medicineOf = (drug: FacilityDrug = {}): Medicine =>
  Object.fromEntries(
    Object.entries(EMPTY).map(([name, empty]) => [
      name,
      typeof empty === 'boolean' ? drug[name] === true : asText(drug[name]),
    ]),
  ) as Medicine;

/** What differs from the stored medicine; a text that was emptied is taken away there. */
export function changesOf(first: Medicine, now: Medicine): Fields {
  const changed = Object.entries(now).filter(([name, value]) => value !== first[name as keyof Medicine]);
  return Object.fromEntries(changed.map(([name, value]) => [name, value === '' ? null : value]));
}

const isDuplicate = (error: unknown) =>
  [pharmacyErrorCode(error), asText(pharmacyErrorBody(error).message)].some(text =>
    text.includes('DUPLICATE_DRUG'),
  );

interface MedicineFormModalProps extends ListChange {
  /** The medicine to edit; without one a new one is added. */
  drug?: FacilityDrug;
  /** Leads to the medicine that is on the list already. */
  onShowExisting: (name: string) => void;
}

export function MedicineFormModal({ drug, onShowExisting, ...change }: MedicineFormModalProps) {
  const [first] = useState(() => medicineOf(drug));
  const [picked, setPicked] = useState<Fields>();
  const [isKnown, setIsKnown] = useState(false);
  const draft = useDraft({
    first,
    check: ({ genericName }) => (genericName.trim() ? {} : { genericName: 'Enter the generic name.' }),
    save: async (form: Medicine, before = first) => {
      setIsKnown(false);
      if (drug) {
        const changes = changesOf(before, form);
        if (Object.keys(changes).length > 0) await pharmacyService.updateFacilityDrug(idOf(drug), changes);
      } else {
        const given = Object.entries(form).filter(([, value]) => value !== '');
        await pharmacyService.createFacilityDrug(Object.fromEntries(given));
      }
      return form.genericName;
    },
    meanwhile: drug && {
      read: async () => {
        const now = await readFacilityDrug(drug);
        return now && medicineOf(now);
      },
      parts: [
        {
          label: 'AWaRe group',
          fields: ['awareCategory'],
          text: ({ awareCategory }) =>
            awareCategory ? AWARE_GROUPS.label(awareCategory) : 'Not an antibiotic',
        },
      ],
      onlyClashes: true,
    },
    ...endsWith(change),
    done: name => `${name} ${drug ? 'updated' : 'added'}`,
    failed: 'Could not save the medicine',
    onFailed: error => {
      if (!isDuplicate(error)) return;
      draft.clearError();
      setIsKnown(true);
    },
  });
  const { values, field, tick } = draft;
  const forms = DOSAGE_FORMS.includes(first.dosageForm) ? [] : [first.dosageForm].filter(Boolean);

  return (
    <FormDialog
      title={drug ? `Edit: ${medicineDisplayName(drug)}` : 'Add medicine'}
      size={640}
      draft={draft}
      submit={drug ? 'Save changes' : 'Add medicine'}
      onClose={change.onClose}
    >
      {isKnown && (
        <Alert role="alert" color="yellow" icon={<IconAlertTriangle size={18} />} mb="md">
          This medicine is already in your list.{' '}
          <Button
            size="compact-sm"
            variant="default"
            onClick={() => draft.leave(() => onShowExisting(values.genericName))}
          >
            Show it
          </Button>
        </Alert>
      )}
      {drug ? (
        <TextInput
          label="Generic name"
          withAsterisk
          placeholder="e.g. Paracetamol"
          mb="md"
          data-autofocus
          {...field('genericName')}
        />
      ) : (
        <SuggestInput
          label="Generic name"
          required
          autoFocus
          placeholder="Type to search the Velto catalogue, e.g. Paracetamol"
          mb="md"
          value={values.genericName}
          error={field('genericName').error}
          onChange={genericName => {
            draft.change({ genericName });
            setPicked(undefined);
          }}
          search={async search => {
            if (search.length < 2 || search === asText(picked?.genericName)) return [];
            return (await pharmacyService.getDrugCatalogue({ search, limit: 8 })).rows;
          }}
          itemKey={idOf}
          itemName={entry => medicineDisplayName(entry)}
          itemSub={entry => [entry.onList && 'On your list', entry.atcCode].filter(Boolean).join(' · ')}
          onPick={entry => {
            setPicked(entry);
            draft.change({
              genericName: asText(entry.genericName),
              strength: asText(entry.strength),
              dosageForm: asText(entry.dosageForm),
              atcCode: asText(firstOf(entry.atcCode, values.atcCode)),
            });
          }}
        />
      )}
      {picked && (
        <Text size="xs" c="gray.7" mt={-10} mb="md">
          From the Velto catalogue ({asText(picked.code)}). You can still change any field.
        </Text>
      )}
      <SimpleGrid cols={{ base: 1, xs: 2 }} mb="md">
        <TextInput label="Strength" placeholder="e.g. 500mg" {...field('strength')} />
        <Select
          label="Dosage form"
          placeholder="Select…"
          searchable
          clearable
          data={[...new Set([values.dosageForm, ...forms, ...DOSAGE_FORMS])].filter(Boolean)}
          {...field('dosageForm')}
          value={values.dosageForm || null}
        />
        <TextInput label="Brand name" placeholder="Optional, e.g. Dolo" {...field('brandName')} />
        <TextInput label="ATC code" placeholder="Optional, e.g. N02BE01" {...field('atcCode')} />
        <Select
          label="AWaRe group (antibiotics)"
          allowDeselect={false}
          data={[{ value: '', label: 'Not an antibiotic' }, ...AWARE_GROUPS.options]}
          {...field('awareCategory')}
        />
        <Checkbox label="High-alert medicine" mt={30} {...tick('isHighAlert')} />
      </SimpleGrid>
      <Textarea label="Notes" autosize minRows={2} mb="md" {...field('notes')} />
      {!drug && (
        <Text size="sm" c="gray.7" mb="md">
          New medicines are Formulary. Change the rule on the Formulary tab.
        </Text>
      )}
    </FormDialog>
  );
}
