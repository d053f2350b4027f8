import { getCurrencySymbol } from '#core/display/money';
import { NumberField, type NumberFieldProps } from './NumberField';

interface MoneyInputProps extends Omit<NumberFieldProps, 'decimals' | 'shown' | 'unit'> {
  /** Of what was written in another one than the facility has now. */
  currency?: string;
}

const grouped = (amount: number) =>
  amount.toLocaleString('en', { minimumFractionDigits: 2, maximumFractionDigits: 2 });

/** An amount in the facility's currency, or the one that is named. Fits `draft.field(…)`. */
export function MoneyInput({ min = 0, placeholder = '0.00', currency, ...field }: MoneyInputProps) {
  const symbol = getCurrencySymbol(currency);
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
