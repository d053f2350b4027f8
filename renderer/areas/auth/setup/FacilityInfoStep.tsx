/*
 * Runs the facility step as one form spread over one or two pages. The form lives here and not in
 * the pages, so turning a page keeps what was typed. Continue validates the present page, then
 * either turns the page, shows a problem or hands the finished values on; Back returns to page one
 * or leaves the step.
 */
import { Anchor, Button, Group } from '@mantine/core';
import { useState } from 'react';
import type { Fields } from '#core/kit/answers';
import { AuthFrame } from '../shared/AuthFrame';
import { FacilityDetails } from './FacilityDetails';
import { FacilityServices } from './FacilityServices';
import { FacilityTypeIcon } from './FacilityTypeIcon';
import { emptyFacility, type FacilityInfoValues, validateFacilityInfo } from './facilityRules';
import { SETUP_IMAGES } from './OrganizationTypeCarousel';
import { SetupStepper, setupStepsOf } from './SetupStepper';
import { useStepForm } from './useStepForm';
import './setup.css';

interface FacilityInfoStepProps {
  facilityLabel: string;
  initialData: Fields;
  onNext: (values: FacilityInfoValues) => void;
  /**
   * Gets the values as they stand, without validation, so that they can be given back as
   * initialData.
   */
  onBack: (typed: FacilityInfoValues) => void;
  onLoginRedirect: () => void;
}

/** Describes the facility; hospitals and clinics have a second page for their services. */
export function FacilityInfoStep(props: FacilityInfoStepProps) {
  const { facilityLabel: label, onBack } = props;
  // The label doubles as the type: 'Clinic' becomes 'clinic', whose steps include 'Services',
  // which makes two pages.
  const facilityType = label.toLowerCase();
  const steps = setupStepsOf(facilityType);
  const pages = steps.includes('Services') ? 2 : 1;
  const [page, setPage] = useState<1 | 2>(1);
  // Later spreads win: earlier answers replace the empty values, and facilityType comes last so
  // that an answer kept from another type cannot override the present one.
  const form = useStepForm<FacilityInfoValues>({
    ...emptyFacility(facilityType),
    ...props.initialData,
    facilityType,
  });

  const submit = () => {
    const next = validateFacilityInfo(form.values, { label, page, pages });
    // A result may name a page, a problem or values. Going on takes both the consent of show and
    // values in the result, so one that merely turns the page does not leave the step.
    if (next.page) setPage(next.page);
    if (form.show('problem' in next ? next.problem : undefined) && 'values' in next)
      props.onNext(next.values);
  };

  return (
    <AuthFrame wide images={SETUP_IMAGES}>
      <SetupStepper steps={steps} at={page - 1} />
      <h1 className="auth-title setup-title">
        <FacilityTypeIcon label={label} />
        {page === 1 ? `${label} details` : 'Services'}
      </h1>
      <form
        noValidate
        onSubmit={event => {
          // Without this the browser would submit the form itself and reload the page, losing the
          // state.
          event.preventDefault();
          submit();
        }}
      >
        {page === 1 ? <FacilityDetails form={form} label={label} /> : <FacilityServices form={form} />}
        <Group justify="space-between" mt="lg">
          <Anchor component="button" type="button" fz="sm" onClick={props.onLoginRedirect}>
            I have an account already
          </Anchor>
          <Group gap="xs">
            <Button
              size="md"
              variant="default"
              onClick={() => (page === 2 ? setPage(1) : onBack(form.values))}
            >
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
