import { IconCheck } from '@tabler/icons-react';

interface SetupStepperProps {
  steps: readonly string[];
  /** The present step; as many as there are steps when all is done. */
  at: number;
}

/** Where somebody is in a set-up. */
export function SetupStepper({ steps, at }: SetupStepperProps) {
  return (
    <ol className="setup-steps" aria-label="Steps">
      {steps.map((name, index) => (
        <li
          key={name}
          className="setup-step"
          data-done={index < at || undefined}
          aria-current={index === at ? 'step' : undefined}
        >
          <span className="setup-step-mark" aria-hidden="true">
            {index < at ? <IconCheck size={14} stroke={3} /> : index + 1}
          </span>
          {name}
        </li>
      ))}
    </ol>
  );
}

const WITH_SERVICES = ['hospital', 'clinic'];

/** The steps of an organisation's set-up; pharmacies have no services to choose. */
export const setupStepsOf = (orgType: string): string[] => [
  'Organization',
  ...(WITH_SERVICES.includes(orgType) ? ['Services'] : []),
  'Admin & Preferences',
  'Complete',
];
