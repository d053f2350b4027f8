import { type ReactNode, useState } from 'react';
import { apiErrorMessage } from '#core/kit/errors';
import { RecordSearch } from '#ui/inputs/RecordSearch';
import { type ControlledDrug, controlledDrugPickHint, drugLabel } from './registerRules';
import { useControlledCatalogue } from './useControlledCatalogue';

interface ControlledDrugPickerProps {
  value: ControlledDrug | null;
  onChange: (drug: ControlledDrug | null) => void;
  error?: ReactNode;
  label?: string;
}

/** Chooses one of the medicines under lock; whatever else is typed is no medicine. */
export function ControlledDrugPicker({ label = 'Medicine', error, ...choice }: ControlledDrugPickerProps) {
  const [typed, setTyped] = useState('');
  const catalogue = useControlledCatalogue();
  const drugs = catalogue.data ?? [];
  const failure =
    catalogue.error && !catalogue.data
      ? apiErrorMessage(catalogue.error, 'The medicines could not be loaded.')
      : undefined;
  const hint = controlledDrugPickHint(drugs, typed, choice.value?.id ?? '', catalogue.data !== undefined);
  return (
    <RecordSearch
      key={catalogue.loadedAt}
      label={label}
      required
      placeholder="Search controlled drugs…"
      mb="md"
      {...choice}
      error={error ?? failure ?? (drugs.length === 0 && hint ? hint : undefined)}
      what="controlled drugs"
      atOnce
      none={hint || undefined}
      search={async text => {
        setTyped(text);
        const words = text.toLowerCase().split(/\s+/).filter(Boolean);
        return drugs.filter(drug =>
          words.every(word => `${drugLabel(drug)} ${drug.detail}`.toLowerCase().includes(word)),
        );
      }}
      itemKey={drug => drug.id}
      itemName={drugLabel}
      drawItem={drug => (
        <>
          <b>{drugLabel(drug)}</b>
          <small className="cd-detail">{drug.detail}</small>
        </>
      )}
    />
  );
}
