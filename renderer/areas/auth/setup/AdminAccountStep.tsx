/*
 * Shows the setup step for the administrator's account and the money preferences. The starting
 * values are laid together from defaults, the country's currency and what was typed before; from
 * then on the step form holds them. Submitting validates and hands the values to `onComplete`,
 * while going back hands them over unchecked. Sending them is up to the parent, which reports back
 * through `loading` and `error`.
 */
import { Button, Group, Stack, Switch } from '@mantine/core';
import { currencyOfCountry } from '#core/display/currencies';
import { asText, type Fields } from '#core/kit/answers';
import { holdsRefusedEntry } from '#ui/inputs/typedEntry';
import { AuthAlert, AuthFrame } from '../shared/AuthFrame';
import { AdministratorFields, MoneyFields, NewPasswordFields } from './AccountFields';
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
  /**
   * Gets the values as they stand, valid or not, so that they can come back later as
   * `initialData`.
   */
  onBack: (typed: AdminAccountValues) => void;
}

/** The account of the first administrator, and what money and sign-in look like from the start. */
export function AdminAccountStep(props: AdminAccountStepProps) {
  const { roleType, loading, error, onComplete, onBack } = props;
  // The country is taken out because it only serves to find the currency; left in, it would end up
  // among the values of the form.
  const { country, ...typed } = props.initialData;
  // A country that is missing or gives no currency falls back to the default of the empty account.
  const currency = currencyOfCountry(countryCodeOf(asText(country))) ?? emptyAccount.currency;
  // Later entries win: a currency typed before beats that of the country, which beats the default.
  const form = useStepForm<AdminAccountValues>({ ...emptyAccount, currency, ...typed });
  const { field, values } = form;
  // The list depends on the kind of organisation, so the position is counted from its end: with
  // four steps, `at` is 2.
  const steps = setupStepsOf(roleType);

  return (
    <AuthFrame wide images={SETUP_IMAGES}>
      <SetupStepper steps={steps} at={steps.length - 2} />
      <h1 className="auth-title">Admin &amp; Preferences</h1>
      <form
        noValidate
        onSubmit={event => {
          event.preventDefault();
          // Stops before validation while a setup is under way, or while an input holds an entry
          // it refused, which the form's values may not show.
          if (loading || holdsRefusedEntry(event.currentTarget)) return;
          // `show` puts the problems at their fields and tells whether the step may go on.
          if (form.show(validateAdminAccount(values, 'Administrator'))) onComplete(values);
        }}
      >
        <fieldset disabled={loading}>
          <Stack gap="sm">
            <AdministratorFields form={form} />
            <NewPasswordFields form={form} name="password" />
            <MoneyFields form={form} />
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
