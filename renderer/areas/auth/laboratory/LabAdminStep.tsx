/*
 * Shows the second screen of the laboratory set-up: administrator, contact, place and password.
 * The entries live in the form object from `useStepForm`, which the shared field groups receive as
 * well, so they all work on one set of values. Continue checks and converts them before handing
 * them on, while Back hands them over as typed.
 */
import { Button, Group, Stack, TextInput } from '@mantine/core';
import type { Fields } from '#core/kit/answers';
import { AdministratorFields, NewPasswordFields } from '../setup/AccountFields';
import { PlaceFields } from '../setup/PlaceFields';
import { SetupStepper } from '../setup/SetupStepper';
import { useStepForm } from '../setup/useStepForm';
import { AuthFrame } from '../shared/AuthFrame';
import { asLabAdmin, emptyLabAdmin, type LabAdminValues, labAdminProblem } from './labSetupRules';
import { LAB_IMAGES, LAB_SETUP_STEPS } from './labSteps';
import '../setup/setup.css';
import './laboratory.css';

interface LabAdminStepProps {
  /**
   * Besides earlier entries of this step it may hold `labName`, which is passed to the place
   * fields; an empty one becomes 'Laboratory'.
   */
  initialData: Fields;
  onNext: (values: Fields) => void;
  /**
   * Gets the values unchecked and unconverted, so a half-filled form can be left.
   */
  onBack: (typed: Fields) => void;
}

/** Who administers the laboratory, and how and where it is reached. */
export function LabAdminStep({ initialData, onNext, onBack }: LabAdminStepProps) {
  // The defaults come first, so what was kept earlier overrides them key by key.
  const form = useStepForm<LabAdminValues>({ ...emptyLabAdmin, ...initialData });
  const { field, values } = form;
  return (
    <AuthFrame wide images={LAB_IMAGES}>
      <SetupStepper steps={LAB_SETUP_STEPS} at={1} />
      <h1 className="auth-title">Administrator and contact</h1>
      <form
        noValidate
        onSubmit={event => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault();
          // The step goes on only when `show` accepts the outcome of the check, so `asLabAdmin`
          // converts values that have passed it.
          if (form.show(labAdminProblem(values))) onNext(asLabAdmin(values));
        }}
      >
        <Stack gap="sm">
          <AdministratorFields form={form} />
          <div className="setup-two">
            <TextInput
              size="md"
              label="Email address"
              type="email"
              autoComplete="email"
              {...field('emailAddress')}
            />
            <TextInput
              size="md"
              label="Phone number"
              type="tel"
              autoComplete="tel"
              placeholder="+675 321 0000"
              {...field('phoneNumber')}
            />
          </div>
          <PlaceFields form={form} name={String(initialData.labName || 'Laboratory')} />
          <NewPasswordFields form={form} name="adminPassword" />
        </Stack>
        <Group className="lab-foot" justify="flex-end" gap="xs" mt="lg">
          <Button size="md" variant="default" onClick={() => onBack(values)}>
            Back
          </Button>
          <Button size="md" type="submit">
            Continue
          </Button>
        </Group>
      </form>
    </AuthFrame>
  );
}
