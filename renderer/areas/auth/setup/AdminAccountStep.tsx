import { Button, Group, Select, Stack, Switch, TextInput } from '@mantine/core';
import { CURRENCY_LIST, currencyOfCountry } from '#core/display/currencies';
import { asText, type Fields } from '#core/kit/answers';
import { NumberField } from '#ui/inputs/NumberField';
import { PasswordInput } from '#ui/inputs/PasswordInput';
import { holdsRefusedEntry } from '#ui/inputs/typedEntry';
import { USERNAME_RULE_TEXT } from '../services/usernameRules';
import { AuthAlert, AuthFrame } from '../shared/AuthFrame';
import { type AdminAccountValues, emptyAccount, validateAdminAccount } from './accountRules';
import { countryCodeOf } from './countries';
import { SETUP_IMAGES } from './OrganizationTypeCarousel';
import { SetupStepper, setupStepsOf } from './SetupStepper';
import { useStepForm } from './useStepForm';
import './setup.css';

interface AdminAccountStepProps {
  /** The kind of organisation that the administrator belongs to. */
  roleType: string;
  /** What was typed before, and the country, which tells the usual currency. */
  initialData: Fields;
  loading: boolean;
  error: string;
  onComplete: (values: AdminAccountValues) => void;
  onBack: (typed: AdminAccountValues) => void;
}

const currencies = CURRENCY_LIST.map(({ code, name, flag }) => ({
  value: code,
  label: `${flag} ${code} · ${name}`,
}));

/** The account of the first administrator, and what money and sign-in look like from the start. */
export function AdminAccountStep(props: AdminAccountStepProps) {
  const { roleType, loading, error, onComplete, onBack } = props;
  const { country, ...typed } = props.initialData;
  const currency = currencyOfCountry(countryCodeOf(asText(country))) ?? emptyAccount.currency;
  const form = useStepForm<AdminAccountValues>({ ...emptyAccount, currency, ...typed });
  const { field, values } = form;
  const steps = setupStepsOf(roleType);

  return (
    <AuthFrame wide images={SETUP_IMAGES}>
      <SetupStepper steps={steps} at={steps.length - 2} />
      <h1 className="auth-title">Admin &amp; Preferences</h1>
      <form
        noValidate
        onSubmit={event => {
          event.preventDefault();
          if (loading || holdsRefusedEntry(event.currentTarget)) return;
          if (form.show(validateAdminAccount(values, 'Administrator'))) onComplete(values);
        }}
      >
        <fieldset className="setup-fields" disabled={loading}>
          <Stack gap="sm">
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
            <div className="setup-two">
              <PasswordInput
                size="md"
                label="Password"
                what="password"
                autoComplete="new-password"
                {...field('password')}
              />
              <PasswordInput
                size="md"
                label="Confirm password"
                what="confirmation"
                autoComplete="new-password"
                {...field('confirmPassword')}
              />
            </div>
            <div className="setup-two">
              <Select
                size="md"
                label="Currency"
                searchable
                allowDeselect={false}
                data={currencies}
                {...field('currency')}
              />
              <NumberField
                size="md"
                label="Tax rate"
                min={0}
                max={100}
                decimals={2}
                unit="%"
                {...field('taxRate')}
              />
            </div>
            <Switch
              label="Ask for a code by email at every sign-in"
              {...field('require2FA', { type: 'checkbox' })}
            />
            <AuthAlert kind="error">{error}</AuthAlert>
          </Stack>
        </fieldset>
        <Group justify="flex-end" gap="xs" mt="lg">
          <Button size="md" variant="default" disabled={loading} onClick={() => onBack(values)}>
            Back
          </Button>
          <Button size="md" type="submit" disabled={loading}>
            {loading ? 'Setting up...' : 'Complete setup'}
          </Button>
        </Group>
      </form>
    </AuthFrame>
  );
}
