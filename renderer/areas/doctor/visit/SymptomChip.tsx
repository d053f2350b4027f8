import { Chip } from '@mantine/core';
import type { PickerOption } from './visitWords';

interface SymptomChipProps {
  item: Pick<PickerOption, 'id' | 'label' | 'icdCode'>;
  active: boolean;
  onToggle: (id: string) => void;
}

/** One choice of several; pressed again it is taken back. */
export const SymptomChip = ({ item, active, onToggle }: SymptomChipProps) => (
  <Chip size="xs" variant="light" checked={active} onChange={() => onToggle(item.id)}>
    {item.label}
    {item.icdCode && <small> {item.icdCode}</small>}
  </Chip>
);
