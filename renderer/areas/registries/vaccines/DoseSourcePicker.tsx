/*
 * Lets a person say which vial a dose came from: a batch in stock, or a lot typed by hand. It
 * keeps no state of its own; the parent holds the choice, and each edit returns a complete new
 * one. The source decides what stands below the list, either the fields for a typed lot or the
 * details of the chosen batch.
 */
import { Select, Text, TextInput } from '@mantine/core';
import { DateInput } from '#ui/inputs/DateInput';
import type { FacilityScheduleDose, VaccineStockItem } from '../services/immunizationService';
import type { PlannedDose } from '../services/plannedDose';
import { type DoseSource, shownBatch, sourceOptions, vialDetail } from './doseSources';
import './vaccines.css';

export type { DoseSource } from './doseSources';

export interface DoseSourcePickerProps {
  /**
   * Only the two names are needed, so a planned dose and a dose of the facility schedule both fit.
   */
  dose: Pick<PlannedDose | FacilityScheduleDose, 'vaccineName' | 'seriesName'>;
  /**
   * An empty source is handed to the Select as null, which makes it show the placeholder. Edits
   * copy the whole choice, so a typed lot number survives a change of source.
   */
  choice: DoseSource;
  onChange: (choice: DoseSource) => void;
  stock: readonly VaccineStockItem[];
  /** The pharmacy's item that the facility linked to the dose. */
  linkedCode?: string;
  /**
   * Counts as true when left out. False hides only the expiry field; the lot number is still asked
   * for.
   */
  showExpiry?: boolean;
  /** The server may hear of it hours later and can't choose the vial: somebody names its lot. */
  isOffline?: boolean;
}

/** From which vial a dose came. */
export function DoseSourcePicker(props: DoseSourcePickerProps) {
  const { dose, choice, onChange, stock, linkedCode, showExpiry = true, isOffline } = props;
  // Undefined both when no item is linked and when the linked code is not in stock. The hint to
  // type the lot appears only with a linked code, if its item is absent or has no batches; with an
  // absent item it says "stock" in place of the drug's name.
  const linked = linkedCode ? stock.find(item => item.drugCode === linkedCode) : undefined;
  const options = sourceOptions(dose, stock, linkedCode, isOffline);
  return (
    <div className="gv-vial">
      <Select
        aria-label={`Where the ${dose.vaccineName} dose came from`}
        placeholder="Which lot is in your hand?"
        data={options}
        value={choice.source || null}
        onChange={source => source && onChange({ ...choice, source })}
        allowDeselect={false}
        comboboxProps={{ width: 'max-content', position: 'bottom-start' }}
      />
      {linkedCode && !linked?.batches.length && (
        <Text size="xs" c="gray.7">
          No usable {linked?.drugName ?? 'stock'} in the pharmacy — type the lot of the vial used.
        </Text>
      )}
      {choice.source === 'manual' ? (
        <div className="gv-own">
          <TextInput
            label="Lot number"
            withAsterisk
            placeholder="As printed on the vial"
            maxLength={100}
            value={choice.lotNumber}
            onChange={event => onChange({ ...choice, lotNumber: event.currentTarget.value })}
          />
          {showExpiry && (
            <DateInput
              label="Expiry (optional)"
              max=""
              value={choice.expirationDate ?? ''}
              onChange={event => onChange({ ...choice, expirationDate: event.target.value })}
            />
          )}
        </div>
      ) : (
        <small>{vialDetail(shownBatch(choice.source, stock, linkedCode))}</small>
      )}
    </div>
  );
}
