import { getCurrencySymbol } from '#core/display/money';
import { NumberField, type NumberFieldProps } from './NumberField';

type MoneyInputProps = Omit<NumberFieldProps, 'decimals' | 'shown' | 'unit'>;

const grouped = (amount: number) =>
  amount.toLocaleString('en', { minimumFractionDigits: 2, maximumFractionDigits: 2 });

/** An amount in the facility's currency. Fits `draft.field(…)`. */
export function MoneyInput({ min = 0, placeholder = '0.00', ...field }: MoneyInputProps) {
  const symbol = getCurrencySymbol();
  return (
    <NumberField
      placeholder={placeholder}
      styles={{ input: { textAlign: 'right' } }}
      {...field}
      min={min}
      decimals={2}
      shown={grouped}
      leftSection={symbol}
      leftSectionWidth={symbol.length * 8 + 20}
      leftSectionPointerEvents="none"
    />
  );
}
