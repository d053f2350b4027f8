/*
 * Groups of inputs for setting up an account: administrator, password and money. They hold no
 * state; the form passed in supplies it through `field(name)`, which is spread last and so wins
 * over the props written before it. The names used here must exist in the values of that form.
 */
import { Select, TextInput } from '@mantine/core';
import { CURRENCY_LIST } from '#core/display/currencies';
import { NumberField } from '#ui/inputs/NumberField';
import { PasswordInput } from '#ui/inputs/PasswordInput';
import { USERNAME_RULE_TEXT } from '../services/usernameRules';
import type { StepFields } from './useStepForm';

/**
 * Asks only for `field`, with unknown values, so that steps with different forms can share these
 * groups.
 */
interface OfForm {
  form: Pick<StepFields<unknown>, 'field'>;
}

/** Who administers what is set up, and how they sign in. */
export const AdministratorFields = ({ form: { field } }: OfForm) => (
  <>
    <div className="setup-two">
      <TextInput
        size="md"
        label="First name"
        autoComplete="given-name"
        autoFocus
        {...field('adminFirstName')}
      />
      <TextInput size="md" label="Last name" autoComplete="family-name" {...field('adminLastName')} />
    </div>
    <TextInput
      size="md"
      label="Username"
      placeholder="Optional"
      autoComplete="username"
      autoCapitalize="none"
      spellCheck={false}
      description={USERNAME_RULE_TEXT}
      inputWrapperOrder={['label', 'input', 'description', 'error']}
      {...field('adminUsername')}
    />
  </>
);

/** `name` is the field of the password; that of its confirmation is the same everywhere. */
export const NewPasswordFields = ({ form: { field }, name }: OfForm & { name: string }) => (
  <div className="setup-two">
    <PasswordInput size="md" label="Password" what="password" autoComplete="new-password" {...field(name)} />
    <PasswordInput
      size="md"
      label="Confirm password"
      what="confirmation"
      autoComplete="new-password"
      {...field('confirmPassword')}
    />
  </div>
);

/**
 * Built once when the module loads. The form keeps the bare code, while the search runs over the
 * label and so finds a currency by code or name.
 */
const currencies = CURRENCY_LIST.map(({ code, name, flag }) => ({
  value: code,
  label: `${flag} ${code} · ${name}`,
}));

/**
 * A chosen currency can be changed but not cleared, because `allowDeselect` is off.
 */
export const MoneyFields = ({ form: { field } }: OfForm) => (
  <div className="setup-two" data-money>
    <Select
      size="md"
      label="Currency"
      searchable
      allowDeselect={false}
      data={currencies}
      {...field('currency')}
    />
    <NumberField size="md" label="Tax rate" min={0} max={100} decimals={2} unit="%" {...field('taxRate')} />
  </div>
);
