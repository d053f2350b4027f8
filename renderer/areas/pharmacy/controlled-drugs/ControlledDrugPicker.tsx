import { type ReactNode, useEffect, useRef, useState } from 'react';
import { unparted } from '#core/display/measures';
import { holdsTyped } from '#core/kit/searchText';
import { RecordSearch } from '#ui/inputs/RecordSearch';
import { readControlledCatalogue } from './controlledCatalogue';
import { type ControlledDrug, controlledDrugPickHint, drugLabel, unnamedIn } from './registerRules';

const detailOf = (drug: ControlledDrug) => [unnamedIn(drug), drug.drugCode].filter(Boolean).join(' · ');

interface ControlledDrugPickerProps {
  value: ControlledDrug | null;
  onChange: (drug: ControlledDrug | null) => void;
  error?: ReactNode;
  label?: string;
}

/** Chooses one of the medicines under lock; whatever else is typed is no medicine. */
export function ControlledDrugPicker({ label = 'Medicine', error, ...choice }: ControlledDrugPickerProps) {
  const [typed, setTyped] = useState('');
  const [known, setKnown] = useState<readonly ControlledDrug[]>();
  const reading = useRef<Promise<readonly ControlledDrug[]>>(undefined);
  // A search that starts before the list is here waits for it; one that failed reads it anew.
  const read = async () => {
    reading.current ??= readControlledCatalogue();
    try {
      const drugs = await reading.current;
      setKnown(drugs);
      return drugs;
    } catch (failure) {
      reading.current = undefined;
      throw failure;
    }
  };
  const first = useRef(read);
  useEffect(() => void first.current().catch(() => undefined), []);
  const hint = controlledDrugPickHint(known ?? [], typed, choice.value?.id ?? '', known !== undefined);
  return (
    <RecordSearch
      label={label}
      description={(choice.value && unnamedIn(choice.value)) || undefined}
      required
      placeholder="Search controlled drugs…"
      mb="md"
      {...choice}
      error={error ?? (known?.length === 0 && hint ? hint : undefined)}
      what="controlled drugs"
      atOnce
      none={hint || undefined}
      search={async text => {
        setTyped(text);
        return (await read()).filter(drug => holdsTyped(`${drugLabel(drug)} ${detailOf(drug)}`, text));
      }}
      itemKey={drug => drug.id}
      itemName={drugLabel}
      drawItem={drug => (
        <>
          <b>{unparted(drugLabel(drug))}</b>
          <small className="cd-detail">{detailOf(drug)}</small>
        </>
      )}
    />
  );
}
