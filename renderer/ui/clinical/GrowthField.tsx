import { askAboutGrowth, askAboutSlip, type FormerMeasure, type GrowingPerson } from '#core/clinical/growth';
import { asNumber } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { NumberField, type NumberFieldProps } from '../inputs/NumberField';

export interface GrowthFieldProps extends Omit<NumberFieldProps, 'asks' | 'description'> {
  what: 'weight' | 'height';
  person: GrowingPerson;
  /** How it was measured last, in kg or cm; null while nobody knows: its line is kept, so that nothing moves when it comes. */
  last?: FormerMeasure | null;
  /** What the record holds already: nobody is asked about it again. */
  stored?: number | '' | null;
}

/**
 * A weight or a height, beside the last one. What is unlikely is said; what can hardly be, such as a slipped point, is asked
 * before anything is saved, since doses are reckoned by it.
 */
export function GrowthField({ what, person, last, stored, ...field }: GrowthFieldProps) {
  const number = asNumber(field.value);
  const value = number === asNumber(stored) ? undefined : number;
  const slip = value === undefined ? '' : askAboutSlip(what, value, person, last);
  const unlikely = value === undefined || slip ? '' : askAboutGrowth(what, value, person, last);
  const before = last && `${last.value} ${what === 'weight' ? 'kg' : 'cm'} on ${formatDay(last.at)}`;
  return (
    <NumberField
      inputWrapperOrder={['label', 'input', 'description', 'error']}
      {...field}
      description={unlikely || before || (last === null ? '\u00a0' : undefined)}
      asks={slip}
    />
  );
}
