/*
 * Collects the laboratory's details, its opening hours and its money settings on the first screen
 * of the set-up. The entries live in the form object from `useStepForm`, and the chosen timing
 * decides whether the time pickers appear. Continue goes through three stages in order: a refused
 * entry stops it, the values are checked, and the operating hours are worked in. Back and the link
 * for people with an account hand over no values.
 */
import { Anchor, Button, Group, Select, Stack, TextInput } from '@mantine/core';
import { LAB_TYPES } from '#areas/laboratory/vocabulary';
import type { Fields } from '#core/kit/answers';
import { holdsRefusedEntry } from '#ui/inputs/typedEntry';
import { MoneyFields } from '../setup/AccountFields';
import { SetupStepper } from '../setup/SetupStepper';
import { useStepForm } from '../setup/useStepForm';
import { AuthFrame } from '../shared/AuthFrame';
import {
  CUSTOM_TIMING,
  emptyLabFacility,
  LAB_TIMINGS,
  type LabFacilityValues,
  labFacilityProblem,
  withOperatingHours,
} from './labSetupRules';
import { LAB_IMAGES, LAB_SETUP_STEPS } from './labSteps';
import '../setup/setup.css';

interface LabFacilityStepProps {
  initialData: Fields;
  /**
   * Gets values that passed the check, in the form `withOperatingHours` returns.
   */
  onNext: (values: Fields) => void;
  onBack: () => void;
  /** For somebody who has an account already. */
  onLoginRedirect: () => void;
}

/**
 * The hours of a twelve-hour clock: index 0 gives '1' and index 11 gives '12'. They are strings
 * because the options of a Select are.
 */
const HOURS = Array.from({ length: 12 }, (_, index) => String(index + 1));
/**
 * Quarter hours only, so a kept minute such as '20' would match no option.
 */
const MINUTES = ['00', '15', '30', '45'];

/** What the laboratory is, and when it is open. */
export function LabFacilityStep({ initialData, onNext, onBack, onLoginRedirect }: LabFacilityStepProps) {
  // Entries kept earlier override the defaults key by key, and fields missing from `initialData`
  // take their default.
  const form = useStepForm<LabFacilityValues>({ ...emptyLabFacility, ...initialData });
  // A Select takes null for nothing chosen, so lab type and timing turn an empty value into null.
  // They do this after spreading `field`, because the later prop wins; placed before it, their
  // `value` would be overwritten.
  const { field, values } = form;
  // Draws hour, minute and AM or PM for one end of the day. The prefix makes the field names, so
  // 'from' stands for `fromHour`, `fromMinute` and `fromPeriod`. Deselecting is off, because
  // picking the chosen option again would otherwise empty that part of the time.
  const time = (label: string, name: 'from' | 'to') => (
    <fieldset className="setup-time" aria-label={label}>
      <Select
        aria-label={`${label}, hour`}
        label={label}
        data={HOURS}
        allowDeselect={false}
        {...field(`${name}Hour`)}
      />
      <Select
        aria-label={`${label}, minute`}
        data={MINUTES}
        allowDeselect={false}
        {...field(`${name}Minute`)}
      />
      <Select
        aria-label={`${label}, AM or PM`}
        data={['AM', 'PM']}
        allowDeselect={false}
        {...field(`${name}Period`)}
      />
    </fieldset>
  );

  return (
    <AuthFrame wide images={LAB_IMAGES}>
      <SetupStepper steps={LAB_SETUP_STEPS} at={0} />
      <h1 className="auth-title">Laboratory details</h1>
      <form
        noValidate
        onSubmit={event => {
          // Keeps the browser from submitting the form and loading the page anew.
          event.preventDefault();
          // Looks at the form element and not at `values`, since an entry that a field refused
          // need not show up there. It comes first, so such an entry stops the step even when the
          // values would pass.
          if (holdsRefusedEntry(event.currentTarget)) return;
          // The hours are worked in only after `show` has accepted the outcome of the check;
          // otherwise the person stays on this screen.
          if (form.show(labFacilityProblem(values))) onNext(withOperatingHours(values));
        }}
      >
        <Stack gap="sm">
          <TextInput size="md" label="Lab name" autoComplete="organization" autoFocus {...field('labName')} />
          <div className="setup-two">
            <Select
              size="md"
              label="Lab type"
              placeholder="Choose a type"
              data={LAB_TYPES}
              {...field('labType')}
              value={values.labType || null}
            />
            <Select
              size="md"
              label="Timing"
              placeholder="Choose the hours"
              data={[...Object.keys(LAB_TIMINGS), CUSTOM_TIMING]}
              {...field('timing')}
              value={values.timing || null}
            />
          </div>
          {values.timing === CUSTOM_TIMING && (
            <div className="setup-two">
              {time('Opens', 'from')}
              {time('Closes', 'to')}
            </div>
          )}
          <TextInput size="md" label="License number" placeholder="Optional" {...field('licenseNumber')} />
          <div className="setup-two">
            <TextInput
              size="md"
              label="Accreditation"
              placeholder="Optional, for example ISO 15189"
              {...field('accreditationType')}
            />
            <TextInput
              size="md"
              label="Accreditation number"
              placeholder="Optional"
              {...field('accreditationNumber')}
            />
          </div>
          <MoneyFields form={form} />
        </Stack>
        <Group justify="space-between" mt="lg">
          <Anchor component="button" type="button" fz="sm" onClick={onLoginRedirect}>
            I have an account already
          </Anchor>
          <Group gap="xs">
            <Button size="md" variant="default" onClick={onBack}>
              Back
            </Button>
            <Button size="md" type="submit">
              Continue
            </Button>
          </Group>
        </Group>
      </form>
    </AuthFrame>
  );
}
